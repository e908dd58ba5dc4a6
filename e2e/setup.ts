// Once for all page tests: one Chromium, and one server that hands single modules to a blank page.
// The real site starts when the first test asks for it, since most tests need neither build nor world.
import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import type { TestProject } from 'vitest/node';
import type { LocalSite } from '../local/start.ts';
import { alone } from '../scripts/alone.mjs';
import { build } from '../scripts/build.mjs';
import { ensureChromium } from '../scripts/chromium.mjs';
import { compileModules } from '../scripts/wasm.mjs';
import { TEST_NOW_MS, TEST_SAMPLE } from './test-world.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    /** One for each of the tests that run at once: pages of one browser wait for each other's drawing. */
    browserUrls: string[];
    labUrl: string;
  }
}

/** Software WebGL 2, and no calls home. */
const CHROMIUM_FLAGS = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // No foreign host is reached. A route that refuses them would switch off the browser's cache.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost',
];

/** `folder` gets what is this run's own: published tours, and the page, so that no build changes it. */
async function startTestSite(folder: string): Promise<LocalSite> {
  await build();
  const [page, published] = [join(folder, 'page'), join(folder, 'published')];
  cpSync('dist', page, { recursive: true });
  const bundle = new URL('../.cache/node/start.js', import.meta.url).href;
  const { startSite } = (await import(bundle)) as typeof import('../local/start.ts');
  return startSite({
    page,
    published,
    sample: TEST_SAMPLE,
    phone: '.cache/phone/phone.js',
    port: 0,
    nowMs: () => TEST_NOW_MS,
  });
}

export default async function setup(project: TestProject) {
  await compileModules();
  const folder = mkdtempSync(join(tmpdir(), 'page-tests-'));
  const start = () => alone('.cache/test-site', () => startTestSite(folder));
  // No test's time limit should hold the first writing of the world.
  let site = existsSync(TEST_SAMPLE) ? undefined : start();
  const executablePath = ensureChromium();
  const browsers = await Promise.all(
    Array.from({ length: project.config.maxWorkers as number }, () =>
      chromium.launchServer({ executablePath, args: CHROMIUM_FLAGS }),
    ),
  );
  const lab = await createServer({
    configFile: false,
    logLevel: 'error',
    cacheDir: '.cache/lab',
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    optimizeDeps: { noDiscovery: true, include: ['three'] },
    plugins: [
      {
        name: 'site-address',
        configureServer({ middlewares }) {
          middlewares.use('/site-address', (_, answer) => {
            site ??= start();
            site.then(
              ({ address }) => answer.end(address),
              (error) => answer.writeHead(500).end(String(error)),
            );
          });
        },
      },
    ],
  });
  await Promise.all([lab.listen(), site?.catch(() => {})]); // told to those who ask for it
  const address = lab.httpServer?.address();
  if (!address || typeof address === 'string') throw new Error('the lab server has no port');
  project.provide(
    'browserUrls',
    browsers.map((browser) => browser.wsEndpoint()),
  );
  project.provide('labUrl', `http://127.0.0.1:${address.port}`);
  return async () => {
    await Promise.all([
      ...browsers.map((browser) => browser.close()),
      lab.close(),
      site?.then((it) => it.close()).catch(() => {}),
    ]);
    rmSync(folder, { recursive: true, force: true });
  };
}

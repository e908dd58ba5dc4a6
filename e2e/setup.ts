// Once for all page tests: one Chromium, and one server that hands single modules to a blank page.
// The real site starts when the first test asks for it, since most tests need neither build nor world.
import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import type { TestProject } from 'vitest/node';
import type { LocalSite } from '../local/start.ts';
import { build } from '../scripts/build.mjs';
import { ensureChromium } from '../scripts/chromium.mjs';
import { TEST_NOW_MS, TEST_SAMPLE } from './test-world.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    browserUrl: string;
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
];

/** On a copy of the page, which a build meanwhile does not touch. */
async function startTestSite(page: string): Promise<LocalSite> {
  await build();
  if (existsSync('dist')) cpSync('dist', page, { recursive: true });
  rmSync(join(TEST_SAMPLE, 'published'), { recursive: true, force: true });
  const bundle = new URL('../.cache/node/start.js', import.meta.url).href;
  const { startSite } = (await import(bundle)) as typeof import('../local/start.ts');
  return startSite({ page, sample: TEST_SAMPLE, port: 0, nowMs: () => TEST_NOW_MS });
}

export default async function setup(project: TestProject) {
  const page = mkdtempSync(join(tmpdir(), 'page-'));
  let site: Promise<LocalSite> | undefined;
  const browser = await chromium.launchServer({
    executablePath: ensureChromium(),
    args: CHROMIUM_FLAGS,
  });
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
            site ??= startTestSite(page);
            site.then(
              ({ address }) => answer.end(address),
              (error) => answer.writeHead(500).end(String(error)),
            );
          });
        },
      },
    ],
  });
  await lab.listen();
  const address = lab.httpServer?.address();
  if (!address || typeof address === 'string') throw new Error('the lab server has no port');
  project.provide('browserUrl', browser.wsEndpoint());
  project.provide('labUrl', `http://127.0.0.1:${address.port}`);
  return async () => {
    await Promise.all([
      browser.close(),
      lab.close(),
      site?.then((it) => it.close()).catch(() => {}),
    ]);
    rmSync(page, { recursive: true, force: true });
  };
}

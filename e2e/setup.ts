// Once for all page tests: one Chromium, and one server that hands single modules to a blank page.
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import type { TestProject } from 'vitest/node';
import { build } from '../scripts/build.mjs';
import { ensureChromium } from '../scripts/chromium.mjs';

declare module 'vitest' {
  export interface ProvidedContext {
    browserUrl: string;
    labUrl: string;
    siteUrl: string;
    /** Where the site's sample world lies. */
    worldFolder: string;
  }
}

/** Wednesday, 20 January 2027, 10:00 in Vienna: tests see the same world on every day. */
export const TEST_NOW_MS = Date.UTC(2027, 0, 20, 9);
const TEST_WORLD = '.cache/test-world';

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

export default async function setup(project: TestProject) {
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
  });
  await lab.listen();
  const address = lab.httpServer?.address();
  if (!address || typeof address === 'string') throw new Error('the lab server has no port');
  await build();
  const bundle = new URL('../.cache/node/start.js', import.meta.url).href;
  const { startSite } = (await import(bundle)) as typeof import('../local/start.ts');
  const site = await startSite({
    page: 'dist',
    sample: TEST_WORLD,
    port: 0,
    nowMs: () => TEST_NOW_MS,
  });
  project.provide('siteUrl', site.address);
  project.provide('worldFolder', `${TEST_WORLD}/world`);
  project.provide('browserUrl', browser.wsEndpoint());
  project.provide('labUrl', `http://127.0.0.1:${address.port}`);
  return async () => {
    await browser.close();
    await lab.close();
    await site.close();
  };
}

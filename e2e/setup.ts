// Once for all page tests: one Chromium, and one server with a blank page that runs single modules.
// The real site starts when the first test asks for it, since most tests need neither build nor world.
import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import type { LocalSite } from '../local/start.ts';
import { build } from '../scripts/build.mjs';
import { compileModules } from '../scripts/wasm.mjs';
import { chromiumOptions } from './browser.ts';
import { startLab } from './lab-server.ts';
import { TEST_NOW_MS, TEST_SAMPLE } from './test-world.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    /** One for each of the tests that run at once: pages of one browser wait for each other's drawing. */
    browserUrls: string[];
    labUrl: string;
  }
}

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
  // No test's time limit should hold the first writing of the world.
  let site = existsSync(TEST_SAMPLE) ? undefined : startTestSite(folder);
  const options = chromiumOptions();
  const browsers = await Promise.all(
    Array.from({ length: project.config.maxWorkers as number }, () =>
      chromium.launchServer(options),
    ),
  );
  const lab = await startLab(async () => {
    site ??= startTestSite(folder);
    return (await site).address;
  });
  await site?.catch(() => {}); // told to those who ask for it
  project.provide(
    'browserUrls',
    browsers.map((browser) => browser.wsEndpoint()),
  );
  project.provide('labUrl', lab.url);
  return async () => {
    await Promise.all([
      ...browsers.map((browser) => browser.close()),
      lab.close(),
      site?.then((it) => it.close()).catch(() => {}),
    ]);
    rmSync(folder, { recursive: true, force: true });
  };
}

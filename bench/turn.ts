// What a frame costs in script while the bare scene turns about a place whose ground is all there.
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build } from 'vite';
import type { Bench } from './lab/take.ts';
import { END_DEG, openPeer, openToTurn, START_DEG, turn } from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

const OUT = '.cache/turn-page';

/** As it is shipped: minified, in one file and its workers'. */
async function buildPage(): Promise<void> {
  await build({
    configFile: false,
    logLevel: 'error',
    base: './',
    publicDir: false,
    worker: { format: 'es' },
    build: {
      outDir: OUT,
      target: 'es2024',
      modulePreload: false,
      rollupOptions: { input: 'bench/turn.page.ts', output: { entryFileNames: 'turn.js' } },
    },
  });
  const html =
    '<!doctype html><!-- services --><body style="margin:0"><script type="module" src="turn.js"></script>';
  await writeFile(join(OUT, 'index.html'), html);
}

async function openOwn(browser: Browser, address: string): Promise<Page> {
  const page = await openToTurn(browser);
  await page.goto(address);
  await page.waitForFunction(() => 'settle' in window);
  return page;
}

const settle = (page: Page, deg: number) =>
  page.evaluate(
    (at) => (window as unknown as { settle(deg: number): Promise<void> }).settle(at),
    deg,
  );

export const benchTurn: Bench = async (take) => {
  await buildPage();
  const tell = (name: string, page: Page, ready = async () => {}) =>
    take(async () => {
      await ready();
      return [{ name, value: `${(await turn(page)).scriptMs.toFixed(2)} ms` }];
    });
  await withTwoSites(OUT, async (sites) => {
    const own = await openOwn(sites.browser, sites.own);
    // The first turn reads what lies beside the first view, and warms the code up.
    for (const deg of [START_DEG, END_DEG]) await settle(own, deg);
    await turn(own);
    await tell('Script a frame of a turning view', own, () => settle(own, START_DEG));
    await own.close();
    if (!sites.peer) return;
    const peer = await openPeer(sites.browser, sites.peer);
    await turn(peer);
    await tell('The same on the other page', peer);
  });
  await rm(OUT, { recursive: true, force: true });
};

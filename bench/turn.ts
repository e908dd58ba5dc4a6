// What a frame costs in script while the view turns about a place whose ground is all there. The other
// page has to turn by `map.setBearing(degrees)`.
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build } from 'vite';
import { mainThread, peerIsReady, VIEW, withTwoSites } from './lab/two-sites.ts';

const FRAMES = 30;
const STEP_DEG = 2;
const START_DEG = 20;
const OUT = '.cache/turn-page';

interface Turning {
  map?: { setBearing(deg: number): void };
  settle?(deg: number): Promise<void>;
  turnTo(deg: number, frameMs: number): void;
}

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

/** Milliseconds of script a frame. Only what a frame's own call does is counted by the browser. */
async function turn(page: Page): Promise<number> {
  const spent = await mainThread(page);
  const beforeMs = await spent('ScriptDuration');
  await page.evaluate(
    ([frames, startDeg, stepDeg]) =>
      new Promise<void>((done) => {
        const { turnTo } = window as unknown as Turning;
        let at = 0;
        const step = (frameMs: number) => {
          if (at === frames) return done();
          turnTo(startDeg + stepDeg * at++, frameMs);
          requestAnimationFrame(step);
        };
        requestAnimationFrame(step);
      }),
    [FRAMES, START_DEG, STEP_DEG],
  );
  return ((await spent('ScriptDuration')) - beforeMs) / FRAMES;
}

async function openOwn(browser: Browser, address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: VIEW });
  await page.goto(address);
  await page.waitForFunction(() => 'settle' in window);
  return page;
}

async function openPeer(browser: Browser, address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: VIEW });
  await page.goto(address);
  await peerIsReady(page);
  await page.evaluate(() => {
    const own = window as unknown as Turning;
    own.turnTo = (deg) => own.map?.setBearing(deg);
  });
  return page;
}

const settle = (page: Page, deg: number) =>
  page.evaluate((at) => (window as unknown as Turning).settle?.(at), deg);

export async function benchTurn(): Promise<{ name: string; value: string }[]> {
  await buildPage();
  const figures: { name: string; value: string }[] = [];
  const tell = (name: string, ms: number) => figures.push({ name, value: `${ms.toFixed(2)} ms` });
  await withTwoSites(OUT, async (sites) => {
    const own = await openOwn(sites.browser, sites.own);
    // The first turn reads what lies beside the first view, and warms the code up.
    for (const deg of [START_DEG, START_DEG + FRAMES * STEP_DEG]) await settle(own, deg);
    await turn(own);
    await settle(own, START_DEG);
    tell('Script a frame of a turning view', await turn(own));
    await own.close();
    if (!sites.peer) return;
    const peer = await openPeer(sites.browser, sites.peer);
    await turn(peer);
    tell('The same on the other page', await turn(peer));
  });
  await rm(OUT, { recursive: true, force: true });
  return figures;
}

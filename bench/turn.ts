// What a frame costs in script while the view turns about a place whose ground is all there. With
// PEER_PAGE, the address of another page's file, that one turns too: it has to set READY once it shows
// its ground, and to turn by `map.setBearing(degrees)`.
import { readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, extname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { TEST_NOW_MS, TEST_SAMPLE } from '../e2e/test-world.ts';
import { listen } from '../local/http.ts';
import type * as Site from '../local/start.ts';
import { alone } from '../scripts/alone.mjs';
import { ensureChromium } from '../scripts/chromium.mjs';

const FRAMES = 30;
const STEP_DEG = 2;
const START_DEG = 20;
const READY_MS = 180_000;
const OUT = '.cache/turn-page';
const VIEW = { width: 1024, height: 700 };
const SOFTWARE_GL = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'];
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
};

interface Turning {
  READY?: unknown;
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
  const session = await page.context().newCDPSession(page);
  // The thread's own time: a machine busy with other work would lengthen any other.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const scriptMs = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN);
  };
  const beforeMs = await scriptMs();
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
  return ((await scriptMs()) - beforeMs) / FRAMES;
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
  await page.waitForFunction(() => (window as unknown as Turning).READY, null, {
    timeout: READY_MS,
  });
  await page.evaluate(() => {
    const own = window as unknown as Turning;
    own.turnTo = (deg) => own.map?.setBearing(deg);
  });
  return page;
}

const settle = (page: Page, deg: number) =>
  page.evaluate((at) => (window as unknown as Turning).settle?.(at), deg);

export async function benchTurn(): Promise<{ name: string; value: string }[]> {
  const { PEER_PAGE: peerFile } = process.env;
  await buildPage();
  const { startSite } = (await import(
    /* @vite-ignore */ pathToFileURL(resolve('.cache/node/start.js')).href
  )) as typeof Site;
  const site = await alone('.cache/test-site', () =>
    startSite({
      page: OUT,
      published: join(OUT, 'published'),
      sample: TEST_SAMPLE,
      port: 0,
      nowMs: () => TEST_NOW_MS,
    }),
  );
  const peerSite =
    peerFile &&
    (await listen(async (request) => {
      const path = decodeURIComponent(new URL(request.url).pathname);
      const body = await readFile(join(dirname(peerFile), path)).catch(() => null);
      const type = TYPES[extname(path)] ?? 'application/octet-stream';
      return new Response(body, { status: body ? 200 : 404, headers: { 'content-type': type } });
    }, 0));
  const browser = await chromium.launch({ executablePath: ensureChromium(), args: SOFTWARE_GL });
  const figures: { name: string; value: string }[] = [];
  const tell = (name: string, ms: number) => figures.push({ name, value: `${ms.toFixed(2)} ms` });
  try {
    const own = await openOwn(browser, site.address);
    // The first turn reads what lies beside the first view, and warms the code up.
    for (const deg of [START_DEG, START_DEG + FRAMES * STEP_DEG]) await settle(own, deg);
    await turn(own);
    await settle(own, START_DEG);
    tell('Script a frame of a turning view', await turn(own));
    await own.close();
    if (peerSite) {
      const peer = await openPeer(browser, `${peerSite.origin}/${peerFile.split('/').at(-1)}`);
      await turn(peer);
      tell('The same on the other page', await turn(peer));
    }
  } finally {
    await browser.close();
    await site.close();
    if (peerSite) await peerSite.close();
    await rm(OUT, { recursive: true, force: true });
  }
  return figures;
}

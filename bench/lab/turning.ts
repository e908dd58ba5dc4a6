// Turns the view of a page step by step, and tells what a frame of that costs its main thread. Whoever opens
// the page gives it `turnTo`.
import type { Browser, Page } from 'playwright-core';
import { drawLittle } from '../../e2e/draw-little.ts';
import { mainThread, peerIsReady, VIEW } from './two-sites.ts';

export const FRAMES = 30;
const STEP_DEG = 2;
export const START_DEG = 20;
export const END_DEG = START_DEG + FRAMES * STEP_DEG;

/** What the pages have for us under `window`. */
export interface Turning {
  turnTo(deg: number, frameMs: number): void;
}

interface Peer extends Turning {
  map: { setBearing(deg: number): void };
}

/** Milliseconds a frame. */
export interface FrameCost {
  /** Only what a frame's own call does is counted by the browser. */
  readonly scriptMs: number;
  /** With styles, layout and painting. */
  readonly threadMs: number;
}

export async function openToTurn(browser: Browser): Promise<Page> {
  const page = await browser.newPage({ viewport: VIEW, serviceWorkers: 'block' });
  await page.addInitScript(drawLittle);
  return page;
}

/** The other page has to turn by `map.setBearing(degrees)`. */
export async function openPeer(browser: Browser, address: string): Promise<Page> {
  const page = await openToTurn(browser);
  await page.goto(address);
  await peerIsReady(page);
  await page.evaluate(() => {
    const own = window as unknown as Peer;
    own.turnTo = (deg) => own.map.setBearing(deg);
  });
  return page;
}

export async function turn(page: Page): Promise<FrameCost> {
  const spent = await mainThread(page);
  const [script, thread] = [await spent('ScriptDuration'), await spent('TaskDuration')];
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
  return {
    scriptMs: ((await spent('ScriptDuration')) - script) / FRAMES,
    threadMs: ((await spent('TaskDuration')) - thread) / FRAMES,
  };
}

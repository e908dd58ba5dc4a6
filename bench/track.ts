// What a long recording costs the page when it is opened, and when a pointer moves along its profile.
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { callInLab, inLab } from './lab/in-lab.ts';
import type { Bench } from './lab/take.ts';
import { openSite } from './lab/turned-site.ts';
import { withTwoSites } from './lab/two-sites.ts';

const POINTS = 20_000;
const STEPS = 60;
const SLICE_MS = 10;

/** A winding track over the sample's mountains, with the tremble of a receiver. */
function recording(): string {
  const points = Array.from({ length: POINTS }, (_, i) => {
    const share = i / POINTS;
    const lon = 11.02 + 0.16 * share + 0.01 * Math.sin(60 * share) + 2e-5 * Math.sin(1.7 * i);
    const lat = 46.96 + 0.05 * share * Math.sin(9 * share) + 2e-5 * Math.cos(2.3 * i);
    return `<trkpt lat="${lat.toFixed(7)}" lon="${lon.toFixed(7)}"/>`;
  });
  return `<gpx><trk><trkseg>${points.join('')}</trkseg></trk></gpx>`;
}

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  readonly ts: number;
  readonly tdur?: number;
}

/** Milliseconds that the page's own thread ran in each task from the mark on. */
async function tasksOf(page: Page, work: () => Promise<unknown>): Promise<number[]> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ['toplevel', 'blink.user_timing'] });
  await page.evaluate(() => performance.mark('begin'));
  await work();
  const trace = JSON.parse((await browser.stopTracing()).toString());
  const events = trace.traceEvents as TraceEvent[];
  const begin = events.find(({ name }) => name === 'begin')!;
  return events
    .filter(
      ({ name, pid, tid, ts }) =>
        name === 'ThreadControllerImpl::RunTask' &&
        pid === begin.pid &&
        tid === begin.tid &&
        ts >= begin.ts,
    )
    .map(({ tdur = 0 }) => tdur / 1000);
}

const sum = (all: readonly number[]) => all.reduce((total, ms) => total + ms, 0);

/** The map draws nothing meanwhile, and has loaded all: only the track is left to work on. */
export const benchTrack: Bench = async (take) => {
  const file = join(tmpdir(), 'recording.gpx');
  await writeFile(file, recording());
  return withTwoSites('dist', async ({ browser, own }) => {
    const page = await openSite(browser, `${own}?lon=11.1&lat=46.98&d=30000&overview=0`);
    await page.evaluate(async () => {
      await brelkan.view.settled({ timeoutMs: 60_000 });
      brelkan.renderer.render = () => {};
    });
    const rest = () => page.evaluate(() => brelkan.view.settled({ timeoutMs: 20_000 }));
    const open = async () => {
      await page.setInputFiles('#gpxFile', file);
      await page.locator('#gpxInfo > .kv').first().waitFor({ state: 'attached' });
      await rest(); // figures may stand before the profile and the finest ground have come
    };
    await open(); // its code loads, and is compiled
    await take(async () => {
      // The next track lies in the same place, so that no flight is counted.
      await page.locator('#mGpxClear').dispatchEvent('click');
      await rest();
      const loading = await tasksOf(page, open);
      const over = loading.filter((ms) => ms > SLICE_MS);
      return [
        { name: `Opening a track of ${POINTS} points`, value: `${sum(loading).toFixed(0)} ms` },
        {
          name: '  Longest task',
          value: `${Math.max(...loading).toFixed(1)} ms; ${over.length} over ${SLICE_MS} ms`,
        },
      ];
    });
  });
};

/** A frame a step. */
async function moveAlong([steps, isMoving]: readonly [steps: number, isMoving: boolean]) {
  const canvas = document.querySelector('#profileStrip canvas')!;
  const { left, top, width } = canvas.getBoundingClientRect();
  for (let i = 0; i < steps; i++) {
    const at = { clientX: left + 80 + (i * (width - 100)) / steps, clientY: top + 50 };
    if (isMoving) canvas.dispatchEvent(new PointerEvent('pointermove', at));
    await new Promise((next) => requestAnimationFrame(next));
  }
}

export const benchProfile: Bench = (take) =>
  inLab(async (page) => {
    const size = { widthPx: 1100, heightPx: 270 };
    await callInLab(page, '/e2e/tour/strip.page.ts', 'show', size);
    await page.locator('.dc-moon').waitFor();
    await page.evaluate(moveAlong, [STEPS, true] as const); // its code is compiled
    await take(async () => {
      const still = await tasksOf(page, () => page.evaluate(moveAlong, [STEPS, false] as const));
      const moving = await tasksOf(page, () => page.evaluate(moveAlong, [STEPS, true] as const));
      const stepMs = (sum(moving) - sum(still)) / STEPS;
      return [{ name: 'A step of the pointer along a profile', value: `${stepMs.toFixed(2)} ms` }];
    });
  });

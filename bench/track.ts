// What a long recording costs the page when it is opened, and when a pointer moves along its profile.
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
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

/** The map draws nothing meanwhile, and has loaded all: only the track is left to work on. */
export async function benchTrack(): Promise<{ name: string; value: string }[]> {
  const file = join(tmpdir(), 'recording.gpx');
  await writeFile(file, recording());
  return withTwoSites('dist', async ({ browser, own }) => {
    const page = await openSite(browser, `${own}?lon=11.1&lat=46.98&d=30000&overview=0`);
    await page.evaluate(async () => {
      await brelkan.view.settled({ timeoutMs: 60_000 });
      brelkan.renderer.render = () => {};
    });
    const open = async () => {
      await page.setInputFiles('#gpxFile', file);
      await page.locator('#gpxInfo > .kv').first().waitFor({ state: 'attached' });
      await page.waitForTimeout(300); // the profile follows
    };
    await open(); // its code loads, and is compiled
    await page.locator('#mGpxClear').dispatchEvent('click');
    const loading = await tasksOf(page, open);
    const box = (await page.locator('#profileStrip canvas').boundingBox())!;
    const moving = await tasksOf(page, async () => {
      for (let i = 0; i < STEPS; i++) {
        await page.mouse.move(box.x + 80 + (i * (box.width - 100)) / STEPS, box.y + 50);
      }
    });
    const sum = (all: readonly number[]) => all.reduce((total, ms) => total + ms, 0);
    const over = loading.filter((ms) => ms > SLICE_MS);
    return [
      { name: `Opening a track of ${POINTS} points`, value: `${sum(loading).toFixed(0)} ms` },
      {
        name: '  Longest task',
        value: `${Math.max(...loading).toFixed(1)} ms; ${over.length} over ${SLICE_MS} ms`,
      },
      { name: 'A step along its profile', value: `${(sum(moving) / STEPS).toFixed(2)} ms` },
    ];
  });
}

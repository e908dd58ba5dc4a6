// Runs in the page: rasters read through the page's own queue and workers.
import { SCHED_ON, sched } from '../../client/core/net/downloads.ts';
import { net } from '../../client/core/net/net.ts';
import { halfAt } from '../../client/core/raster/half-float.ts';
import { nq } from '../../client/core/raster/nq.ts';

/** Two callers at once; the value at each place as [column, row]. */
export async function readTwice(url: string, places: [number, number][]) {
  const [one, two] = await Promise.all([nq.load(url), nq.load(url)]);
  const values = places.map(([x, y]) => halfAt(one.frames[0], y * one.w + x));
  return { isShared: one === two && SCHED_ON, values, stats: one.stats };
}

export async function failure(url: string) {
  try {
    await nq.load(url);
    return 'no failure';
  } catch (error) {
    return (error as Error).message;
  }
}

/** A read whose callers lose interest while it runs. */
export async function loseInterest(url: string) {
  let isWanted = true;
  const read = nq.load(url, { alive: () => isWanted }).catch((error) => error.reason);
  while (nq.stats().live === 0) await new Promise((resolve) => setTimeout(resolve, 5));
  const inFlight = sched.stats().inflight;
  isWanted = false;
  sched.resort();
  const reason = await read;
  while (sched.stats().inflight > 0) await new Promise((resolve) => setTimeout(resolve, 5));
  return { inFlight, reason, live: nq.stats().live, files: net.files.size };
}

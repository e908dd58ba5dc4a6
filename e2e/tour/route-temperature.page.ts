// Runs in the page: the offer of a temperature chart along a track, and the card of a piste.
import { viennaInstant } from '../../client/core/days/vienna-clock.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { yieldTick } from '../../client/core/yield-tick.ts';
import { createComputeClient } from '../../client/snowtemp/compute/compute-client.ts';
import type { PisteTempJob } from '../../client/snowtemp/compute/job.ts';
import type { ForcingCache } from '../../client/snowtemp/forcing/cache.ts';
import { FIELD_ORDER } from '../../client/snowtemp/forcing/request.ts';
import { createRouteAction } from '../../client/snowtemp/route-action.ts';
import {
  createPisteTemp,
  type PisteTempController,
} from '../../client/snowtemp/view/piste-temp.ts';
import { createResults } from '../../client/snowtemp/view/results.ts';

/**
 * Two points with longitudes and latitudes in parallel arrays, used for the track as well as for
 * the piste.
 */
const LINE = { lon: [11, 11.01], lat: [47, 47.01] };

/**
 * Set by `open` or `openWithOldForecast`, one of which has to run before `showPiste`. Both
 * functions share the card below.
 */
let controller: PisteTempController;
const card = document.createElement('section');

/**
 * Sets up a chart that can be offered, opened and closed but never gets its figures: heights are
 * not numbers, and the forecast is a promise that never settles.
 */
export function open(): void {
  const noHeight = () => Number.NaN;
  controller = createPisteTemp(
    {
      when: () => ({ date: '2027-01-20', minutes: 720 }),
      source: () => ({ heightAt: noHeight, slopeAt: noHeight, aspectAt: noHeight }),
    },
    {
      clock: browserRuntime,
      yieldTick,
      whenOnline: () => () => {},
      results: createResults(),
      forcing: { get: () => new Promise(() => {}), clear: () => {} },
      compute: createComputeClient({ spawn: null, yieldTick, after: browserRuntime.after }),
    },
  );
  const track = document.createElement('section');
  document.body.replaceChildren(track, card);
  createRouteAction(track, {
    // The track's action gets the same controller that `showPiste` uses, which lets a piste's card
    // take the figure away from the track.
    getGeometry: () => ({ kind: 'route', segments: [LINE] }),
    getPt: async () => controller,
  });
}

export const showPiste = (): void =>
  controller.show(card, { kind: 'piste', name: 'Eisgrat', pieces: [LINE] });

const HOURS = 48;

/** With a forecast from the device, and snow that is computed at each `computed`. */
export function openWithOldForecast(): void {
  // Midnight in Vienna at the start of the day shown, so the 48 hourly steps cover that day and
  // the next.
  const startMs = viennaInstant('2027-01-20', 0);
  // Every field is present and zero throughout. The snow temperatures come from `run` below and do
  // not depend on these.
  const series = FIELD_ORDER.map((field) => [field, new Float32Array(HOURS)]);
  const member = { id: 'ctl', ...Object.fromEntries(series) };
  let reads = 0;
  // `fetchedAt` is worked out before `reads` goes up. The first read gives 18 January and is
  // stale, the second gives 19 January and is not; swapping the two lines would shift the dates by
  // a day.
  const get = async (points: readonly unknown[]) => ({
    key: '',
    fetchedAt: Date.UTC(2027, 0, 18 + reads, 8),
    stale: reads++ === 0,
    parsed: {
      model: 'ifs',
      ids: ['ctl'],
      hours: HOURS,
      t: Array.from({ length: HOURS }, (_, h) => startMs + h * 3_600_000),
      locations: points.map(() => ({ members: [member] })),
    },
  });
  // Each run listens for itself and is settled by the first `computed` after it began. An event
  // sent earlier is lost on it, so a test may have to send several.
  const run = ({ samples }: PisteTempJob) => {
    const all = new Float32Array(HOURS * samples.length).fill(-5);
    const promise = new Promise((resolve) => {
      addEventListener('computed', () => resolve({ p10: all, p50: all, p90: all, n: 1 }));
    });
    return { promise, cancel: () => {} };
  };
  controller = createPisteTemp(
    {
      when: () => ({ date: '2027-01-20', minutes: 720 }),
      // Rises with latitude: 2000 m at 47 and 2200 m at 47.01, the two ends of `LINE`.
      source: () => ({ heightAt: (_, lat) => 2000 + 20_000 * (lat - 47) }),
    },
    {
      clock: browserRuntime,
      yieldTick,
      // Bound to the window's real event, so `tell('online')` reaches the callback as a returning
      // connection would.
      whenOnline(callback) {
        addEventListener('online', callback);
        return () => {};
      },
      results: createResults(),
      forcing: { get, clear: () => {} } as unknown as ForcingCache,
      compute: { run, warm: () => true } as unknown as ReturnType<typeof createComputeClient>,
    },
  );
  document.body.replaceChildren(card);
  showPiste();
}

/**
 * The `void` drops the boolean of `dispatchEvent`, so nothing is handed back to the caller.
 */
export const tell = (news: 'computed' | 'online'): void => void dispatchEvent(new Event(news));

// A piste as long as the figure allows, under a whole ensemble: by one worker and by all.
import { browserRuntime } from '../client/core/runtime.ts';
import { createComputeClient } from '../client/snowtemp/compute/compute-client.ts';
import type { PisteTempJob } from '../client/snowtemp/compute/job.ts';
import { FIELD_ORDER } from '../client/snowtemp/forcing/request.ts';
import { SCENARIOS } from '../client/snowtemp/model/config.ts';

const PLACES = 40;
const MEMBERS = 51;
const HOURS = 192;
const START_MS = Date.UTC(2027, 0, 17);

/**
 * `firstMs` ends when the first scenario of the list is done, `allMs` when all of them are.
 */
export interface LineTimes {
  firstMs: number;
  allMs: number;
}

/**
 * One function of the hour for each field. The temperature swings between -11 at hour 3 and -1 at
 * hour 15; the sun's values are zero outside hours 7 to 17 of a day and peak at hour 12.
 */
const WEATHER = {
  T: (h: number) => -6 + 5 * Math.sin(((h - 9) / 12) * Math.PI),
  rh: () => 65,
  u10: () => 3,
  precip: () => 0,
  snow: () => 0,
  cloud: (h: number) => h % 100,
  ghi: (h: number) => 450 * Math.max(0, Math.sin((((h % 24) - 7) / 10) * Math.PI)),
  dhi: (h: number) => 70 * Math.max(0, Math.sin((((h % 24) - 7) / 10) * Math.PI)),
};

function makeJob(): Omit<PisteTempJob, 'scenario'> {
  const buf = new Float32Array(MEMBERS * FIELD_ORDER.length * HOURS);
  for (let i = 0; i < buf.length; i++) {
    // The buffer holds whole series of 192 hours, field after field and then member after member.
    // Index 200 is hour 8 of series 1, the second field of the first member. All members get the
    // same weather.
    const [series, h] = [Math.floor(i / HOURS), i % HOURS];
    buf[i] = WEATHER[FIELD_ORDER[series % FIELD_ORDER.length]!](h);
  }
  const horizon = new Float32Array(24).fill(0.1);
  const samples = Array.from({ length: PLACES }, (_, i) => ({
    lat: 47 + i / 1000,
    lon: 11,
    ele: 2500 - 20 * i,
    slope: 0.3,
    aspect: i / 10,
    svf: 0.98,
    horizon,
    x: i,
    s: i,
    seg: 0,
    breakBefore: false,
    cluster: 0,
  }));
  const t = Array.from({ length: HOURS }, (_, h) => START_MS + h * 3_600_000);
  const clusters = [{ ele: 2200, buf }];
  return { t, hours: HOURS, offset: 3600, m: MEMBERS, clusters, samples };
}

/** `cores` as the browser would tell them. */
export async function computeLine(cores: number): Promise<LineTimes> {
  const client = createComputeClient({
    spawn: () =>
      new Worker(new URL('../client/snowtemp/compute/snow-worker.ts', import.meta.url), {
        type: 'module',
      }),
    cores,
    // Yielding resolves at once, so no waiting for a next tick gets into the times.
    yieldTick: async () => {},
    after: browserRuntime.after,
  });
  const job = makeJob();
  // A small run with 4 of the 40 places comes first, so that starting a worker and loading its
  // code is not counted.
  await client.run({ ...job, scenario: 'weather', samples: job.samples.slice(0, 4) }).promise;
  const startMs = performance.now();
  let firstMs = 0;
  // All scenarios are handed over before any is awaited, so they compete for the same workers.
  const runs = SCENARIOS.map(({ id }) => client.run({ ...job, scenario: id }));
  for (const { promise } of runs) {
    await promise;
    // Set only once, as it is zero until then. The promises are awaited in the order of the list,
    // so this is the first scenario's time even if another finishes sooner.
    firstMs ||= performance.now() - startMs;
  }
  client.dispose();
  return { firstMs, allMs: performance.now() - startMs };
}

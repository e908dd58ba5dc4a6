// The controller as the page has it: with workers of its own, and weather over the network.
import { getJSON, whenOnline } from '../core/net/netcache.ts';
import { browserRuntime } from '../core/runtime.ts';
import { readServices } from '../core/services.ts';
import { yieldTick } from '../core/yield-tick.ts';
import { createRouteTerrain, type RouteTerrainParts } from '../route/terrain/route-terrain.ts';
import { createComputeClient, type SnowWorker } from './compute/compute-client.ts';
import { createForcingCache } from './forcing/cache.ts';
import { createFiledGround } from './line/filed-ground.ts';
import type { PisteTempApi } from './view/api.ts';
import { createPisteTemp, type PisteTempController } from './view/piste-temp.ts';
import { createResults } from './view/results.ts';

const TIMEOUT_MS = 25_000;
/** Answers that the device keeps. */
const KEEP = 6;

const spawn = (): SnowWorker =>
  new Worker(new URL('./compute/snow-worker.ts', import.meta.url), { type: 'module' });

export function makePisteTemp(api: PisteTempApi, ts: RouteTerrainParts['ts']): PisteTempController {
  const { ensembles } = readServices();
  const { after } = browserRuntime;
  /** For one line only. */
  const source = () =>
    createFiledGround(createRouteTerrain({ ts, after }), api.source(), browserRuntime);
  return createPisteTemp(
    { ...api, source },
    {
      clock: browserRuntime,
      yieldTick,
      whenOnline,
      results: createResults(),
      compute: createComputeClient({
        spawn: typeof Worker === 'function' ? spawn : null,
        cores: navigator.hardwareConcurrency,
        yieldTick,
        after,
      }),
      forcing: ensembles
        ? createForcingCache({
            clock: browserRuntime,
            yieldTick,
            read: (path) =>
              getJSON(ensembles + path, {
                timeout: TIMEOUT_MS,
                init: {},
                group: ensembles,
                keep: KEEP,
              }),
          })
        : null,
    },
  );
}

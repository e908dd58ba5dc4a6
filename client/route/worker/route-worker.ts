// The route worker.
import { loadModule } from '../../core/load-module.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { ROUTE_FINDER } from '../search/finder.ts';
import { createRouteJobs } from './jobs.ts';
import type { RouteWorkerRequest } from './protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

const receive = createRouteJobs({
  post: (reply, transfer = []) => self.postMessage(reply, transfer),
  finder: ROUTE_FINDER,
  loadFast: async () => (await loadModule(() => import('../search/load-wasm.ts'))).loadRouteWasm(),
  loadHazards: async () => ({
    ...(await loadModule(() => import('../../avalanche/route/features.ts'))),
    ...(await loadModule(() => import('../../avalanche/route/hazards.ts'))),
  }),
  yieldTick,
  wait: (ms) => new Promise((done) => setTimeout(done, ms)),
  nowMs: () => performance.now(),
});

// Safari runs this module once more for a part that comes later and shares code with it: the first run has the tiles.
self.onmessage ??= ({ data }: MessageEvent<RouteWorkerRequest>) => receive(data);

// The page's one pool of decode workers.
import { SCHED_ON, sched } from '../net/downloads.ts';
import { net } from '../net/net.ts';
import { whenOnline } from '../net/netcache.ts';
import { NQPool } from './nq-pool.ts';

declare global {
  /** The page's head starts the first, while the code is still on its way; undefined where it could not. */
  var decodeWorker: Worker | undefined;
}

function spawn(): Worker {
  const early = globalThis.decodeWorker;
  globalThis.decodeWorker = undefined;
  return early ?? new Worker(new URL('./nq-worker.ts', import.meta.url), { type: 'module' });
}

export const nq = new NQPool({
  spawn,
  cores: navigator.hardwareConcurrency,
  sched,
  isScheduled: SCHED_ON,
  net,
  ticksMs: () => performance.now(),
  base: () => document.baseURI,
});

whenOnline(() => nq.wake());

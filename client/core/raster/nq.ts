// The page's one pool of decode workers.
import { SCHED_ON, sched } from '../net/downloads.ts';
import { net } from '../net/net.ts';
import { whenOnline } from '../net/netcache.ts';
import { NQPool } from './nq-pool.ts';

export const nq = new NQPool({
  spawn: () => new Worker(new URL('./nq-worker.ts', import.meta.url), { type: 'module' }),
  cores: navigator.hardwareConcurrency,
  sched,
  isScheduled: SCHED_ON,
  net,
  ticksMs: () => performance.now(),
  base: () => document.baseURI,
});

whenOnline(() => nq.wake());

// Spreads a job over workers and joins their answers. Without workers the page computes it itself, a
// little at a time.
import type { Clock } from '../../core/runtime.ts';
import { jobSteps, type PisteTempJob, type PisteTempResult } from './job.ts';
import type { PisteWorkerReply, PisteWorkerRequest } from './protocol.ts';

export interface ComputeStats {
  jobs: number;
  /** Slices answered by workers, and computed on the page. */
  viaWorker: number;
  local: number;
  /** Of the workers' time. */
  ms: number;
  workers: number;
  /** Why no worker is in use. */
  why: string;
}

export interface ComputeRun {
  readonly promise: Promise<PisteTempResult>;
  /** Drops the answer; what has begun goes on. */
  cancel(): void;
}

export interface ComputeClient {
  run(job: PisteTempJob): ComputeRun;
  /** Starts the workers ahead of the first run; answers whether there are any. */
  warm(): boolean;
  readonly stats: Readonly<ComputeStats>;
  /** A later run starts new workers. */
  dispose(): void;
}

export interface SnowWorker {
  postMessage(request: PisteWorkerRequest): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<PisteWorkerReply>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
}

export interface ComputeParts {
  /** Null where the browser has no workers. */
  readonly spawn: (() => SnowWorker) | null;
  readonly cores?: number | undefined;
  /** Lets the page live between two steps. */
  yieldTick(): Promise<unknown>;
  readonly after: Clock['after'];
}

const MOST_WORKERS = 4;
/** Of one case: whoever is done early takes over what a slower worker has not begun. */
const SLICES_A_WORKER = 5;
/** One is computed while the next lies ready. */
const MOST_GIVEN = 2;
/**
 * A browser that is short of memory ends workers without a word. Their silence is counted in several waits: the time
 * that a device sleeps ends one of them at most.
 */
const SILENCE_MS = 5000;
const SILENCES = 4;

interface PoolWorker {
  readonly worker: SnowWorker;
  /** Ids of slices that it has not answered. */
  readonly given: Set<number>;
}

interface Slice {
  readonly job: PisteTempJob;
  readonly i0: number;
  readonly i1: number;
  resolve(result: PisteTempResult): void;
  reject(error: Error): void;
}

function joined(size: number): PisteTempResult & { n: number } {
  const range = () => new Float32Array(size).fill(Number.NaN);
  return { p10: range(), p50: range(), p90: range(), n: 0 };
}

function put(
  into: ReturnType<typeof joined>,
  { p10, p50, p90, n }: PisteTempResult,
  at: number,
): void {
  into.p10.set(p10, at);
  into.p50.set(p50, at);
  into.p90.set(p90, at);
  into.n = Math.max(into.n, n);
}

const NOTHING = new Float32Array(0);

/** Only the places and the weather that a slice needs: each worker gets a copy, and the page waits for that. */
function requestOf(id: number, { job, i0, i1 }: Slice): PisteWorkerRequest {
  const samples = job.samples.slice(i0, i1);
  const used = new Set(samples.map(({ cluster }) => cluster));
  const clusters = job.clusters.map(({ ele, buf }, i) => ({
    ele,
    buf: used.has(i) ? buf : NOTHING,
  }));
  return { id, job: { ...job, clusters, samples }, i0: 0, i1: i1 - i0 };
}

export function createComputeClient(parts: ComputeParts): ComputeClient {
  const { spawn, cores = 2, yieldTick, after } = parts;
  const stats: ComputeStats = {
    jobs: 0,
    viaWorker: 0,
    local: 0,
    ms: 0,
    workers: 0,
    why: spawn ? '' : 'no Worker in this browser',
  };
  /** Given to a worker, by id; and those that no worker has yet. */
  const waiting = new Map<number, Slice>();
  let queue: Slice[] = [];
  let pool: PoolWorker[] = [];
  let lastId = 0;
  let isHanding = false;
  let isComputing = false;
  let stopListening = () => {};

  /** Here, while the page goes on drawing. */
  async function computeQueue(): Promise<void> {
    if (isComputing) return;
    isComputing = true;
    for (let slice = queue.shift(); slice; slice = queue.shift()) await compute(slice);
    isComputing = false;
  }

  async function compute({ job, i0, i1, resolve, reject }: Slice): Promise<void> {
    stats.local++;
    try {
      const steps = jobSteps(job, i0, i1);
      let step = steps.next();
      while (!step.done) {
        await yieldTick();
        step = steps.next();
      }
      resolve(step.value);
    } catch (error) {
      reject(error as Error);
    }
  }

  function endWorkers(): void {
    stopListening();
    for (const { worker } of pool) worker.terminate();
    pool = [];
  }

  /** All that no worker has answered, in its order. */
  function takeBack(): Slice[] {
    const left = [...waiting.values(), ...queue];
    waiting.clear();
    queue = [];
    return left;
  }

  /** For good: what waits is computed here. */
  function fail(why: string): void {
    stats.why = why;
    endWorkers();
    queue = takeBack();
    void computeQueue();
  }

  /** Some worker has work, or has just answered. */
  function listen(silences = 0): void {
    stopListening();
    if (silences === SILENCES) fail('worker error: no answer');
    else if (waiting.size) stopListening = after(SILENCE_MS, () => listen(silences + 1));
  }

  function take({ given }: PoolWorker, reply: PisteWorkerReply): void {
    const slice = waiting.get(reply.id);
    if (!slice) return;
    waiting.delete(reply.id);
    given.delete(reply.id);
    listen();
    void hand();
    stats.viaWorker++;
    if ('error' in reply) {
      slice.reject(new Error(reply.error));
      return;
    }
    stats.ms += reply.ms;
    slice.resolve(reply.res);
  }

  function warm(): boolean {
    if (pool.length || !spawn || stats.why) return pool.length > 0;
    try {
      const size = Math.max(1, Math.min(MOST_WORKERS, cores - 1));
      while (pool.length < size) {
        const worker = spawn();
        const each: PoolWorker = { worker, given: new Set() };
        worker.onmessage = ({ data }) => take(each, data);
        worker.onerror = ({ message }) => fail(`worker error: ${message || 'unknown'}`);
        pool.push(each);
      }
    } catch (error) {
      fail(`Worker: ${error instanceof Error ? error.message : error}`);
    }
    stats.workers = pool.length;
    return pool.length > 0;
  }

  const freest = () =>
    pool.reduce<PoolWorker | undefined>(
      (best, each) => (each.given.size < (best?.given.size ?? MOST_GIVEN) ? each : best),
      undefined,
    );

  /** Gives the workers what they have room for, and the page lives on before each. */
  async function hand(): Promise<void> {
    if (isHanding) return;
    isHanding = true;
    while (queue.length && freest()) {
      await yieldTick();
      const [to, slice] = [freest(), queue[0]];
      if (!to || !slice) continue;
      queue.shift();
      const id = ++lastId;
      waiting.set(id, slice);
      try {
        to.worker.postMessage(requestOf(id, slice));
        to.given.add(id);
        listen();
      } catch {
        waiting.delete(id);
        void compute(slice);
      }
    }
    isHanding = false;
  }

  return {
    stats,
    warm,

    run(job) {
      stats.jobs++;
      warm();
      const n = job.samples.length;
      const each = Math.max(1, Math.ceil(n / Math.max(1, SLICES_A_WORKER * pool.length)));
      const slices: Slice[] = [];
      const answers = Array.from({ length: Math.ceil(n / each) }, (_, w) => {
        const [i0, i1] = [w * each, Math.min(n, (w + 1) * each)];
        return new Promise<{ readonly i0: number; readonly part: PisteTempResult }>(
          (resolve, reject) => {
            slices.push({ job, i0, i1, resolve: (part) => resolve({ i0, part }), reject });
          },
        );
      });
      queue.push(...slices);
      if (pool.length) void hand();
      else void computeQueue();
      let isCancelled = false;
      const promise = Promise.all(answers).then((done) => {
        if (isCancelled) throw new Error('cancelled');
        const result = joined(n * job.hours);
        for (const { i0, part } of done) put(result, part, i0 * job.hours);
        return result;
      });
      // Whoever has cancelled no longer listens.
      promise.catch(() => {});
      return {
        promise,
        cancel() {
          isCancelled = true;
          for (const slice of slices) {
            if (queue.includes(slice)) slice.reject(new Error('cancelled'));
          }
          queue = queue.filter((slice) => !slices.includes(slice));
        },
      };
    },

    dispose() {
      endWorkers();
      for (const slice of takeBack()) slice.reject(new Error('cancelled'));
    },
  };
}

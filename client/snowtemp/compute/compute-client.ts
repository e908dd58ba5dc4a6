// Spreads a job over workers and joins their answers. Without workers the page computes it itself, a
// little at a time.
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
}

const MOST_WORKERS = 4;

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
  const { spawn, cores = 2, yieldTick } = parts;
  const stats: ComputeStats = {
    jobs: 0,
    viaWorker: 0,
    local: 0,
    ms: 0,
    workers: 0,
    why: spawn ? '' : 'no Worker in this browser',
  };
  const waiting = new Map<number, Slice>();
  let pool: SnowWorker[] = [];
  let lastId = 0;

  /** Here, while the page goes on drawing. */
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
    for (const worker of pool) worker.terminate();
    pool = [];
  }

  /** For good: what waits is computed here. */
  function fail(why: string): void {
    stats.why = why;
    endWorkers();
    const left = [...waiting.values()];
    waiting.clear();
    for (const slice of left) void compute(slice);
  }

  function take(reply: PisteWorkerReply): void {
    const slice = waiting.get(reply.id);
    if (!slice) return;
    waiting.delete(reply.id);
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
        worker.onmessage = ({ data }) => take(data);
        worker.onerror = ({ message }) => fail(`worker error: ${message || 'unknown'}`);
        pool.push(worker);
      }
    } catch (error) {
      fail(`Worker: ${error instanceof Error ? error.message : error}`);
    }
    stats.workers = pool.length;
    return pool.length > 0;
  }

  /** One slice to each worker, and the page lives on before each. */
  async function hand(slices: readonly Slice[], workers: readonly SnowWorker[]): Promise<void> {
    const ids = slices.map((slice) => {
      waiting.set(++lastId, slice);
      return lastId;
    });
    for (const [w, id] of ids.entries()) {
      await yieldTick();
      const slice = waiting.get(id);
      if (!slice) continue;
      try {
        workers[w]!.postMessage(requestOf(id, slice));
      } catch {
        waiting.delete(id);
        void compute(slice);
      }
    }
  }

  return {
    stats,
    warm,

    run(job) {
      stats.jobs++;
      warm();
      const n = job.samples.length;
      const each = Math.max(1, Math.ceil(n / Math.max(1, pool.length)));
      const slices: Slice[] = [];
      const answers = Array.from({ length: Math.ceil(n / each) }, (_, w) => {
        const [i0, i1] = [w * each, Math.min(n, (w + 1) * each)];
        return new Promise<{ readonly i0: number; readonly part: PisteTempResult }>(
          (resolve, reject) => {
            slices.push({ job, i0, i1, resolve: (part) => resolve({ i0, part }), reject });
          },
        );
      });
      if (pool.length) void hand(slices, [...pool]);
      else for (const slice of slices) void compute(slice);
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
        },
      };
    },

    dispose() {
      endWorkers();
      const left = [...waiting.values()];
      waiting.clear();
      for (const slice of left) slice.reject(new Error('cancelled'));
    },
  };
}

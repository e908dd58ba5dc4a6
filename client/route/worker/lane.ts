// One worker with its jobs. What it leaves unanswered is done again: by a new worker when it only hung,
// on the page's own thread when it broke.
import { pause } from '../../core/net/until-answered.ts';
import { type CacheEntry, SourceCache } from '../job/source-cache.ts';
import type { HeightCodes } from '../terrain/sample-grid.ts';
import type { TerrainTileSources } from '../terrain/tile-sources.ts';
import {
  CAP_BYTES,
  cellName,
  quarterName,
  type RouteWorkerJob,
  type RouteWorkerReply,
  type RouteWorkerRequest,
} from './protocol.ts';

export interface RouteWorkerPort {
  postMessage(message: RouteWorkerRequest, transfer: Transferable[]): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<RouteWorkerReply>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
}

type Work = RouteWorkerJob extends infer Job
  ? Job extends RouteWorkerJob
    ? Pick<Job, 'op' | 'job'>
    : never
  : never;

export type LaneJob = Work & {
  readonly src: TerrainTileSources;
  resolve(res: unknown): void;
  reject(reason: unknown): void;
};

export interface LaneParts {
  /** Null in a browser without workers. */
  readonly spawn: (() => RouteWorkerPort) | null;
  readonly unresponsiveMs: number;
  after(ms: number, callback: () => void): () => void;
  /** On this thread. */
  runLocally(job: LaneJob, shouldCancel: () => boolean): Promise<unknown>;
  /** The worker broke, or could not be made. */
  failed(why: string): void;
  answered(reply: RouteWorkerReply): void;
  spawned(): void;
  killed(): void;
}

/** After one that broke. Mostly the network was gone, and its code did not come. */
const NEXT_WORKER_MS = 60_000;

export class Lane {
  readonly #parts: LaneParts;
  readonly #pending = new Map<number, LaneJob>();
  readonly #cancelTimers = new Map<number, () => void>();
  /** What the worker's cache holds: for cells the very heights, since better ones may follow. */
  readonly #mirror = new SourceCache<HeightCodes | true>(CAP_BYTES);
  #worker: RouteWorkerPort | null = null;
  #local = Promise.resolve();
  /** A worker broke a short while ago. */
  #isResting = false;

  constructor(parts: LaneParts) {
    this.#parts = parts;
  }

  get inFlight(): number {
    return this.#pending.size;
  }

  get mirrorBytes(): number {
    return this.#mirror.bytes;
  }

  submit(id: number, job: LaneJob): void {
    this.#pending.set(id, job);
    this.#dispatch(id, job);
  }

  /** False when the job is no longer to be cancelled. */
  cancel(id: number, reason: unknown): boolean {
    const job = this.#pending.get(id);
    if (!job) return false;
    this.#pending.delete(id);
    job.reject(reason);
    const worker = this.#worker;
    if (!worker) return true;
    worker.postMessage({ op: 'cancel', id }, []);
    const stop = this.#parts.after(this.#parts.unresponsiveMs, () => {
      if (this.#worker !== worker) return;
      this.#dropWorker();
      this.#parts.killed();
      for (const [each, lost] of this.#pending) this.#dispatch(each, lost);
    });
    this.#cancelTimers.set(id, stop);
    return true;
  }

  /** Makes the worker, so that the first job finds it ready. */
  warm(): RouteWorkerPort | null {
    const { spawn } = this.#parts;
    if (this.#worker || this.#isResting || !spawn) return this.#worker;
    let worker: RouteWorkerPort;
    try {
      worker = spawn();
    } catch (error) {
      this.#fail(`Worker: ${(error as Error).message}`);
      return null;
    }
    this.#worker = worker;
    this.#mirror.clear();
    this.#parts.spawned();
    worker.onmessage = ({ data }) => {
      if (this.#worker === worker) this.#receive(data);
    };
    worker.onerror = (event) => {
      // The browser would tell it as the page's own fault.
      event.preventDefault?.();
      if (this.#worker === worker) this.#fail(`worker error: ${event.message || 'unknown'}`);
    };
    return worker;
  }

  forget(): void {
    this.#mirror.clear();
    this.#worker?.postMessage({ op: 'forget' }, []);
  }

  dispose(): void {
    this.#dropWorker();
    const jobs = [...this.#pending.values()];
    this.#pending.clear();
    for (const job of jobs) job.reject(new Error('route client disposed'));
  }

  #dispatch(id: number, job: LaneJob): void {
    const worker = this.warm();
    if (!worker) {
      this.#runLocally(id, job);
      return;
    }
    try {
      this.#post(worker, id, job);
    } catch (error) {
      // A device may have no memory left for the copies. The page's own thread needs none.
      this.#fail(`post failed: ${(error as Error).message}`);
    }
  }

  #post(worker: RouteWorkerPort, id: number, job: LaneJob): void {
    const need: string[] = [];
    const fresh: [string, HeightCodes][] = [];
    const mirrored = new Map<string, CacheEntry<HeightCodes | true>>();
    const use = (name: string, tile: HeightCodes | undefined, mark: HeightCodes | true) => {
      if (!tile) return;
      need.push(name);
      if (this.#mirror.get(name) === mark) return;
      fresh.push([name, tile.slice()]);
      mirrored.set(name, { v: mark, bytes: tile.byteLength });
    };
    for (const key of job.job.qkeys) use(quarterName(key), job.src.q.get(key), true);
    for (const cell of job.job.cells) {
      const tile = job.src.c.get(cell);
      use(cellName(cell), tile, tile ?? true);
    }
    this.#mirror.apply(need, mirrored);
    const buffers = fresh.map(([, { buffer }]) => buffer as ArrayBuffer);
    const work = { op: job.op, job: job.job } as Work;
    worker.postMessage({ id, ...work, need, fresh } as RouteWorkerJob, buffers);
  }

  #receive(reply: RouteWorkerReply): void {
    this.#cancelTimers.get(reply.id)?.();
    this.#cancelTimers.delete(reply.id);
    const job = this.#pending.get(reply.id);
    if (!job) return;
    this.#pending.delete(reply.id);
    this.#parts.answered(reply);
    if ('error' in reply) job.reject(new Error(reply.error));
    else if ('res' in reply) job.resolve(reply.res);
  }

  #fail(why: string): void {
    this.#parts.failed(why);
    this.#dropWorker();
    this.#isResting = true;
    void pause(this.#parts, NEXT_WORKER_MS).then(() => {
      this.#isResting = false;
    });
    for (const [id, job] of this.#pending) this.#runLocally(id, job);
  }

  /** One job after the other, as in a worker. */
  #runLocally(id: number, job: LaneJob): void {
    const isOver = () => this.#pending.get(id) !== job;
    this.#local = this.#local.then(async () => {
      if (isOver()) return;
      const answer = this.#parts.runLocally(job, isOver);
      await answer.catch(() => {});
      if (isOver()) return;
      this.#pending.delete(id);
      job.resolve(answer);
    });
  }

  #dropWorker(): void {
    for (const stop of this.#cancelTimers.values()) stop();
    this.#cancelTimers.clear();
    this.#worker?.terminate();
    this.#worker = null;
    this.#mirror.clear();
  }
}

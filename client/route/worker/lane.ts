// One worker with its jobs. What it leaves unanswered is done again: by a new worker when it only hung,
// on the page's own thread when it broke.
import { pause } from '../../core/net/until-answered.ts';
import { createRests } from '../../core/yield-tick.ts';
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

interface NamedTile {
  readonly name: string;
  readonly tile: HeightCodes;
  /** What the worker has when it has this very tile. */
  readonly mark: HeightCodes | true;
}

function tilesOf({ job, src }: LaneJob): NamedTile[] {
  const quarters = job.qkeys.flatMap((key) => {
    const tile = src.q.get(key);
    return tile ? [{ name: quarterName(key), tile, mark: true as const }] : [];
  });
  const cells = job.cells.flatMap((cell) => {
    const tile = src.c.get(cell);
    return tile ? [{ name: cellName(cell), tile, mark: tile }] : [];
  });
  return [...quarters, ...cells];
}

export class Lane {
  readonly #parts: LaneParts;
  readonly #pending = new Map<number, LaneJob>();
  readonly #cancelTimers = new Map<number, () => void>();
  /** Jobs whose tiles are being copied: the worker has not heard of them. */
  readonly #copying = new Set<number>();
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
    this.#send(id, job);
  }

  /** False when the job is no longer to be cancelled. */
  cancel(id: number, reason: unknown): boolean {
    const job = this.#pending.get(id);
    if (!job) return false;
    this.#pending.delete(id);
    job.reject(reason);
    const worker = this.#worker;
    if (!worker || this.#copying.delete(id)) return true;
    worker.postMessage({ op: 'cancel', id }, []);
    const stop = this.#parts.after(this.#parts.unresponsiveMs, () => {
      if (this.#worker !== worker) return;
      this.#dropWorker();
      this.#parts.killed();
      for (const [each, lost] of this.#pending) this.#send(each, lost);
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

  #send(id: number, job: LaneJob): void {
    // A device may have no memory left for the copies.
    this.#dispatch(id, job).catch((error) => {
      this.#copying.delete(id);
      if (this.#pending.get(id) !== job) return;
      this.#pending.delete(id);
      job.reject(error);
    });
  }

  async #dispatch(id: number, job: LaneJob): Promise<void> {
    const worker = this.warm();
    if (!worker) {
      this.#runLocally(id, job);
      return;
    }
    const tiles = tilesOf(job);
    const copies = new Map<HeightCodes, HeightCodes>();
    const rests = createRests({ ticksMs: () => performance.now() });
    this.#copying.add(id);
    for (const { name, tile, mark } of tiles) {
      if (this.#mirror.get(name) === mark) continue;
      copies.set(tile, tile.slice());
      if (!rests.isDue()) continue;
      await rests.pause();
      // Cancelled, or done again elsewhere since the worker is gone.
      if (this.#worker !== worker || !this.#copying.has(id)) return;
    }
    this.#copying.delete(id);
    const need = tiles.map(({ name }) => name);
    const fresh: [string, HeightCodes][] = [];
    const mirrored = new Map<string, CacheEntry<HeightCodes | true>>();
    for (const { name, tile, mark } of tiles) {
      if (this.#mirror.get(name) === mark) continue;
      fresh.push([name, copies.get(tile) ?? tile.slice()]);
      mirrored.set(name, { v: mark, bytes: tile.byteLength });
    }
    this.#mirror.apply(need, mirrored);
    const buffers = fresh.map(([, { buffer }]) => buffer as ArrayBuffer);
    const work = { op: job.op, job: job.job } as Work;
    try {
      worker.postMessage({ id, ...work, need, fresh } as RouteWorkerJob, buffers);
    } catch (error) {
      this.#fail(`post failed: ${(error as Error).message}`);
    }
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
    this.#copying.clear();
    this.#worker?.terminate();
    this.#worker = null;
    this.#mirror.clear();
  }
}

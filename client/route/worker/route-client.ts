// The page's side of the route search. Searches and avalanche checks have a worker each, so that
// neither waits for the other.
import { yieldTick } from '../../core/yield-tick.ts';
import { type RouteSearchAnswer, type RouteSearchJob, routeJob } from '../job/route-job.ts';
import type { RouteFinder } from '../search/finder.ts';
import type { TerrainTileSources } from '../terrain/tile-sources.ts';
import { Lane, type LaneJob, type RouteWorkerPort } from './lane.ts';
import type { HazardAnswer, HazardScanJob } from './protocol.ts';

export interface RouteRequest<Answer> {
  readonly promise: Promise<Answer>;
  /** Rejects the promise at once, with this very reason. */
  cancel(reason: unknown): void;
}

export interface RouteClientStats {
  readonly jobs: number;
  /**
   * Counts replies to jobs that were still wanted, error replies included. The lane drops the
   * reply to a cancelled job before counting it, so this and `local` need not add up to `jobs`.
   */
  readonly viaWorker: number;
  readonly local: number;
  readonly workerMs: number;
  readonly killed: number;
  readonly cancelled: number;
  readonly spawns: number;
  /** Why a worker was first done without. */
  readonly why: string;
  readonly engine: string;
  readonly inFlight: number;
  readonly mirrorMB: number;
}

export interface RouteClient {
  route(job: RouteSearchJob, src: TerrainTileSources): RouteRequest<RouteSearchAnswer>;
  hazard(job: HazardScanJob, src: TerrainTileSources): RouteRequest<HazardAnswer>;
  /** Starts the route worker before there is anything to search. */
  warm(): void;
  /** The terrain's tiles are others now. */
  forget(): void;
  dispose(): void;
  stats(): RouteClientStats;
}

export interface RouteClientOptions {
  /** Null where there are no workers. */
  readonly spawn?: (() => RouteWorkerPort) | null;
  /** A worker that leaves a cancel unanswered for so long is replaced. */
  readonly unresponsiveMs?: number;
  after?(ms: number, callback: () => void): () => void;
}

const UNRESPONSIVE_MS = 2000;

function spawnWorker(): RouteWorkerPort {
  return new Worker(new URL('./route-worker.ts', import.meta.url), { type: 'module' });
}

/**
 * The returned function stops the timer. The lane calls it when the worker answers a cancel in
 * time, or when that worker is dropped.
 */
function afterTimeout(ms: number, callback: () => void): () => void {
  const timer = setTimeout(callback, ms);
  return () => clearTimeout(timer);
}

export function createRouteClient(
  finder: RouteFinder,
  {
    spawn = typeof Worker === 'undefined' ? null : spawnWorker,
    unresponsiveMs = UNRESPONSIVE_MS,
    after = afterTimeout,
  }: RouteClientOptions = {},
): RouteClient {
  const counts = {
    jobs: 0,
    viaWorker: 0,
    local: 0,
    workerMs: 0,
    killed: 0,
    cancelled: 0,
    spawns: 0,
    why: spawn ? '' : 'no Worker in this browser',
    engine: '',
  };

  async function runLocally(
    { op, job, src: { q, c } }: LaneJob,
    shouldCancel: () => boolean,
  ): Promise<RouteSearchAnswer> {
    // Thrown before the count, so a check never shows up in `local`. As the function is async, the
    // throw becomes a rejected promise that the lane hands to the caller; thrown directly, it
    // would break the lane's chain of local jobs.
    if (op === 'hazard') throw new Error('no worker for the avalanche checks');
    counts.local++;
    const qget = (key: string) => q.get(key);
    const cget = (id: string) => c.get(id);
    return routeJob(finder, job, qget, cget, { shouldCancel, yieldTick });
  }

  const makeLane = () =>
    new Lane({
      spawn,
      unresponsiveMs,
      after,
      runLocally,
      failed: (why) => {
        // The first reason stays. Where there is no `spawn`, the text set at the start is already
        // it.
        counts.why ||= why;
      },
      answered: (reply) => {
        counts.viaWorker++;
        counts.workerMs += reply.ms ?? 0;
        // Error replies have no `res`, and an answer without `engine` leaves the last known one
        // standing.
        if ('res' in reply && 'engine' in reply.res) counts.engine = reply.res.engine ?? '';
      },
      spawned: () => counts.spawns++,
      killed: () => counts.killed++,
    });
  // Each lane has its own worker, mirror and rest after a failure, but both add to the same
  // `counts`.
  const routes = makeLane();
  const hazards = makeLane();

  function submit<Answer>(
    lane: Lane,
    work: Pick<LaneJob, 'op' | 'job' | 'src'>,
  ): RouteRequest<Answer> {
    // Both lanes draw from one count, so ids start at 1 and `jobs` is also the last id given.
    const id = ++counts.jobs;
    const promise = new Promise<Answer>((resolve, reject) => {
      // A promise runs this function at once, so the job is already pending in its lane when the
      // caller gets `cancel`.
      lane.submit(id, { ...work, resolve, reject } as LaneJob);
    });
    // The caller may have lost interest.
    promise.catch(() => {});
    return {
      promise,
      cancel: (reason) => {
        // The lane says false for a job that is settled or was cancelled before, so a second
        // cancel counts nothing.
        if (lane.cancel(id, reason)) counts.cancelled++;
      },
    };
  }

  return {
    route: (job, src) => submit(routes, { op: 'route', job, src }),
    hazard: (job, src) => submit(hazards, { op: 'hazard', job, src }),
    // The worker for avalanche checks is made only with the first check.
    warm: () => void routes.warm(),
    forget: () => {
      routes.forget();
      hazards.forget();
    },
    dispose: () => {
      routes.dispose();
      hazards.dispose();
    },
    // Rounds to a tenth of a megabyte: 12,345,678 bytes give 123 after the first division, then
    // 12.3.
    stats: () => ({
      ...counts,
      inFlight: routes.inFlight + hazards.inFlight,
      mirrorMB: Math.round((routes.mirrorBytes + hazards.mirrorBytes) / 1e5) / 10,
    }),
  };
}

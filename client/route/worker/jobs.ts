// The route worker's side: one job after the other, in the order that they came. A cancel is heard
// between the slices of a search, and at once while its job still waits.
import type { gridFeatures } from '../../avalanche/route/features.ts';
import type { routeHazardsAsync } from '../../avalanche/route/hazards.ts';
import { loadOnce } from '../../core/load-once.ts';
import { buildGrid, type RouteSearchAnswer, routeJob } from '../job/route-job.ts';
import { SourceCache } from '../job/source-cache.ts';
import type { RouteFinder } from '../search/finder.ts';
import type { GetTile, HeightCodes } from '../terrain/sample-grid.ts';
import {
  CAP_BYTES,
  cellName,
  type HazardAnswer,
  quarterName,
  type RouteWorkerJob,
  type RouteWorkerReply,
  type RouteWorkerRequest,
} from './protocol.ts';

export interface RouteJobsParts {
  post(reply: RouteWorkerReply, transfer?: Transferable[]): void;
  readonly finder: RouteFinder;
  /** The compiled search: the same answers sooner. */
  loadFast(): Promise<RouteFinder & { recycle(): void }>;
  loadHazards(): Promise<{
    gridFeatures: typeof gridFeatures;
    routeHazardsAsync: typeof routeHazardsAsync;
  }>;
  /** Lets waiting messages be heard. */
  yieldTick(): Promise<unknown>;
  wait(ms: number): Promise<unknown>;
  nowMs(): number;
}

/** So long the first route waits for the compiled search, which a weak signal may hold up. */
const PATIENCE_MS = 1000;

/**
 * A job starts as waiting and turns computing once its search may begin. A cancel makes a
 * computing job cancelled, which still owes its reply, and a waiting one told, whose reply has
 * gone out already. The entry is deleted when the job's turn ends.
 */
type JobState = 'waiting' | 'computing' | 'cancelled' | 'told';

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/**
 * Requests run through one promise chain, while cancels skip it and act on the shared `states` map
 * at once. That map is how a running job learns that it is no longer wanted.
 */
export function createRouteJobs(parts: RouteJobsParts): (request: RouteWorkerRequest) => void {
  const { post, finder, yieldTick, nowMs } = parts;
  const cache = new SourceCache<HeightCodes>(CAP_BYTES);
  const loadHazards = loadOnce(parts.loadHazards);
  const states = new Map<number, JobState>();
  let fast: (RouteFinder & { recycle(): void }) | null = null;
  let patience: Promise<unknown> | undefined;
  let queue = Promise.resolve();

  const qget: GetTile = (key) => cache.get(quarterName(key));
  const cget: GetTile = (id) => cache.get(cellName(id));

  // The race is run once and its promise kept, so only jobs that come before it settles wait. An
  // engine that arrives after, say, 1500 ms misses the first route but serves later ones, because
  // `fast` is read anew on each call. A failed load is only logged, and `finder` does the work.
  async function bestFinder(): Promise<RouteFinder> {
    patience ??= Promise.race([
      parts.loadFast().then(
        (loaded) => {
          fast = loaded;
        },
        (error: unknown) => console.warn('routes are searched without the compiled engine', error),
      ),
      parts.wait(PATIENCE_MS),
    ]);
    await patience;
    return fast ?? finder;
  }

  type Route = Extract<RouteWorkerJob, { op: 'route' }>;
  async function route(
    { id, job }: Route,
    begin: () => boolean,
  ): Promise<RouteSearchAnswer | null> {
    const chosen = await bestFinder();
    // Loading the engine gave a cancel time to arrive. Such a job has had its reply, so null ends
    // it without a second one.
    if (!begin()) return null;
    const shouldCancel = () => states.get(id) === 'cancelled';
    const run = (by: RouteFinder) => routeJob(by, job, qget, cget, { shouldCancel, yieldTick });
    try {
      return { ...(await run(chosen)), engine: chosen.kind };
    } catch (error) {
      // A failure of the plain finder is final. Any other engine's failure repeats the whole
      // search with the plain one, and the answer's `engine` text keeps the reason.
      if (chosen === finder) throw error;
      const engine = `${finder.kind} (${chosen.kind} failed: ${messageOf(error)})`;
      return { ...(await run(finder)), engine };
    }
  }

  type Hazard = Extract<RouteWorkerJob, { op: 'hazard' }>;
  async function hazard(
    { id, job }: Hazard,
    begin: () => boolean,
  ): Promise<HazardAnswer | { cancelled: true } | null> {
    const { gridFeatures, routeHazardsAsync } = await loadHazards();
    if (!begin()) return null;
    const built = buildGrid(job, qget, cget);
    if (!('g' in built)) {
      return { nofine: 'nofine' in built, error: 'error' in built ? built.error : null };
    }
    const { g } = built;
    const found = await routeHazardsAsync(g, gridFeatures(g), job, {
      shouldCancel: () => states.get(id) === 'cancelled',
      yieldTick,
    });
    return 'cancelled' in found ? found : { ...found, res: g.res, cells: g.w * g.h };
  }

  async function handle(request: RouteWorkerJob): Promise<void> {
    const { id, need, fresh } = request;
    const startMs = nowMs();
    // Also for a cancelled job: the page counts on these tiles being here.
    const entries = fresh.map(([name, v]) => [name, { v, bytes: v.byteLength }] as const);
    cache.apply(need, new Map(entries));
    // Claims the job just before the heavy work. From here on a cancel no longer replies itself
    // but leaves that to this function.
    const begin = () => {
      if (states.get(id) !== 'waiting') return false;
      states.set(id, 'computing');
      return true;
    };
    try {
      if (states.get(id) !== 'waiting') return;
      const res = await (request.op === 'route' ? route(request, begin) : hazard(request, begin));
      if (!res) return;
      const ms = nowMs() - startMs;
      // The state is checked as well as the result, since a cancel can come too late for the
      // search to notice. The finished answer is then dropped.
      if ('cancelled' in res || states.get(id) === 'cancelled') post({ id, cancelled: true, ms });
      else post({ id, res, ms }, buffersOf(res));
    } catch (error) {
      if (states.get(id) !== 'told') post({ id, error: messageOf(error), ms: nowMs() - startMs });
    } finally {
      states.delete(id);
    }
  }

  return (request) => {
    if (request.op === 'cancel') {
      const { id } = request;
      // Only marks the job: the search sees it at its next check, and `handle` posts the reply.
      if (states.get(id) === 'computing') states.set(id, 'cancelled');
      else if (states.get(id) !== 'cancelled') {
        if (states.has(id)) states.set(id, 'told');
        post({ id, cancelled: true });
      }
      return;
    }
    // Set before queueing, so that a cancel finds the job while others are still ahead of it.
    if (request.op !== 'forget') states.set(request.id, 'waiting');
    queue = queue.then(() => {
      if (request.op !== 'forget') return handle(request);
      // Clearing waits its turn in the queue, so jobs sent earlier still find their tiles.
      cache.clear();
      fast?.recycle();
      return undefined;
    });
  };
}

/** The arrays of an answer move to the page instead of being copied. */
function buffersOf(answer: RouteSearchAnswer | HazardAnswer): Transferable[] {
  // Looks only at the answer's own top-level values. Each view needs a buffer to itself, as a
  // transfer list must not name one twice.
  const arrays = Object.values(answer).filter((value) => ArrayBuffer.isView(value));
  return arrays.map(({ buffer }) => buffer as ArrayBuffer);
}

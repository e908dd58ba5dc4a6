/*
 * Runs the real client, lanes and worker jobs together on one thread, with ports that clone and
 * transfer messages as a browser would. `makeWorkers` builds these ports and records requests,
 * replies and ports, and each test overrides just the parts it wants to fail, hang or wait. The
 * tests follow tiles across the border, then cancelling, then the ways back from a hung, broken or
 * absent worker. What they check is mostly the client's `stats()` and how the promises settle.
 */
import { expect, test, vi } from 'vitest';
import { gridFeatures } from '../../avalanche/route/features.ts';
import { routeHazardsAsync } from '../../avalanche/route/hazards.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { RouteSearchJob } from '../job/route-job.ts';
import { ROUTE_FINDER } from '../search/finder.ts';
import { keysUnder, planBox } from '../terrain/lattice.ts';
import { cellTile } from '../terrain/made-up-tiles.ts';
import { createRouteJobs, type RouteJobsParts } from './jobs.ts';
import type { RouteWorkerPort } from './lane.ts';
import type { HazardScanJob, RouteWorkerReply, RouteWorkerRequest } from './protocol.ts';
import { createRouteClient } from './route-client.ts';

const box = planBox(30, [[11.05, 46.95]], 700, 111_320, 111_320)!;
const { cs } = keysUnder(box);
/**
 * No quarter tiles at all, so the number of tiles sent depends on the cells alone.
 */
const src = { q: new Map(), c: new Map(cs.map((id) => [id, cellTile(id, () => 2000)])) };
/**
 * Turns column and row into metres at the grid's step of 30: `at(40, 40)` is [1200, 1200].
 */
const at = (c: number, r: number) => [30 * c, 30 * r] as const;
const grid = { box, x0: 0, z0: 0, dx: 30, dz: 30, qkeys: [], cells: cs };
const job: RouteSearchJob = {
  ...grid,
  a: at(2, 2),
  b: at(40, 40),
  line: null,
  radii: null,
  prof: 'skin',
  risk: 1,
  maxExpand: 900_000,
};
const scan: HazardScanJob = {
  ...grid,
  xs: Float64Array.of(600),
  zs: Float64Array.of(600),
  regions: {
    idx: Uint16Array.of(1),
    w: 1,
    h: 1,
    rect: [0, 0, 1, 1],
    count: 1,
    rows: Float32Array.of(3, 0, 0, 0),
  },
};

interface World extends Partial<RouteJobsParts> {
  /** A worker that hears nothing. */
  isHung?: () => boolean;
}

/** Workers on this thread, with the real jobs; all that was asked is kept. */
function makeWorkers(parts: World = {}) {
  // Holds the messages as the page posted them, cancels and forgets too, even those that a hung
  // worker never hears.
  const asked: RouteWorkerRequest[] = [];
  const replies: RouteWorkerReply[] = [];
  const ports: RouteWorkerPort[] = [];
  const spawn = () => {
    const port: RouteWorkerPort = {
      onmessage: null,
      onerror: null,
      terminate: vi.fn(),
      postMessage: (message, transfer) => {
        asked.push(message);
        // Transferring detaches the buffers of the message kept in `asked`. Its lists keep their
        // length, so tiles can still be counted there, but their heights can no longer be read.
        const received = structuredClone(message, { transfer });
        // Asked at the time of posting: a message sent while the worker hangs is lost, not late.
        // The microtask lets `postMessage` return before the worker acts, as with a real one.
        if (!parts.isHung?.()) queueMicrotask(() => receive(received));
      },
    };
    const receive = createRouteJobs({
      post: (reply, transfer) => {
        replies.push(reply);
        port.onmessage?.({ data: structuredClone(reply, { transfer }) } as MessageEvent);
      },
      finder: ROUTE_FINDER,
      // Without the compiled search the answers come from the script engine, unless a test passes
      // its own `loadFast`.
      loadFast: async () => Promise.reject(new Error('no such file')),
      loadHazards: async () => ({ gridFeatures, routeHazardsAsync }),
      yieldTick: () => new Promise((done) => setTimeout(done)),
      // Never settles, so no waiting time runs out unless a test wants it to.
      wait: () => new Promise(() => {}),
      // A clock that stands still makes each measured `ms` 0, which can be compared exactly.
      nowMs: () => 0,
      ...parts,
    });
    ports.push(port);
    return port;
  };
  return { asked, replies, ports, spawn };
}

/**
 * Gives -1 for a request that carries no tiles, such as a cancel, to tell it from a job with
 * nothing new to send, which gives 0.
 */
const fresh = (request: RouteWorkerRequest | undefined) =>
  request && 'fresh' in request ? request.fresh.length : -1;

test('a tile crosses once, and again when it was forgotten or read better', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { asked, spawn } = makeWorkers();
  const client = createRouteClient(ROUTE_FINDER, { spawn });
  const answer = await client.route(job, src).promise;
  expect(answer).toMatchObject({ pts: expect.any(Float64Array), engine: 'script', res: '30 m' });
  await client.route(job, src).promise;
  const [id = ''] = cs;
  // Only one cell gets a new array. The others stay the very same objects, and the lane compares
  // by identity, so they count as known.
  const better = {
    ...src,
    c: new Map(src.c).set(
      id,
      cellTile(id, () => 2100),
    ),
  };
  await client.route(job, better).promise;
  client.forget();
  await client.route(job, better).promise;
  const sent = asked.filter(({ op }) => op === 'route').map(fresh);
  // All tiles at first, none for the same sources, one for the replaced cell, and all again once
  // both sides have forgotten.
  expect(sent).toEqual([cs.length, 0, 1, cs.length]);
  expect(client.stats()).toMatchObject({ jobs: 4, viaWorker: 4, local: 0, spawns: 1, why: '' });
});

test('where there is no memory to copy heights, the page searches itself, and its worker gives up its own', async () => {
  const { ports, spawn } = makeWorkers();
  const client = createRouteClient(ROUTE_FINDER, { spawn });
  const [id = ''] = cs;
  const tile = Object.assign(
    cellTile(id, () => 2000),
    {
      // Hides the array's own `slice`, so only the copy for the worker fails. The heights can
      // still be read, which is all the search on the page needs.
      slice: () => {
        throw new RangeError('Array buffer allocation failed');
      },
    },
  );
  const lacking = { ...src, c: new Map(src.c).set(id, tile) };
  expect(await client.route(job, lacking).promise).toHaveProperty('pts');
  expect(client.stats()).toMatchObject({ inFlight: 0, local: 1 });
  expect(ports[0]!.terminate).toHaveBeenCalled();
});

test('avalanche checks have a worker of their own', async () => {
  const { ports, spawn } = makeWorkers();
  const client = createRouteClient(ROUTE_FINDER, { spawn });
  const [hazards] = await Promise.all([
    client.hazard(scan, src).promise,
    client.route(job, src).promise,
  ]);
  expect(hazards).toMatchObject({ res: '30 m', cells: box.w * box.h, on: Float32Array.of(0) });
  expect(ports).toHaveLength(2);
  // Empties the worker's cache too, so the next check can't fall back on tiles from the first.
  client.forget();
  const nothing = await client.hazard(scan, { q: new Map(), c: new Map() }).promise;
  // Missing terrain is an answer with an `error` inside: the promise resolves and the lane doesn't
  // count it as a failure.
  expect(nothing).toEqual({ nofine: false, error: 'there is no terrain model here' });
});

test('a cancel ends the job at once, and its worker goes on', async () => {
  const { ports, replies, spawn } = makeWorkers();
  const client = createRouteClient(ROUTE_FINDER, { spawn });
  const reason = { newer: true };
  const running = client.route(job, src);
  const waiting = client.route(job, src);
  await vi.waitFor(() => expect(client.stats().spawns).toBe(1));
  waiting.cancel(reason);
  // The job is no longer pending by now, so this neither changes the reason nor raises the count.
  waiting.cancel('again');
  await expect(waiting.promise).rejects.toBe(reason);
  await running.promise;
  const next = await client.route(job, src).promise;
  expect(next).toHaveProperty('pts');
  // Ids begin at 1, so 2 is the waiting job. Its reply stops the timer that would have replaced
  // the worker.
  expect(replies.filter((reply) => 'cancelled' in reply)).toEqual([{ id: 2, cancelled: true }]);
  expect(client.stats()).toMatchObject({ cancelled: 1, killed: 0 });
  expect(ports[0]!.terminate).not.toHaveBeenCalled();
});

/** Still searched for when it is cancelled. */
const longJob = (): RouteSearchJob => ({
  ...job,
  prof: 'ski',
  box: planBox(30, [[11.05, 46.95]], 3000, 111_320, 111_320)!,
  b: [190 * 30, 190 * 30],
});

test('a search is cancelled between its slices', async () => {
  let ticks = 0;
  const asked = makeWorkers({
    yieldTick: async () => {
      // `running` is set by then, since the worker gets its job only in a later microtask. The
      // timeout below gives the cancel time to arrive before the search goes on.
      if (++ticks === 1) running.cancel('newer');
      await new Promise((done) => setTimeout(done));
    },
  });
  const client = createRouteClient(ROUTE_FINDER, { spawn: asked.spawn });
  const running = client.route(longJob(), src);
  await expect(running.promise).rejects.toBe('newer');
  await vi.waitFor(() => expect(asked.replies).toEqual([{ id: 1, ms: 0, cancelled: true }]));
  // A second tick would mean that the search went on after the cancel.
  expect(ticks).toBe(1);
});

test('a worker that hangs is replaced, and its other jobs are done again', async () => {
  vi.useFakeTimers();
  let isHung = true;
  const { ports, spawn } = makeWorkers({
    isHung: () => isHung,
    // The usual tick waits for a timer, and under fake timers the repeated search would stand
    // still.
    yieldTick: () => Promise.resolve(),
  });
  const client = createRouteClient(ROUTE_FINDER, { spawn });
  const kept = client.route(job, src);
  // Starts the countdown for the hung worker. The first job was lost as well, but without a cancel
  // nothing would notice.
  client.route(job, src).cancel('newer');
  isHung = false;
  // The default patience of the client. When it runs out, the lane ends the first worker and posts
  // the kept job to a second, which does hear it.
  await vi.advanceTimersByTimeAsync(2000);
  expect(await kept.promise).toHaveProperty('pts');
  expect(ports[0]!.terminate).toHaveBeenCalled();
  expect(client.stats()).toMatchObject({ killed: 1, spawns: 2, inFlight: 0 });
  vi.useRealTimers();
});

test('the compiled search is not waited for long, and may fail', async () => {
  let arrive = (_: unknown) => {};
  const failing = {
    ...ROUTE_FINDER,
    kind: 'wasm',
    recycle: () => {},
    findPathAsync: () => Promise.reject(new Error('no memory')),
  };
  const { spawn } = makeWorkers({
    loadFast: () => new Promise((done) => (arrive = done as typeof arrive)),
    // The wait for the compiled search is over at once, so the first job goes to the script while
    // `loadFast` is still open.
    wait: async () => {},
  });
  const client = createRouteClient(ROUTE_FINDER, { spawn });
  expect(await client.route(job, src).promise).toMatchObject({ engine: 'script' });
  arrive(failing);
  const answer = await client.route(job, src).promise;
  // The finder that came late is tried, fails, and the script finds the route after all; the
  // engine text keeps the reason.
  expect(answer).toMatchObject({ engine: 'script (wasm failed: no memory)' });
  expect(answer).toHaveProperty('pts');
});

test('checks whose code did not come are made once it comes, and a broken worker gives way to a new one', async () => {
  const page = new EventTarget();
  // The page's global listeners go to `page`, so that the test can send the `online` event itself.
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
  const loadHazards = vi.fn(async () => ({ gridFeatures, routeHazardsAsync }));
  loadHazards.mockRejectedValueOnce(new Error('offline'));
  const { ports, spawn } = makeWorkers({ loadHazards });
  const runtime = fakeRuntime();
  const client = createRouteClient(ROUTE_FINDER, { spawn, after: runtime.after });
  const check = () => client.hazard(scan, src).promise;
  // The worker reports this as an error reply and lives on, so the next check loads the code again
  // in the same worker.
  await expect(check()).rejects.toThrow('offline');
  expect(await check()).toHaveProperty('on');

  const breakLast = () => ports.at(-1)!.onerror?.({ message: 'no script' } as ErrorEvent);
  breakLast();
  // One second short of the lane's rest of 60 seconds: no new worker yet, and a check can't be
  // done on the page.
  await runtime.advance(59_000);
  await expect(check()).rejects.toThrow('no worker for the avalanche checks');
  await runtime.advance(1000);
  expect(await check()).toHaveProperty('on');
  breakLast();
  // Coming online ends the rest early, so no time has to pass before the third worker.
  page.dispatchEvent(new Event('online'));
  await runtime.advance(0);
  expect(await check()).toHaveProperty('on');
  expect(ports).toHaveLength(3);
  vi.unstubAllGlobals();
});

test('without workers a route is found on the page itself', async () => {
  const client = createRouteClient(ROUTE_FINDER, { spawn: null });
  const cancelled = client.route(job, src);
  // Cancelled before the lane's queue gets to it, so the search never begins and `local` stays 0.
  cancelled.cancel('newer');
  await expect(cancelled.promise).rejects.toBe('newer');
  expect(await client.route(job, src).promise).toHaveProperty('pts');
  const begun = client.route(longJob(), src);
  // Waits until the long search has really begun, as the second local one, so that the cancel
  // meets it running.
  await vi.waitFor(() => expect(client.stats().local).toBe(2), { interval: 0 });
  begun.cancel('newer');
  await expect(begun.promise).rejects.toBe('newer');
  await expect(client.hazard(scan, src).promise).rejects.toThrow('no worker for the avalanche');
  expect(client.stats()).toMatchObject({ local: 2, why: 'no Worker in this browser' });

  const { ports, spawn } = makeWorkers({ isHung: () => true });
  const broken = createRouteClient(ROUTE_FINDER, { spawn });
  const answer = broken.route(job, src).promise;
  // The port exists already, since `route` makes the worker before it returns. As it hears
  // nothing, only this error can bring the job to the page.
  ports[0]!.onerror?.({ message: 'no module' } as ErrorEvent);
  expect(await answer).toHaveProperty('pts');
  expect(broken.stats().why).toBe('worker error: no module');
  const left = client.route(job, src).promise;
  client.dispose();
  await expect(left).rejects.toThrow('route client disposed');
});

import { type Frustum, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import type { ProductIndex } from '../../forecast/records.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import { CellStore } from '../../ground/cells/cell-store.ts';
import type { WantedPose } from '../../map/camera/pose.ts';
import type { CapturedView } from '../../map/map-handle.ts';
import { dayIndex, fakePlanMap } from '../../map/plan/fake-plan-map.ts';
import { createFieldPlan } from '../../map/plan/field-plan.ts';
import type { Globe, Overview } from '../../map/ports/overview.ts';
import { dayRow } from '../days/fake-forecast.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import { isPictured } from '../layers/forecast-gap.ts';
import { createCoverage } from '../position/coverage.ts';
import type { ShellContext } from '../shell-context.ts';
import { createLanding } from './landing.ts';
import { createOverviewLoad } from './overview-load.ts';
import { createRangeSwitch, switchAtRest } from './range-switch.ts';

vi.stubGlobal('innerHeight', 900);
vi.stubGlobal('innerWidth', 1600);

const ALPS = 'E0111_N0469';
const PYRENEES = 'E0006_N0426';
const DAY = dayIndex('dezorozer_30m', [ALPS, PYRENEES], 1);

/** The shell over a real field plan of two cells, one in each range. */
function setUp() {
  const runtime = fakeRuntime();
  const { ctx: plan, env, S, ts, look } = fakePlanMap(runtime, [ALPS, PYRENEES]);
  S.rows = [3, 2, 1, 0].map((rel) => dayRow(`2027-01-${20 - rel}`, { overview: `day${-rel}` }));
  env.row = () => S.rows[S.dateIdx] ?? null;
  const reads: ((index: ProductIndex) => void)[] = [];
  env.loadIndex = (entry, options) =>
    entry && !options?.silent
      ? new Promise((resolve) => reads.push(resolve))
      : Promise.resolve(null);
  const bound: string[] = [];
  env.applyField = async ({ cell }) => void bound.push(`${S.region?.id} ${cell}`);
  const { updateLOD, cellsOf } = createFieldPlan(plan);

  let moved = () => {};
  let isPanning = false;
  const { camera } = plan;
  const { target } = plan.controls;
  const map = {
    camera,
    controls: plan.controls,
    updateLOD,
    captureView: (keepPlace: boolean) => ({
      at: keepPlace && S.frame ? S.frame.toGeo(target.x, target.z) : null,
    }),
    restoreView({ at }: CapturedView) {
      if (at && S.frame) place(...at);
    },
    buildRegion(id: RegionId) {
      S.ts?.dispose();
      S.region = REGIONS[id];
      S.frame = new Frame(REGIONS[id].frame);
      S.ts = new CellStore(
        S.frame,
        { root: 't', index: S.terrainIndex },
        {
          reads: {
            raster: () => new Promise(() => {}),
            text: async () => '',
            json: async () => null,
            greyPicture: () => new Promise<never>(() => {}),
          },
          clock: runtime,
        },
      );
      S.cells = cellsOf(REGIONS[id]);
    },
    homeCamera: ({ home }: (typeof REGIONS)[RegionId]) => place(home.lon, home.lat),
    target: () => target,
    viewDistance: plan.viewDistance,
    view: { setCamera: ({ lon, lat, dist }: WantedPose) => place(lon, lat, dist) },
    camMoving: () => false,
    isPanning: () => isPanning,
    onCameraChange: (heard: () => void) => void (moved = heard),
    ovShowing: () => true,
    poke: () => {},
    placeOverviewCamera: vi.fn(),
    landingPose: () => ({ p1: camera.position, t1: target }),
    flyTo: vi.fn(),
  };
  /** At once, from so many metres above. */
  function place(lon: number, lat: number, dist = 10_000): void {
    const [x, z] = S.frame?.toWorld(lon, lat) ?? [0, 0];
    target.set(x, 0, z);
    camera.position.copy(target).add(new Vector3(0, dist, 10));
    camera.lookAt(target);
  }

  const made = {
    S,
    env,
    runtime,
    map,
    neighbours: fakeNeighbours(),
    q: new URLSearchParams(),
    mqPhone: { matches: false },
    closeSheet: () => {},
    reloadStations: vi.fn(),
    schedulePrefetch: vi.fn(),
    syncOverviewTerrain: () => {},
  };
  const ctx = made as unknown as ShellContext;
  Object.assign(ctx, createRangeSwitch(ctx), createOverviewLoad(ctx));
  return {
    ...made,
    ctx,
    ts,
    look,
    reads,
    bound,
    place,
    where: () => S.frame?.toGeo(target.x, target.z).map((deg) => Math.round(deg * 1000) / 1000),
    move(lon: number, lat: number, panning = false) {
      place(lon, lat);
      isPanning = panning;
      moved();
    },
  };
}

test('what was being read for the old range never reaches the new one', async () => {
  const { ctx, S, ts, map, runtime, reads, bound, reloadStations, schedulePrefetch } = setUp();
  void map.updateLOD();
  const old = reads.splice(0);
  const switched = ctx.switchRegion('pyrenees');
  for (const read of old) read(DAY);
  await runtime.advance(0);
  expect(bound).toEqual([]);
  expect([S.region?.id, S.dateIdx, ts.tiles.size]).toEqual(['pyrenees', 3, 0]);
  expect(schedulePrefetch).not.toHaveBeenCalled();

  for (const read of reads) read(DAY);
  await runtime.advance(0);
  expect(bound).toEqual([`pyrenees ${PYRENEES}`]);
  expect(reloadStations.mock.calls).toEqual([[3]]);
  void switched;
});

test('a range that is reached from far out reads its overview, and no cells', async () => {
  const world = setUp();
  const { ctx, env, runtime, reads } = world;
  const { loads } = addOverview(world);
  env.ovLoad = createOverviewLoad(ctx).ovLoad;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  void ctx.switchRegion('pyrenees', { from: { lon: 0.65, lat: 42.65, dist: 500_000 } });
  await runtime.advance(0);
  expect([loads.length, reads.length]).toEqual([1, 0]);
  loads[0].reject(new Error('no connection'));
  await runtime.advance(0);
  expect(reads.length).toBe(1);
});

test('a visit that opens on the whole range reads what lies around it after the first picture', async () => {
  const world = setUp();
  const { ctx, S, env, runtime } = world;
  env.renderAbout = () => {};
  const { shown, loads } = addOverview(world);
  const beside = { setDay: vi.fn(async () => true), setBase: async () => false };
  const globe = { load: vi.fn(async () => true) };
  Object.assign(S.ov ?? {}, { images2: [beside] });
  Object.assign(S, { globe, firstPass: true, isCovered: true, ovLanding: true });
  const { ovLoad } = createOverviewLoad(ctx);
  const opening = ovLoad();
  loads[0].resolve();
  expect([await opening, loads[0].hasView, shown[0]]).toEqual([true, true, 'day0']);
  expect([beside.setDay, globe.load].map((read) => read.mock.calls.length)).toEqual([0, 0]);

  Object.assign(S, { isCovered: false });
  Object.assign(S.ov?.terrain ?? {}, { ready: true });
  const rest = ovLoad();
  expect([globe.load.mock.calls.length, loads[1].hasView]).toEqual([0, true]);
  loads[1].resolve();
  await runtime.advance(0);
  expect([globe.load.mock.calls.length, loads.length]).toEqual([1, 3]);
  loads[2].resolve();
  expect([await rest, loads[2].hasView]).toEqual([true, false]);
  expect([beside.setDay, globe.load].map((read) => read.mock.calls.length)).toEqual([1, 1]);
});

test('a range opens at its home view, or at the place that the camera has drifted to', async () => {
  const { ctx, where, place } = setUp();
  void ctx.switchRegion('pyrenees');
  expect(where()).toEqual([0.6, 42.65]);
  place(11.15, 46.95);
  void ctx.switchRegion('alps', { keepView: true });
  expect(where()).toEqual([11.15, 46.95]);
});

test.each([
  ['over the Pyrenees', [0.65, 42.65], true, 'pyrenees'],
  ['200 km off them', [0.65, 40.8], true, 'pyrenees'],
  ['300 km out at sea', [-3, 42.65], true, 'alps'],
  ['over the Pyrenees without a globe', [0.65, 42.65], false, 'alps'],
])('a camera that rests %s', async (_, [lon, lat], hasGlobe, region) => {
  const { ctx, S, runtime, move } = setUp();
  switchAtRest(ctx, createCoverage(S));
  if (hasGlobe) S.globe = {} as Globe;
  move(lon, lat, true);
  await runtime.advance(2000);
  expect(S.region?.id).toBe('alps');
  move(lon, lat);
  await runtime.advance(390);
  expect(S.region?.id).toBe('alps');
  await runtime.advance(20);
  expect(S.region?.id).toBe(region);
});

/** An overview whose relief comes when the test says so. */
function addOverview({ S }: Pick<ReturnType<typeof setUp>, 'S'>) {
  const shown: unknown[] = [];
  const loads: { resolve(): void; reject(error: Error): void; hasView: boolean }[] = [];
  const image = {
    setDay: async (path?: string) => shown.push(path) > 0,
    setBase: async (path?: string) => shown.push(['base', path]) > 0,
  };
  const terrain = {
    load: (_: unknown, view?: Frustum) =>
      new Promise<void>((resolve, reject) =>
        loads.push({ resolve, reject, hasView: view !== undefined }),
      ),
  };
  S.ov = { terrain, image, images2: [], loadP: null } as unknown as Overview;
  return { shown, loads };
}

test('the overview is read once it is asked for, and anew after a failure', async () => {
  const world = setUp();
  const { ctx, S, env, runtime } = world;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(await env.ovLoad()).toBe(false);
  let online = () => {};
  vi.stubGlobal('addEventListener', (_: string, heard: () => void) => void (online = heard));
  const { ovLoad, ovDay } = createOverviewLoad(ctx);
  expect(await ovLoad()).toBe(false);
  const { shown, loads } = addOverview(world);
  expect([await ovDay(), shown]).toEqual([false, []]);

  const both = [ovLoad(), ovLoad()];
  expect(loads).toHaveLength(1);
  loads[0].reject(new Error('no connection'));
  expect([await Promise.all(both), S.ov?.failed]).toEqual([[false, false], true]);
  online();
  expect(loads).toHaveLength(2);
  loads[1].reject(statusError(404, 'index.json'));
  await runtime.advance(60_000);
  expect(loads).toHaveLength(3);
  const again = ovLoad();
  loads[2].resolve();
  expect([await again, S.ov?.failed]).toEqual([true, false]);
  expect(shown).toContain('day0');

  shown.length = 0;
  S.layer = 'powder';
  env.prevRowOf = () => S.rows[S.dateIdx - S.since] ?? null;
  ctx.ovBase();
  S.layer = 'snow';
  ctx.ovBase();
  expect(shown).toEqual([
    ['base', 'day-3'],
    ['base', null],
  ]);
});

test.each<[string, boolean, () => Promise<boolean>]>([
  ['is drawn', true, async () => true],
  ['has other bounds', false, async () => false],
  ['cannot be read', false, () => Promise.reject(statusError(503, 'index.json'))],
])(
  'from far out, the legend of a change goes by the earlier picture, which %s: %s',
  async (_, isThere, answer) => {
    const world = setUp();
    const { ctx, S, env, runtime } = world;
    addOverview(world);
    const { ov } = S;
    if (!ov) throw new Error('no overview');
    ov.wanted = true;
    const state = { hasBase: false };
    const setBase = async () => {
      state.hasBase = true;
      const drawing = answer();
      state.hasBase = await drawing.catch(() => false);
      return drawing;
    };
    ov.image = Object.assign(state, ov.image, { setBase });
    S.layer = 'powder';
    env.prevRowOf = () => S.rows[0] ?? null;
    const told: boolean[] = [];
    env.updateLegend = () => void told.push(isPictured(ctx));
    env.scheduleDepthScale = env.updateLegend;
    env.updateLegend(); // a new layer is named before its pictures are asked for
    ctx.ovBase();
    expect(told).toEqual([false, true]);
    await runtime.advance(0);
    expect(told.at(-1)).toBe(isThere);
  },
);

test('pictures of the day and of the Earth that failed are read with the next request', async () => {
  const world = setUp();
  const { ctx, S, env } = world;
  const { loads } = addOverview(world);
  env.renderAbout = () => {};
  const load = vi.fn(async () => false);
  S.globe = { load } as unknown as Globe;
  const down = new Error('no connection');
  const image = S.ov!.image;
  const { setDay } = image;
  image.setDay = () => Promise.reject(down);
  const { ovLoad, ovDay } = createOverviewLoad(ctx);
  const opening = ovLoad();
  loads[0].resolve();
  expect([await opening, S.ov?.dayError]).toEqual([true, down]);
  image.setDay = setDay;
  await ovLoad();
  await ovDay();
  expect([load.mock.calls.length, S.ov?.dayError]).toEqual([2, null]);
});

test.each([
  ['flies to its user once the ground there has come', 'alps', 1, false],
  ['goes to the other range for them', 'pyrenees', 2, false],
  ['stays when somebody takes the camera', 'alps', 1, true],
] as const)('a page that opened on the overview %s', async (_, region, plans, isTaken) => {
  const { ctx, S, env, map, runtime } = setUp();
  const { landAt } = createLanding(ctx);
  const passes: (() => void)[] = [];
  Object.assign(map, { updateLOD: () => new Promise<void>((done) => passes.push(done)) });
  env.ovLoad = async () => true;
  const [lon, lat] = region === 'alps' ? [11.15, 46.95] : [0.65, 42.65];
  void landAt(lon, lat, { region, isNewest: () => true, camGen: 0 });
  for (let plan = 0; plan < plans; plan++) {
    await runtime.advance(0);
    expect(map.flyTo).not.toHaveBeenCalled();
    if (isTaken) S.ovLandGen++;
    passes.shift()?.();
  }
  await runtime.advance(0);
  expect(S.region?.id).toBe(region);
  expect(map.placeOverviewCamera.mock.calls.length).toBe(plans - 1);
  expect(map.flyTo.mock.calls.length).toBe(isTaken ? 0 : 1);
});

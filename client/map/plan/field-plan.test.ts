import { Vector3 } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { CELL, dayRow, EAST, entryOf, fakeForecast } from '../../app/days/fake-forecast.ts';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import type { DayRow, FieldEntry, ProductEntry, ProductIndex } from '../../forecast/records.ts';
import { curveParams } from '../../geo/globe-bend.ts';
import { type AvyLayer, NO_AVY_LAYER } from '../../ground/avy-layer.ts';
import type { AvyRegionEntry } from '../../ground/cells/cell-rasters.ts';
import { createFlights } from '../camera/flights.ts';
import { createCameraPasses } from '../loop/camera-passes.ts';
import type { MapContext } from '../map-context.ts';
import type { AvalancheLayer } from '../ports/avalanche.ts';
import type { Overview } from '../ports/overview.ts';
import { COARSE_BYTES, dayIndex, FINE_BYTES, fakePlanMap, squareOfCells } from './fake-plan-map.ts';
import { createFieldPlan } from './field-plan.ts';

vi.stubGlobal('innerHeight', 900);

const CELLS = squareOfCells(25);
const FINE = dayIndex('dezorozer_30m', CELLS, FINE_BYTES);
const COARSE = dayIndex('coarse_120m', CELLS, COARSE_BYTES);
const entry = (path: string): ProductEntry => ({ run: '2027012000', lead_h: 0, path });
const ROW = { date: '2027-01-20', fine: entry('fine'), coarse: entry('coarse') } as DayRow;
const BASE = { date: '2027-01-17', fine: entry('pfine'), coarse: entry('pcoarse') } as DayRow;

let runtime: FakeRuntime;

/** A map with a day on it. `asked` tells heights and fields in the order in which they were asked for. */
function setup(options: Parameters<typeof fakePlanMap>[2] = {}) {
  const asked: string[] = [];
  const raster = vi.fn((url: string) => {
    asked.push(url);
    return new Promise<never>(() => {});
  });
  const map = fakePlanMap(runtime, CELLS, { raster, ...options });
  const { env } = map;
  env.row = () => ROW;
  env.prevRowOf = () => BASE;
  env.loadIndex = vi.fn(async (of) => (of?.path.endsWith('fine') ? FINE : COARSE));
  env.applyField = vi.fn(async (tile, a) => void asked.push(`${a?.product} ${tile.cell}`));
  env.updateDayNotice = vi.fn();
  return { ...map, asked, raster, plan: createFieldPlan(map.ctx) };
}

/** Lets a pass issue its work; what it then waits for may never come. */
const issue = () => runtime.advance(0);

beforeEach(() => {
  runtime = fakeRuntime();
});

test('the first pass asks for the snow in view alone, and no other pass runs beside it', async () => {
  const { plan, S, env, ctx, asked } = setup();
  const expectBytes = vi.fn();
  env.splash.expectBytes = expectBytes;
  ctx.flyViews = vi.fn(() => []);
  Object.assign(S, { firstPass: true, isCovered: true });
  await plan.updateLOD();
  expect(S.lodGen).toBe(0);
  await plan.updateLOD(true);

  const fine = asked.filter((what) => what.startsWith(FINE.product));
  const coarse = asked.filter((what) => what.startsWith(COARSE.product));
  expect(fine.length).toBeGreaterThan(0);
  expect(fine.length).toBeLessThan(6);
  expect(asked).toHaveLength(fine.length + coarse.length);
  // The camera looks north.
  expect(Math.min(...asked.map((what) => Number(what.slice(-4))))).toBe(468);
  expect(expectBytes.mock.calls).toEqual([
    [fine.length * FINE_BYTES + coarse.length * COARSE_BYTES],
  ]);
});

test('cells on the screen go first, near ones with their 30 m snow; the others leave', async () => {
  const { plan, ts, asked, look, ctx } = setup();
  ts.tile('E0200_N0470');
  look(11.15, 46.95, 12_000);
  void plan.updateLOD();
  await issue();
  expect(ts.tiles.has('E0200_N0470')).toBe(false);
  const [grids, fields] = [asked.slice(0, ts.tiles.size), asked.slice(ts.tiles.size)];
  expect(fields).toHaveLength(grids.length);
  // The camera looks north: of two cells as far away, the one ahead comes before the one behind.
  const at = (cell: string) => grids.findIndex((url) => url.includes(cell));
  expect(at('E0111_N0473')).toBeLessThan(at('E0111_N0465'));
  expect(fields).toContain(`${FINE.product} E0111_N0469`);
  expect(fields).toContain(`${COARSE.product} E0111_N0465`);

  // A flight lists its destination too, after what is seen now.
  ctx.flyViews = () => {
    const t = ctx.controls.target.clone().add(new Vector3(60_000, 0, 0));
    return [{ t, cp: t.clone().add(new Vector3(0, 5000, 5000)) }];
  };
  const held = ts.tiles.size;
  void plan.updateLOD();
  await issue();
  expect(ts.tiles.size).toBeGreaterThan(held);
  expect(ts.tiles.size).toBeLessThanOrEqual(held + 80);
});

test('a cell that the view turns away from keeps its 30 m snow while it is near and all there', async () => {
  const { plan, env, S, ts, ctx, look } = setup();
  const held = new Map(CELLS.map((cell) => [cell, {} as FieldEntry]));
  env.fieldCached = (index, cell) => (index === FINE ? held.get(cell) : undefined);
  env.applyField = async (tile, index) => {
    tile.fieldA = index === FINE ? (held.get(tile.cell) ?? null) : ({} as FieldEntry);
  };
  const fineAhead = async () => {
    void plan.updateLOD();
    await issue();
    return ts.tiles.get('E0111_N0471')?.fieldA === held.get('E0111_N0471');
  };
  const turnAround = () => ctx.camera.rotateY(Math.PI);
  look(11.15, 46.95, 12_000, 80);
  turnAround();
  expect(await fineAhead()).toBe(false);
  turnAround();
  expect(await fineAhead()).toBe(true);
  turnAround();
  expect(await fineAhead()).toBe(true);
  const unreadBase = { ...FINE, date: BASE.date };
  env.loadIndex = async (of) =>
    of === BASE.fine ? unreadBase : of?.path.endsWith('fine') ? FINE : COARSE;
  S.layer = 'powder';
  expect(await fineAhead()).toBe(false);
  S.layer = 'snow';
  turnAround();
  expect(await fineAhead()).toBe(true);
  look(11.15, 46.75, 12_000, 80);
  turnAround();
  expect(await fineAhead()).toBe(false);

  look(11.15, 46.95, 75_000, 0.01);
  expect(await fineAhead()).toBe(true);
  look(11.15, 46.35, 75_000, 0.01);
  expect(await fineAhead()).toBe(false);
});

test.each<[string, boolean, number, boolean]>([
  ['a sharp screen', true, 1800, false],
  ['a coarse screen', false, 450, false],
  ['a sharp screen that must save', false, 1800, true],
])('far out, %s wants 30 m snow: %s', async (_, wantsFine, bufferPx, lowPerf) => {
  const { plan, ctx, env, look, asked } = setup();
  ctx.canvas.height = bufferPx;
  env.lowPerf = () => lowPerf;
  look(11.15, 46.95, 80_000, 5);
  void plan.updateLOD();
  await issue();
  expect(asked.some((what) => what.startsWith(FINE.product))).toBe(wantsFine);
});

test.each([
  ['above the flat map', 30_000, 'E0111_N0471', 15, 60],
  ['far out', 75_000, 'E0111_N0473', 90, 190],
])(
  '%s, the snow on the screen and beside it is read alone',
  async (_, distM, beside, least, most) => {
    const { plan, ts, asked, look } = setup();
    look(11.15, 46.95, distM, 0.01);
    void plan.updateLOD();
    await issue();
    expect(ts.tiles.size).toBeGreaterThan(least);
    expect(ts.tiles.size).toBeLessThan(most);
    // No heights, and the 30 m snow of what is seen.
    expect(asked).toHaveLength(ts.tiles.size);
    expect(asked).toContain(`${FINE.product} E0111_N0469`);
    expect(asked).toContain(`${COARSE.product} ${beside}`);
  },
);

test('an overtaken pass applies nothing', async () => {
  const { plan, S, env } = setup();
  const answers: ((index: ProductIndex) => void)[] = [];
  env.loadIndex = vi.fn(() => new Promise<ProductIndex>((done) => answers.push(done)));
  S.layer = 'powder';
  const overtaken = plan.updateLOD();
  S.dateGen++;
  for (const answer of answers) answer(FINE);
  await overtaken;
  expect(S.ix).toBeNull();
  expect(env.applyField).not.toHaveBeenCalled();
  expect(S.lodBusy).toBe(0);
});

/** A moving map that gets to plan one cell in each frame. */
function slowMap() {
  const clock = runtime;
  let workMs = 0;
  runtime = { ...clock, ticksMs: () => clock.ticksMs() + workMs };
  const { plan, ctx, env, ts } = setup();
  const withSnow = new Set<string>();
  env.applyField = async ({ cell }) => {
    withSnow.add(cell);
    workMs++;
  };
  const map = ctx as unknown as MapContext;
  for (const share of [plan, createCameraPasses(map), createFlights(map)]) {
    Object.defineProperties(map, Object.getOwnPropertyDescriptors(share));
  }
  async function frames(count: number, step: () => void): Promise<void> {
    for (let frame = 0; frame < count; frame++) {
      step();
      await clock.advance(20);
      await yieldTick();
    }
  }
  return { map, ts, withSnow, frames };
}

test('a view that keeps moving on a slow device gets all its cells', async () => {
  const { map, ts, withSnow, frames } = slowMap();
  await frames(150, () => map.scheduleCameraLOD());
  expect(ts.tiles.size).toBeGreaterThan(60);
  expect(withSnow.size).toBe(ts.tiles.size);
});

test('halfway, a flight on a slow device has asked for the snow where it ends, though it left amid a plan', async () => {
  const { map, withSnow, frames } = slowMap();
  const { camera, controls } = map;
  map.scheduleCameraLOD();
  await frames(10, () => {});
  const aside = new Vector3(60_000, 0, 0);
  map.lodLast = Number.NEGATIVE_INFINITY;
  map.fly = {
    t0: runtime.ticksMs(),
    dur: 4000,
    hop: 0,
    p0: camera.position.clone(),
    q0: controls.target.clone(),
    p1: camera.position.clone().add(aside),
    t1: controls.target.clone().add(aside),
  };
  await frames(95, () => void map.stepFlight(runtime.ticksMs()));
  expect(withSnow).toContain('E0119_N0469');
});

test('a long planning rests between cells, and ends once it is overtaken', async () => {
  let ticksMs = 0;
  runtime = { ...runtime, ticksMs: () => ticksMs };
  const { plan, S, ts, asked, raster } = setup();
  raster.mockImplementation((url) => {
    asked.push(url);
    ticksMs += 0.5;
    return new Promise<never>(() => {});
  });
  const newDay = () => S.dateGen++;
  const otherRange = () => Object.assign(S, { ts: null });
  for (const [times, overtake] of [newDay, otherRange].entries()) {
    const overtaken = plan.updateLOD();
    await issue();
    overtake();
    await overtaken;
    expect(asked).toHaveLength(2 * (times + 1));
    S.ts = ts;
  }

  void plan.updateLOD();
  await vi.waitFor(() => expect(asked).toHaveLength(2 * ts.tiles.size));
  expect(S.lodSync.max).toBe(1);
  // Still all heights before the first snow.
  expect(asked.findIndex((what) => !what.startsWith('t/coarse/'))).toBe(ts.tiles.size);
});

test('a day with one index is drawn from it, and the other one told as failed', async () => {
  const { plan, S, env, asked } = setup();
  const missing = new Error('HTTP 404');
  env.loadIndex = async (of) => {
    if (of === ROW.fine) throw missing;
    return of === ROW.coarse ? COARSE : FINE;
  };
  env.pickField = (fine, coarse) => fine ?? coarse;
  void plan.updateLOD();
  await issue();
  expect(S.ix).toEqual({ fine: null, coarse: COARSE, pfine: null, pcoarse: null });
  expect(env.updateDayNotice).toHaveBeenCalledWith(ROW, true, [missing]);
  expect(asked.at(-1)).toContain(COARSE.product);
});

test('a change is told as unread while its earlier day cannot be reached, not when it was never stored', async () => {
  const { plan, S, env } = setup();
  S.layer = 'powder';
  for (const [status, hasSnow] of [
    [503, false],
    [404, true],
  ] as const) {
    const error = Object.assign(new Error(), { status });
    env.loadIndex = async (of) => {
      if (of === ROW.fine || of === ROW.coarse) return FINE;
      throw error;
    };
    void plan.updateLOD();
    await issue();
    const told = hasSnow ? [] : [error, error];
    expect(env.updateDayNotice).toHaveBeenLastCalledWith(ROW, hasSnow, told);
  }
});

const GONE = new Error('404 a.nq.gz');

const PRODUCTS = ['dezorozer_30m', 'coarse_120m'];

/** A plan that reads its snow from made-up files; heights are there. */
function snowyMap(cells: string[]) {
  const world = fakeForecast(cells);
  const { ts, planned, answer } = world;
  const tileOf = ts.tile.bind(ts);
  ts.tile = (cell) => Object.assign(tileOf(cell), { setTier: async () => true });
  return {
    ...world,
    plan: createFieldPlan(planned),
    async minute(...answers: (readonly [file: string, content: unknown])[]) {
      for (const [file, content] of answers) await answer(file, content);
      await world.runtime.advance(60_000);
    },
  };
}

/** A day whose lists have come: the cell is in both. */
async function showBoth({ S, plan, answer }: ReturnType<typeof snowyMap>): Promise<void> {
  S.rows = [dayRow('2027-01-19', { coarse: entryOf('2027-01-19', 'coarse_120m') })];
  S.dateIdx = 0;
  void plan.updateLOD();
  for (const product of PRODUCTS) {
    await answer(`${product}/2027-01-19/index.json`, dayIndex(product, [CELL], 1));
  }
}

test('squares of 120 m stand in until those of 30 m are there, on a map that nobody touches', async () => {
  const map = snowyMap([CELL]);
  const { ts, minute } = map;
  const [fine, coarse] = PRODUCTS;
  await showBoth(map);
  const drawn = () => ts.tiles.get(CELL)?.fieldA?.product;
  await minute([fine, GONE], [coarse, 7]);
  expect(drawn()).toBe(coarse);
  await minute([fine, 7]);
  expect(drawn()).toBe(fine);
});

test('without a network, a cell is drawn from whichever of its snow is on the device', async () => {
  const map = snowyMap([CELL]);
  const { ts, plan, answer } = map;
  await showBoth(map);
  const lost = new TypeError('Failed to fetch');
  const drawn: unknown[] = [];
  for (const depths of [
    [lost, lost],
    [lost, lost],
    [lost, 3],
    [lost, 3],
    [7, 3],
  ]) {
    for (const [at, product] of PRODUCTS.entries()) await answer(`${product}/`, depths[at]);
    drawn.push(ts.tiles.get(CELL)?.fieldA?.u16[0]);
    void plan.updateLOD();
    await issue();
  }
  expect(drawn).toEqual([undefined, undefined, 3, 3, 7]);
});

test('after a failed read, a map that moves gives up no download', async () => {
  const map = snowyMap([CELL]);
  const { ts, planned, plan, sched, runtime, asked, answer } = map;
  planned.resortQueue = () => void sched.resort();
  await showBoth(map);
  await answer('cells/', new TypeError('Failed to fetch'));
  asked.length = 0;
  for (let pass = 0; pass < 4; pass++) {
    void plan.updateLOD();
    await runtime.advance(500);
  }
  expect([asked.length, sched.stats().aborted]).toEqual([1, 0]);
  await answer('cells/', 7);
  expect(ts.tile(CELL).fieldA?.u16[0]).toBe(7);
});

test.each([
  ['lacks its 30 m snow', 'corrected/dezorozer_30m/2027-01-18/2027011800/cells'],
  ['alone is without corrections', 'corrected/dezorozer_30m/2027-01-19/index.json'],
])('a change is drawn from 120 m snow while one of its days %s', async (_, part) => {
  const { S, ts, plan, answer } = snowyMap([CELL]);
  const dates = ['2027-01-18', '2027-01-19'];
  const [fine, coarse] = ['dezorozer_30m', 'coarse_120m'];
  const lost = new TypeError('Failed to fetch');
  S.rows = dates.map((date) => {
    const fallback = entryOf(date);
    const corrected = { ...fallback, root: 'corrected', fallback };
    return dayRow(date, { fine: corrected, coarse: entryOf(date, coarse) });
  });
  Object.assign(S, { dateIdx: 1, since: 1, layer: 'powder' });
  const drawn: unknown[] = [];
  for (const depth of [lost, 7, lost]) {
    void plan.updateLOD();
    await issue();
    await answer(part, lost);
    for (const date of dates) {
      for (const product of [fine, coarse]) {
        const index = { ...dayIndex(product, [CELL], 1), date, run: entryOf(date).run };
        await answer(`${product}/${date}/index.json`, index);
      }
    }
    await answer(part, lost);
    await answer(`${fine}/`, 7);
    await answer(`${coarse}/`, depth);
    const { fieldA, fieldB } = ts.tile(CELL);
    drawn.push([fieldA?.product, fieldB?.product]);
  }
  expect(drawn).toEqual([
    [fine, undefined],
    [coarse, coarse],
    [coarse, coarse],
  ]);
});

test.each([
  ['120 m snow, seen from a valley away', 30_000, 'coarse_120m/2027-01-18', 'dezorozer_30m'],
  ['corrected file', 0, 'corrected/dezorozer_30m/2027-01-19/2027011900', 'coarse_120m'],
])('a change between corrected days is drawn while one lacks its %s', async (...row) => {
  const [, awayM, lacking, product] = row;
  const { S, ts, planned, plan, answer } = snowyMap([CELL]);
  planned.controls.target.z += awayM;
  planned.camera.position.z += awayM;
  S.rows = ['2027-01-18', '2027-01-19'].map((date) => {
    const fallback = entryOf(date);
    const fine = { ...fallback, root: 'corrected', fallback };
    return dayRow(date, { fine, coarse: entryOf(date, 'coarse_120m') });
  });
  Object.assign(S, { dateIdx: 1, since: 1, layer: 'powder' });
  void plan.updateLOD();
  await issue();
  await answer(lacking, GONE);
  for (const { date } of S.rows) {
    for (const each of ['dezorozer_30m', 'coarse_120m']) {
      const index = { ...dayIndex(each, [CELL], 1), date, run: entryOf(date).run };
      await answer(`${each}/${date}/index.json`, index);
    }
  }
  await answer(lacking, GONE);
  for (let read = 0; read < 3; read++) await answer('cells/', 7);
  const { fieldA, fieldB } = ts.tile(CELL);
  expect([fieldA?.product, fieldB?.product]).toEqual([product, product]);
});

test('a day counts as missing for as long as the server lacks the snow of all its cells', async () => {
  const { S, ts, env, plan, runtime, answer, minute } = snowyMap([CELL, EAST]);
  const [base, day] = ['2027-01-18', '2027-01-19'];
  const { cells: inView } = S;
  S.cells = inView.slice(0, 1);
  S.rows = [dayRow(base), dayRow(day)];
  Object.assign(S, { dateIdx: 1, since: 1, layer: 'powder' });
  const told: unknown[] = [];
  env.updateDayNotice = (_, isThere) => {
    env.noteFiles(day, isThere === false);
    if (isThere !== told.at(-1)) told.push(isThere);
  };
  void plan.updateLOD();
  for (const date of [base, day]) {
    await answer(`${date}/index.json`, { ...dayIndex('30m', [CELL, EAST], 1), date });
  }
  await minute(['.nq', GONE]);
  // The view moves on.
  S.cells = inView;
  for (let pass = 0; pass < 2; pass++) {
    void plan.updateLOD();
    await runtime.advance(0);
  }
  await minute(['.nq', GONE]);
  expect([told, S.badDays]).toEqual([[true, false], new Set([base, day])]);

  // One cell has come, and of the day before none.
  await minute([`${day}/2027012000/cells/${CELL}`, 7], ['.nq', GONE]);
  expect([told, S.badDays]).toEqual([[true, false, true], new Set([base])]);
  await minute(['.nq', 7]);
  const cells = [...ts.tiles.values()];
  expect(cells.map(({ fieldA, fieldB }) => [fieldA?.u16[0], fieldB?.u16[0]])).toEqual([
    [7, 7],
    [7, 7],
  ]);
  expect([told, S.badDays]).toEqual([[true, false, true], new Set()]);
});

test('without a network, snow where one looks is enough', async () => {
  const { plan, S, env, look } = setup();
  const lost = new TypeError('Failed to fetch');
  env.applyField = async (tile) => {
    if (tile.cell === 'E0111_N0469') tile.fieldA = {} as typeof tile.fieldA;
    else tile.fieldError = lost;
  };
  for (const [lon, isOffline, hasSnow] of [
    [11.15, true, true],
    [11.15, false, false],
    [11.35, true, false],
  ] as const) {
    look(lon, 46.95, 10_000);
    S.offline = isOffline;
    void plan.updateLOD();
    await issue();
    void plan.updateLOD();
    await issue();
    expect(vi.mocked(env.updateDayNotice).mock.lastCall?.[1]).toBe(hasSnow);
  }
});

test('what failed without a network is told only once it fails with one', async () => {
  const { plan, S, env } = setup();
  let link = Promise.resolve();
  env.applyField = async (tile) => {
    await link;
    tile.fieldError = new TypeError('Failed to fetch');
  };
  const pass = async () => {
    void plan.updateLOD();
    await issue();
    return vi.mocked(env.updateDayNotice).mock.lastCall?.[1];
  };
  S.offline = true;
  await pass();
  expect(await pass()).toBe(false);
  S.offline = false;
  let answer = () => {};
  link = new Promise((resolve) => (answer = resolve));
  expect([await pass(), await pass()]).toEqual([true, true]);
  answer();
  await issue();
  expect(await pass()).toBe(false);
});

test.each([
  ['depth', undefined, true],
  ['a change of depth', 'fine base', false],
])(
  'a cell with snow of the day alone, whose finer snow failed, can show %s',
  async (_, base, isThere) => {
    const { plan, env } = setup();
    const fieldError = new Error('HTTP 503');
    env.applyField = async (tile) => {
      if (tile.cell !== CELL) return;
      Object.assign(tile, { fieldA: {}, fieldWish: ['fine day', base], fieldError });
    };
    for (let pass = 0; pass < 2; pass++) {
      void plan.updateLOD();
      await issue();
    }
    expect(env.updateDayNotice).toHaveBeenLastCalledWith(ROW, isThere, [fieldError]);
  },
);

test('only a change of depth draws the day that it is counted from', async () => {
  const { plan, S, env } = setup();
  const bases = () => vi.mocked(env.applyField).mock.calls.map(([, , base]) => base);
  void plan.updateLOD();
  await issue();
  expect(new Set(bases())).toEqual(new Set([null]));
  S.layer = 'powder';
  vi.mocked(env.applyField).mockClear();
  void plan.updateLOD();
  await issue();
  expect(bases()).toContain(FINE);
  expect(bases()).not.toContain(null);
});

test('covers are read for what the screen shows, and dropped for a field report', async () => {
  const { plan, S, env, ts, ctx, look } = setup();
  const region = {} as AvyRegionEntry;
  const layer: AvyLayer = { ...NO_AVY_LAYER, region: async () => region };
  ts.avy = layer;
  S.avy = layer as AvalancheLayer;
  S.terrain = 'avalanche';
  look(11.15, 46.95, 20_000, 75);
  const held = () => [...ts.tiles.values()].filter(({ avyReg }) => avyReg).length;
  void plan.updateLOD();
  await issue();
  const seen = held();
  expect(seen).toBeGreaterThan(10);
  // Looking elsewhere, the map keeps what it has.
  ctx.camera.lookAt(0, 1e6, 0);
  void plan.updateLOD();
  await issue();
  expect(held()).toBe(seen);

  look(11.15, 46.95, 120_000, 0.01);
  void plan.updateLOD();
  await issue();
  expect(held()).toBe(120);

  env.reportingMap = () => true;
  void plan.updateLOD();
  await issue();
  expect(held()).toBe(0);

  env.reportingMap = () => false;
  S.terrain = 'landcover';
  void plan.updateLOD();
  await issue();
  expect([...ts.tiles.values()].filter(({ wantLC }) => wantLC)).toHaveLength(160);
});

test('failed heights are asked for again after 2, 4, 8 seconds and so on, up to a minute', async () => {
  let passes = 0;
  const raster = async () => {
    throw new Error('HTTP 503');
  };
  const { plan, S } = setup({ raster });
  await plan.updateLOD();
  const waitsS: number[] = [];
  for (let second = 1; second <= 250; second++) {
    const before = S.lodGen;
    await runtime.advance(1000);
    if (S.lodGen === before) continue;
    waitsS.push(second - passes);
    passes = second;
  }
  expect(waitsS).toEqual([2, 4, 8, 16, 32, 60, 60, 60]);
});

test('above the flat map, which needs no heights, nothing is planned again for those that failed', async () => {
  const { plan, S, ts, look } = setup({ raster: async () => Promise.reject(new Error()) });
  await plan.updateLOD();
  look(11.15, 46.95, 30_000, 0.01);
  await plan.updateLOD();
  expect([...ts.tiles.values()].some(({ failed }) => failed)).toBe(true);
  await runtime.advance(2000); // what the landscape has still asked for
  const { lodGen } = S;
  await runtime.advance(120_000);
  expect(S.lodGen).toBe(lodGen);
});

test('the overview needs no cells, neither shown nor on the way to it', async () => {
  const { plan, S, ts, ctx, look } = setup();
  S.ov = { terrain: { ready: true }, loadP: null } as Overview;
  const up = new Vector3(0, 490_000, 0);
  const away = ctx.controls.target.clone().add(up);
  const flight = { p1: away, t1: ctx.controls.target } as unknown as typeof ctx.fly;
  ctx.fly = flight;
  await plan.updateLOD();
  expect(ts.tiles.size).toBe(0);

  ctx.fly = null;
  look(11.15, 46.95, 490_000, 14);
  ctx.ovShowing = () => true;
  const [read, unread] = ['E0111_N0469', 'E0112_N0469'].map((cell) => ts.tile(cell));
  read.fieldA = {} as FieldEntry;
  await plan.updateLOD();
  expect([read.disposed, unread.disposed]).toEqual([false, true]);
  // Unless the camera is about to come down.
  const t = ctx.controls.target;
  void plan.updateLOD(false, [{ t, cp: t.clone().add(new Vector3(0, 16_000, 16_000)) }]);
  await issue();
  expect(ts.tiles.size).toBeGreaterThan(80);
});

test('snow of a far view is shown together, and a flight reads ahead where it ends', async () => {
  const { plan, S, ts, ctx, look } = setup({ raster: async () => Promise.reject(new Error()) });
  const gate = {};
  const merc = { reveal: null, holdReveal: () => gate, releaseReveal: vi.fn(), preload: vi.fn() };
  S.merc = merc as unknown as typeof S.merc;
  ts.shared.ovOn.value = 1;
  let bind = () => {};
  ctx.env.applyField = () => new Promise((done) => (bind = done));
  ctx.env.pickField = () => COARSE;
  look(11.15, 46.95, 80_000);
  const t = ctx.controls.target;
  const cp = t.clone().add(new Vector3(0, 3000, 4000));
  S.cells = S.cells.filter(({ cid }) => cid === 'E0111_N0469');
  const pass = plan.updateLOD(false, [{ t, cp }]);
  await issue();
  expect(merc.releaseReveal).not.toHaveBeenCalled();
  bind();
  await pass;
  expect(merc.releaseReveal).toHaveBeenCalledWith(gate);

  const [camera] = merc.preload.mock.calls[0];
  expect(camera.position).toEqual(cp);
  expect(camera.near).toBe(5);
  const ahead = camera.getWorldDirection(new Vector3());
  expect(ahead.distanceTo(t.clone().sub(cp).normalize())).toBeLessThan(1e-6);
});

test('lines are laid anew once the drawn ground has been quiet for a while', async () => {
  const { plan, env, ts } = setup();
  env.redrapeOverlays = vi.fn();
  const before = ts.drawnRev;
  for (let node = 0; node < 5; node++) {
    plan.scheduleSurfaceRedrape();
    await runtime.advance(300);
  }
  expect(ts.drawnRev).toBe(before + 5);
  expect(env.redrapeOverlays).not.toHaveBeenCalled();
  await runtime.advance(100);
  expect(env.redrapeOverlays).toHaveBeenCalledTimes(1);
});

test('a ray meets the ground that is drawn, flat or bent', () => {
  const { plan, S, ts, ctx, frame } = setup();
  const [x, z] = frame.toWorld(11.15, 46.95);
  const ray = { origin: new Vector3(x, 900_000, z), direction: new Vector3(0, -2, 0) };
  const ground = (h: number) => ({
    intersect: () => ({ x, z, h }),
    heightAt: () => h,
    finestHeightAt: () => h,
  });
  ts.surface = ground(100) as unknown as typeof ts.surface;
  S.ov = { terrain: ground(200) } as unknown as Overview;
  const heightHit = (isOverview: boolean) => {
    ctx.ovShowing = () => isOverview;
    return plan.groundHit(ray)?.h;
  };
  expect([heightHit(false), heightHit(true)]).toEqual([100, 200]);
  S.bend = curveParams(frame, x, z, 1);
  expect([heightHit(false), heightHit(true)]).toEqual([100, 200]);
  // Where the scene has no heights yet, the overview's serve.
  ts.surface = ground(Number.NaN) as unknown as typeof ts.surface;
  expect(heightHit(false)).toBe(200);
});

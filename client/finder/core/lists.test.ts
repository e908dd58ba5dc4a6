/*
 * Checks how the finder parses, filters, orders and groups tours, and how it words their values.
 * Tours written as plain objects go through `tours` into `parseTable`, so the lists are tested on
 * parsed tours, while `listed` supplies the records of a day. The two meet by number: the record
 * for `tid` n sits at index n - 1 of a test's `days`, so rows and records must be added or moved
 * together. Expected results are mostly lists of such ids, in order.
 */
import { expect, test } from 'vitest';
import { aspectScore, petalWeights } from './aspects.ts';
import { bandShare, filterGraph } from './filters.ts';
import type { AspectStates, FinderFilter } from './finder-filter.ts';
import type { FinderTour } from './finder-tour.ts';
import { groupGraph } from './groups.ts';
import { type SortMode, sortGraph } from './order.ts';
import { placeIndex } from './place-index.ts';
import { regionDepthCurve } from './region-snow.ts';
import { adaptLegacy, parseIndex, parseTable } from './tables.ts';
import { fmtDur, fmtKm, rowCells, sourceNames } from './texts.ts';
import type { TourDayRecord } from './tour-day.ts';
import { isTerrainGrade } from './tour-kinds.ts';

/** Tours by their columns; `id` counts from 1 where none is given. */
function tours(...rows: readonly Record<string, unknown>[]): FinderTour[] {
  // The table gets the union of all columns used, so a column that one row names exists for its
  // neighbours too, with undefined as their value.
  const fields = [...new Set(['id', ...rows.flatMap(Object.keys)])];
  // The row is spread last, so its own `id` replaces the counted one.
  const items = rows.map((row, i) => fields.map((name) => ({ id: i + 1, ...row })[name]));
  return parseTable({ fields, items });
}

const ids = (list: readonly FinderTour[]) => list.map(({ tid }) => tid);

// An empty text becomes null for `fun_asp` but stays empty for `sname`. With no name, the title is
// built from start area and goal, and `v` is 0 because the table names a goal but has no id for
// it.
test('a table becomes tours that older and newer rankings know', () => {
  const fields = ['id', 'old', 'name', 'area_n', 'dest_n', 'fun_asp', 'sname', 'area', 'extra'];
  const row = ['t-55', 1234, '', 'Mittelberg', 'Höhe Warte', '', '', 7, 'kept'];
  const [tour] = parseTable({ fields, items: [row], region: 'pyrenees' });
  expect(tour).toMatchObject({
    r: 'p',
    tid: 't-55',
    id: 1234,
    key: 'pt-55',
    title: 'Mittelberg – Höhe Warte',
    terms: 'mittelberg hohe warte',
    fun_asp: null,
    sname: '',
    via: [],
    g: 7,
    v: 0,
    extra: 'kept',
  });
  // Absent, not null: the table has no such column.
  expect(tour).not.toHaveProperty('hut_n');
});

// Old ids are numbers that may repeat between ranges, so the letter goes before them: 9 becomes
// `a9`, area 3 becomes `a3`. The old number stays in `id`.
test('an older table gives the same tours, without what it does not know', () => {
  const fields = ['id', 'name', 'from', 'to', 'g', 'v', 'lon', 'lat', 'asc', 'len', 's', 'flags'];
  const items = [[9, '', 'Vent', '', 3, 4, 11, 47, 900, 5000, 1, 1 + 4]];
  const [tour] = adaptLegacy(parseIndex({ fields, items, region: 'alps' }));
  expect(tour).toMatchObject({
    key: 'a9',
    tid: 'a9',
    id: 9,
    title: 'From Vent',
    area: 'a3',
    dest: 'a4',
    shape: 'multi_day',
    ntext: 1,
    nphoto: null,
    graph: false,
  });
  // A tour of several days is hidden even by an empty filter, until `traverses` asks for it.
  const hidden = filterGraph([tour!], {});
  expect([hidden.length, filterGraph([tour!], { traverses: true }).length]).toEqual([0, 1]);
});

const STRICT: FinderFilter = {
  vert: [500, 900],
  band: { lo: 2200, hi: 3000, min: 0.5 },
  rose: { states: [2, 0, 0, 0, 0, 0, 0, 0], min: 0.5 },
  grade: [2, 3],
  effort: [2, 4],
  noFlat: 3,
  noBoot: true,
  smax: 35,
  shape: new Set(['out_back']),
};
/**
 * Sits on the limits of `STRICT`. Of the skiing from 2000 to 2400 m, 200 of 400 m lie above 2200,
 * which is exactly the share 0.5; the second octant, beside the ideal north, weighs 0.5 too.
 */
const FITTING = {
  asc: 900,
  fun_lo: 2000,
  fun_hi: 2400,
  fun_asp: [0, 1, 0, 0, 0, 0, 0, 0],
  d: 3,
  effort_h: 4,
  slog_km: 3,
  boot_m: 0,
  smax: 35,
  shape: 'summit',
};

// Each variant differs from `FITTING` in one column, so a tour that is wrongly kept or hidden
// points to one filter.
test('a tour passes each filter at its edge, and with a value that nobody knows', () => {
  const tooMuch = {
    asc: 901,
    fun_hi: 2399,
    fun_asp: [0, 0, 1, 0, 0, 0, 0, 0],
    d: 1,
    effort_h: 4.1,
    slog_km: 3.1,
    boot_m: 5,
    smax: 36,
    shape: 'loop',
  };
  const refused = Object.entries(tooMuch).map(([name, value]) => ({ ...FITTING, [name]: value }));
  // Steepness is set apart because it alone hides a tour when unknown.
  const { smax, ...harmless } = tooMuch;
  const unknown = Object.keys(harmless).map((name) => ({ ...FITTING, [name]: null }));
  const list = tours(FITTING, ...unknown, { ...FITTING, smax: null }, ...refused);
  // Kept are the fitting tour and the eight with a harmless unknown. The ninth unknown, `smax`,
  // and all the refused ones are gone.
  expect(filterGraph(list, STRICT)).toEqual(list.slice(0, 9));
});

test.each([
  [{ near: { lon: 11, lat: 47, km: 80 } }, [1]],
  // What the map shows, it shows by its summit too.
  [{ seen: { lon: 11, lat: 47, km: 80 } }, [1, 3]],
  [{ place: { kind: 'hut', id: 'h', name: '' } }, [1, 2]],
  [{ access: 'lift' }, [2]],
  [{ access: 'nolift' }, [1, 3]],
  [{ content: new Set(['recent']) }, [1, 3]],
  [{ content: new Set(['recent', 'photos']) }, [3]],
  [{ classic: 'classic' }, [3]],
  [{ classic: 'quiet' }, [2]],
  [{ text: 'WARTE hoh' }, [1]],
  [{ traverses: true }, [1, 2, 3, 4]],
] as const)('%o lists %o', (filter, expected) => {
  // At 47° north one degree of longitude is about 76 km, so a start at 12 lies within 80 km of 11
  // and one at 12.1 does not. Tour 1 is neither classic nor quiet: it has 5 reports but no known
  // number of sources.
  const list = tours(
    { lon: 12, lat: 47, last: '2026-03-06', rep: 5, via: ['h'], name: 'Hohe Warte' },
    { lon: 12.1, lat: 47, last: '2026-03-05', rep: 4, nsrc: 1, dest: 'h', start_kind: 'lift_top' },
    { lon: 12.1, lat: 47, tlon: 12, tlat: 47, last: '2026-04-01', rep: 5, nsrc: 2, nphoto: 1 },
    { lon: 12.1, lat: 47, shape: 'multi_day' },
  );
  // Fourteen days before this day is 6 March, which still counts as recent; 5 March does not.
  const found = filterGraph(list, filter as FinderFilter, undefined, '2026-03-20');
  expect(ids(found)).toEqual(expected);
});

const listed = (more: Partial<TourDayRecord>): TourDayRecord => ({
  score: 0,
  listed: true,
  why: '',
  src: 'none',
  ...more,
});

// Only the avalanche reason hides a tour by default; thin snow and a missing record do not. Tour 5
// fails the 10 cm because its 4 cm in three days go before the 30 cm in five.
test.each([
  [{}, [1, 2, 4, 5]],
  [{ avy: 'warn' }, [1, 2, 3, 4, 5]],
  // Over the span that its row tells.
  [{ newSnow: 10 }, [1, 2]],
  [{ carryMax: 0 }, [2]],
] as const)('the day with %o lists %o', (filter, expected) => {
  const days = [
    listed({ new5: 12, carry: 30 }),
    listed({ new3: 12, carry: 0, listed: false, why: 'thin' }),
    listed({ listed: false, why: 'avalanche' }),
    undefined,
    listed({ new3: 4, new5: 30 }),
  ];
  const list = tours({}, {}, {}, {}, {});
  expect(ids(filterGraph(list, filter, ({ tid }) => days[Number(tid) - 1]))).toEqual(expected);
});

// Tours 1 and 3 lead in each order because only they are listed that day. Tour 2 stays behind them
// despite its score of 400 and a start at the very point asked from.
test.each([
  ['best', [3, 1, 2, 4]],
  ['powder', [1, 3, 2, 4]],
  ['fun', [3, 1, 2, 4]],
  ['effort', [3, 1, 2, 4]],
  ['aspect', [3, 1, 2, 4]],
  ['asc', [3, 1, 4, 2]],
  ['near', [1, 3, 2, 4]],
  ['car', [3, 1, 4, 2]],
] as const)('the order "%s" is %o', (mode, expected) => {
  const north = [1, 0, 0, 0, 0, 0, 0, 0];
  const list = tours(
    { lon: 11.1, lat: 47, name: 'b' },
    { lon: 11, lat: 47, fun_m: 9, name: 'a', fun_asp: north },
    { lon: 11.2, lat: 47, fun_m: 0, name: 'c', effort_h: 3, fun_asp: [0, 0, 1, 0, 0, 0, 0, 0] },
    { lon: 11.3, lat: 47, asc: 100, name: 'd' },
  );
  const days = [
    listed({ score: 5, new3: 10 }),
    listed({ score: 400, listed: false, new3: 50 }),
    listed({ score: 9, new3: 0, new5: 30 }),
  ];
  const sorted = sortGraph(list, mode as SortMode, {
    day: ({ tid }) => days[Number(tid) - 1],
    from: [11, 47],
    travel: ({ tid }) => (tid === 4 ? 20 : null),
    rose: [2, 0, 0, 0, 0, 0, 0, 0],
  });
  expect(ids(sorted)).toEqual(expected);
});

// Effort ties, so the day decides: a listed score of 5 beats an unlisted 900.
test('among equal matches a tour that is listed comes first', () => {
  const list = tours({ effort_h: 3 }, { effort_h: 3 }, { effort_h: 3 });
  const days = [listed({ score: 900, listed: false }), undefined, listed({ score: 5 })];
  const sorted = sortGraph(list, 'effort', { day: ({ tid }) => days[Number(tid) - 1] });
  expect(ids(sorted)).toEqual([3, 1, 2]);
});

// Tour 3 has its level in the record, tour 4 only through `level`, where 0 stands for unknown.
// Both precede the higher scores 95 and 90.
test('the best conditions begin with tours whose danger somebody knows', () => {
  const days = [
    listed({ score: 90, l: null, src: 'none' }),
    listed({ score: 95, l: null, src: 'none' }),
    listed({ score: 10, l: 3 }),
    listed({ score: 20, l: null, src: 'none' }),
  ];
  const sorted = sortGraph(tours({}, {}, {}, {}), 'best', {
    day: ({ tid }) => days[Number(tid) - 1],
    level: ({ tid }) => (tid === 4 ? 2 : 0),
  });
  expect(ids(sorted)).toEqual([4, 3, 2, 1]);
});

test('each group keeps the order of its tours, and every tour is listed once', () => {
  const list = tours(
    { id: 'a', dest: 1, dest_n: 'Spitze', main: 'c', asc: 2000 },
    { id: 'b', dest: 2, dest_n: 'Kogel', main: 'gone', hut: 'h', hut_n: 'Hütte', asc: 700 },
    { id: 'c', dest: 1, dest_n: 'Spitze', main: 'c', hut: 'h', hut_n: 'Hütte', asc: 900 },
    // Each is said to be an approach of the other.
    { id: 'd', dest: 3, main: 'e' },
    { id: 'e', dest: 3, main: 'd' },
  );
  const told = (mode?: 'hut') =>
    groupGraph(list, mode).map(({ title, rows, n, asc }) => [
      title,
      rows.map(({ tour, variants }) => [tour.tid, ...ids(variants)].join()),
      n,
      asc,
    ]);
  // `a` moves under `c`, so its group starts only at `c`, after Kogel, yet its 2000 m still count.
  // `b` keeps its own row because its main tour is not in the list.
  expect(told()).toEqual([
    ['Kogel', ['b'], 1, 700],
    ['Spitze', ['c,a'], 2, 2000],
    ['Other objectives', ['d', 'e'], 2, 0],
  ]);
  // By hut, approaches are not folded, and the hutless group goes last although `a` opens it.
  expect(told('hut')).toEqual([
    ['Hütte', ['b', 'c'], 2, 900],
    ['Tours through no hut', ['a', 'd', 'e'], 3, 2000],
  ]);
});

test('an approach that may be proposed does not follow its tour to the end of the list', () => {
  const list = tours({ dest: 1, main: 3 }, { dest: 2 }, { dest: 1 });
  const rowsFor = (...proposed: readonly string[]) =>
    groupGraph(list, 'objective', ({ tid }) => proposed.includes(String(tid))).map(({ rows }) =>
      rows.map(({ tour, variants }) => [tour.tid, ...ids(variants)].join()),
    );
  // Tour 1 may be proposed and its main tour 3 may not, so they get separate rows and tour 1 keeps
  // its early place.
  expect(rowsFor('1', '2')).toEqual([['1', '3'], ['2']]);
  expect(rowsFor('2', '3')).toEqual([['2'], ['3,1']]);
});

test('an ideal aspect makes its neighbours fine', () => {
  const [off, fine, ideal] = [0, 1, 2] as const;
  const states: AspectStates = [ideal, fine, ideal, off, off, off, off, off];
  // The circle closes: the last octant is a neighbour of north. A fine octant between two ideal
  // ones stays at 0.5.
  expect(petalWeights(states)).toEqual([1, 0.5, 1, 0.5, 0, 0, 0, 0.5]);
  // Shares are divided by their sum: (2 × 1 + 2 × 0) / 4 = 0.5.
  expect(aspectScore([2, 0, 0, 0, 2], states)).toBe(0.5);
  expect(aspectScore([0, 0, 0, 0, 0, 0, 0, 0], states)).toBeNull();
  expect(aspectScore([1], [off, off, off, off, off, off, off, off])).toBeNull();
});

test('small texts and shares', () => {
  // With one height for both ends there is no span to divide by, so the share is all or nothing.
  expect([2300, 2100].map((m) => bandShare({ fun_lo: m, fun_hi: m }, 2200, 3000))).toEqual([1, 0]);
  expect([fmtKm(9999), fmtKm(10_000), fmtKm(null)]).toEqual(['10.0 km', '10 km', '']);
  // Minutes are rounded before hours are split off, or 59.6 would read as 60 min.
  expect([59.6, 59, 125].map(fmtDur)).toEqual(['1 h 00', '59 min', '2 h 05']);
  expect([sourceNames(0), sourceNames(6)]).toEqual([
    ['OpenStreetMap'],
    ['Camptocamp', 'swisstopo'],
  ]);
  const [tour] = tours({
    asc: 1234,
    effort_h: 0,
    fun_m: 0,
    fun_lo: 1800,
    fun_hi: 2400,
    dsrc: 1,
    s: 2,
  });
  // An effort of 0 is shown, but 0 m of good descent leaves its cell empty. Without a value for
  // three or five days, the single day's 2.5 cm is told.
  expect(rowCells(tour!, listed({ new3: null, new1: 2.5 }))).toEqual({
    climb: '1,234 m',
    fun: '',
    band: '1,800–2,400',
    effort: '0.0 h',
    effortParts: null,
    fresh: '3 cm',
    freshDays: '1 day',
    sources: '',
    photos: '',
  });
  expect(isTerrainGrade(tour!)).toBe(true);
});

test('the places of tours, the most visited first', () => {
  const at = { hut: 5, hut_n: 'Hütte' };
  const list = tours(
    { ...at, dest: 1, dest_n: 'B' },
    { ...at, dest: 2, dest_n: 'A' },
    { dest: 3, via: [5] }, // passes that hut too
    { ...at, dest: 4, dest_n: 'C', shape: 'multi_day' }, // listed on demand only
  );
  const places = placeIndex(list);
  // The hut counts its three day tours, one of them by `via`. Equal counts go by name, and the
  // goal without a name is left out.
  expect(places.map(({ kind, id, folded, n }) => [kind, id, folded, n])).toEqual([
    ['hut', 5, 'hutte', 3],
    ['dest', 2, 'a', 1],
    ['dest', 1, 'b', 1],
  ]);
});

test('a region has a curve of its mean depths by height', () => {
  const fields = ['band_m', 'px', 'depth_cm'];
  const rows = [
    [1400, 1, 20],
    [1450, 3, 60],
    [2000, 1, 99.6],
    [900, 9, 500],
    [2500, 0, 500],
  ];
  const ax = { min: 1000, max: 3000 };
  const { curve, maxDepth } = regionDepthCurve({ fields, regions: { r: rows } }, 'r', ax)!;
  // Twenty steps of 100 m put 2000 m at index 10. The depths of 500 cm do not set the maximum: one
  // lies below the axis, the other has no pixels.
  expect([maxDepth, curve.length, curve.indexOf(1)]).toEqual([100, 20, 10]);
  // The curve holds shares of the unrounded 99.6 cm, while `maxDepth` is rounded to 100.
  expect([curve[4], curve[5]].map((depth) => Math.round(99.6 * depth!))).toEqual([20, 60]);
  expect(regionDepthCurve({ fields, regions: {} }, 'r', ax)).toBeNull();
});

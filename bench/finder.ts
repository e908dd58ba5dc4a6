// What the finder costs at each change of its filters, over many more tours than are published.
import { createGraphDay } from '../client/app/finder/graph-day.ts';
import { fakeRuntime } from '../client/core/fake-runtime.ts';
import { parseTable } from '../client/finder/core/tables.ts';
import { UNKNOWN_DANGER } from '../client/finder/core/tour-day.ts';
import { DEF, type FinderFilterState } from '../client/finder/panel/filter-state.ts';
import { createTourSearch } from '../client/finder/panel/tour-search.ts';
import { createPlaceData } from '../client/finder/places/place-data.ts';
import type { Bench } from './lab/take.ts';

const TOURS = 20_000;
const TODAY = '2027-01-20';

/** A number from 0 to 1 that looks like chance and is always the same. */
const noise = (i: number, salt: number) => {
  // The fraction left after rounding down, which is never negative: -0.3 gives 0.7.
  const x = Math.sin(i * 12.9898 + salt * 78.233) * 43_758.5453;
  return x - Math.floor(x);
};

const PEAKS = 'Wildspitze Hochfirst Gamskogel Rossjoch Fernerkogel Schneespitze Graue Wand'.split(
  ' ',
);

/** The columns that are published, with as many values missing. */
function madeTable() {
  const fields =
    'id old name sname lon lat tlon tlat zmax asc len smax d dl dsrc s c av nsrc nphoto ntext rep last flags fun_asp fun_m fun_lo fun_hi effort_h effort_flat_h effort_skin_h effort_boot_h slog_km boot_m season12 season_guess climb_cls shape main start start_n start_kind area area_n hut hut_n dest dest_n via'.split(
      ' ',
    );
  const items = Array.from({ length: TOURS }, (_, i) => {
    // Each salt gives a column its own series: 1 picks the peak, 2 to 9 the aspects, 10 to 24
    // other columns, and the ranking uses 30 to 32. A salt used twice would tie two columns
    // together.
    const n = (salt: number) => noise(i, salt);
    const peak = `${PEAKS[Math.floor(7 * n(1))]} ${i % 3000}`;
    const aspects = Array.from({ length: 8 }, (_, octant) => n(octant + 2) / 4);
    // Gaps come from remainders of the index, so they are spread evenly: every fifth tour has a
    // hut and no `smax`. `main` points from tour 1 to t0 and from 8 to t7, never to a tour that
    // has a `main` itself.
    const row: Record<string, unknown> = {
      id: `t${i}`,
      old: i % 2 ? i : null,
      name: i % 3 ? peak : '',
      lon: 7 + 6 * n(10),
      lat: 46 + 1.5 * n(11),
      zmax: 2500 + 1000 * n(12),
      asc: Math.round(300 + 1500 * n(13)),
      len: Math.round(4000 + 9000 * n(14)),
      smax: i % 5 ? Math.round(25 + 20 * n(15)) : null,
      d: i % 4,
      s: 1 + Math.floor(62 * n(16)),
      nsrc: 1 + Math.floor(4 * n(17)),
      nphoto: Math.floor(9 * n(18)),
      rep: Math.floor(12 * n(19)),
      last: `2027-01-${10 + (i % 20)}`,
      flags: i % 11 ? [] : ['lift'],
      fun_asp: i % 6 ? aspects : '',
      fun_m: Math.round(1400 * n(20)),
      fun_lo: Math.round(1400 + 600 * n(21)),
      fun_hi: Math.round(2100 + 900 * n(22)),
      effort_h: 2 + 7 * n(23),
      slog_km: 5 * n(24),
      boot_m: i % 8 ? 0 : 120,
      shape: ['summit', 'loop', 'traverse', null][i % 4],
      main: i % 7 === 1 ? `t${i - 1}` : '',
      start_kind: 'parking',
      area: i % 400,
      area_n: `Ort im Tal ${i % 400}`,
      hut: i % 5 ? 0 : `hut:${i % 300}`,
      hut_n: i % 5 ? '' : `Hütte ${i % 300}`,
      dest: `summit:${i % 3000}`,
      dest_n: peak,
      via: [],
    };
    // Values go in the order of `fields`. A column that the row doesn't set, such as `sname`,
    // becomes null, while 0 and empty texts stay.
    return fields.map((name) => row[name] ?? null);
  });
  return { fields, items };
}

/**
 * Rows of the ranking carry no names, so the eleven values in `madeRanking` must keep this order.
 */
const DAY_FIELDS =
  'st score avy_lvl avy_core_m avy_src new1_cm new3_cm new5_cm depth_cm carry_m vs_region_cm'.split(
    ' ',
  );

function madeRanking() {
  const rows = Array.from({ length: TOURS }, (_, i) => {
    // `listed` stands twice, so about half of the tours get it and a quarter each of the other
    // states.
    const state = ['listed', 'listed', 'avalanche', 'near-duplicate'][Math.floor(4 * noise(i, 30))];
    const cm = Math.round(40 * noise(i, 31));
    return [`t${i}`, [state, 100 * noise(i, 32), 2, 0, 'bulletin', cm / 4, cm, cm, 120, 0, 3]];
  });
  return { fields: DAY_FIELDS, tours: Object.fromEntries(rows) };
}

/** The middle one of many runs. `before` isn't counted. */
async function typicalMs(run: () => unknown, before?: () => unknown): Promise<string> {
  // Fifteen runs, so index 7 below is the middle one; the two numbers have to change together.
  // `before` is awaited before the clock starts.
  const all: number[] = [];
  for (let i = 0; i < 15; i++) {
    await before?.();
    const startMs = performance.now();
    await run();
    all.push(performance.now() - startMs);
  }
  return `${all.sort((a, b) => a - b)[7]!.toFixed(1)} ms`;
}

const ROSE = [2, 1, 0, 0, 0, 0, 0, 1] as const;
/**
 * Each is laid over the default filters by `ask`, so a key that is absent here keeps its default.
 */
const CHANGES: Readonly<Record<string, Partial<FinderFilterState>>> = {
  'none set': {},
  'aspects, best match first': { rose: ROSE, roseMin: 0.5, sort: 'aspect' },
  'nearly all set': {
    vert: [400, 1700],
    band: [1500, 2800],
    bandMin: 0.3,
    rose: ROSE,
    roseMin: 0.1,
    effort: [1, 9],
    smax: 44,
    newSnow: 5,
    carryMax: 100,
    sort: 'powder',
  },
};
/**
 * From a single letter to a full name, then a hut with a number, and a word that none of the made
 * names contains.
 */
const TYPED = ['w', 'wi', 'wildspitze', 'hütte 12', 'nowhere'];

/** All of the work but drawing the answer: places, text, filters, the day, order and groups. */
export const benchFinder: Bench = async (take) => {
  const table = madeTable();
  const ranking = madeRanking();
  // Both readers hand back the same ranking at once. The bulletin fails on purpose, which would
  // show if a search asked for it.
  const data = createPlaceData({
    read: async () => ranking,
    readNew: async () => ranking,
    nowMs: () => 0,
    bulletin: () => Promise.reject(new Error('nobody asks for it')),
  });
  const graphDay = createGraphDay(data, () => 'made');
  const tours = parseTable(table);
  const search = createTourSearch(
    {
      graphDay,
      day: data.olderDays,
      runtime: fakeRuntime(),
      date: () => TODAY,
      view: () => ({ lon: 10, lat: 47, km: 300 }),
    },
    { load: async () => tours, isCut: false },
    () => UNKNOWN_DANGER,
  );
  // The given state comes last, so it could override even the scope, which is otherwise `all` in
  // place of the default.
  const ask = (state: Partial<FinderFilterState>, text = '') =>
    search.ask({
      state: { ...DEF, scope: 'all', ...state },
      search: { text, place: null },
      me: null,
      minutesTo: () => null,
    });
  // Not timed, so that work done only for the first search doesn't fall on the first figures.
  await ask({});
  const tell = (name: string, run: () => unknown, before?: () => unknown) =>
    take(async () => [{ name, value: await typicalMs(run, before) }]);
  await tell(`Reading a table of ${TOURS} tours`, () => parseTable(table));
  for (const [name, state] of Object.entries(CHANGES)) {
    await tell(`A change of filters over them, ${name}`, () => ask(state));
  }
  for (const text of TYPED) {
    // Another text is searched before each run, outside the clock. Without it, 14 of the 15 runs
    // would repeat the text just searched instead of changing it.
    await tell(
      `Typing "${text}"`,
      () => ask({}, text),
      () => ask({}, 'another'),
    );
  }
};

/*
 * Follows a tour's day from the published tables to the words on the page. Rows of several layouts
 * become one record shape, two sources merge into a day's table, and badges and lines are worded
 * from such records. The last tests run the loader on files held in memory, where a tour's answer
 * is undefined as long as nobody knows, and null or a refusal once the data leave it out.
 */
import { expect, test } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import { createDayFiles } from './day-files.ts';
import { createTourDay } from './day-loader.ts';
import { dayFromGraph, dayFromRow, dayFromTile, dayFromV3Row, dayTable } from './day-records.ts';
import { avyBadge, dayLine } from './day-texts.ts';
import type { TourDayRecord } from './tour-day.ts';

/**
 * Rows hold bare values in the order of these names, so a short one lacks its last columns:
 * `['avalanche', 81]` gives `l: null`.
 */
const V3 = ['st', 'score', 'avy_lvl', 'avy_core_m', 'avy_src', 'carry_m', 'new3_cm'];
/**
 * Here `st` and `src` are positions in two lists passed beside the row. `[7, 0, 55, 1, 45]` picks
 * '' (listed) and 'bulletin', and its sun of 45 becomes 0.45. Position 9 in a list of two gives
 * 'not listed'.
 */
const OLD = ['id', 'st', 'score', 'src', 'sun'];

test.each([
  [
    dayFromV3Row(V3, ['listed', null, 2, 0, 'model', 'x', 7]),
    { score: 0, listed: true, why: '', l: 2, cm: 0, src: 'none', carry: null, new3: 7, new5: null },
  ],
  [dayFromV3Row(V3, ['avalanche', 81]), { score: 0, listed: false, why: 'avalanche', l: null }],
  [dayFromV3Row(V3, ['']), { listed: false, why: 'not listed' }],
  [dayFromV3Row(V3, undefined), { listed: false, why: '', absent: true, src: 'none' }],
  [
    dayFromGraph({ score: 4, avy_src: 'estimate', new_cm: 3 }),
    { score: 4, listed: true, cm: null, src: 'estimate', new1: 3 },
  ],
  [dayFromGraph(undefined), { absent: true }],
  [
    dayFromRow(OLD, ['', 'thin'], ['', 'bulletin'], [7, 0, 55, 1, 45]),
    { listed: true, why: '', src: 'bulletin', sun: 0.45 },
  ],
  [
    dayFromRow(OLD, ['', 'thin'], [], [7, 1, 55, 1, -1]),
    { listed: false, why: 'thin', src: 'none', sun: null },
  ],
  [dayFromRow(OLD, ['', 'thin'], [], [7, 9]), { listed: false, why: 'not listed' }],
  // No level is no low one.
  [dayFromTile({ r: 'a', id: 1, av: { l: 0, cm: 0, s: 'bulletin' } }), { l: null }],
  [
    dayFromTile({ r: 'a', id: 1, score: 9, av: { l: 3, cm: 12, s: 'bulletin' }, t: { sun: 0.3 } }),
    { listed: true, l: 3, cm: 12, src: 'bulletin', sun: 0.3 },
  ],
])('each ranking gives the same record (%#)', (record, expected) => {
  expect(record).toMatchObject(expected);
});

const RANKING = {
  fields: ['st', 'score', 'avy_lvl', 'avy_core_m', 'new1_cm', 'new3_cm', 'depth_cm'],
  tours: {
    a: ['listed', 50, 2, 80, null, 30, 120],
    b: ['avalanche', 77, 3, 0, 5, null, 90],
    c: 'cut off',
  },
};

test("a network's own day lies over the ranking, which keeps what it lacks", () => {
  // `new_cm` fills the `new1` that the ranking lacks, and a null depth does not wipe its 120. `e`
  // has nothing to give and gets no record.
  const day = dayTable(RANKING, {
    a: { score: 48, new_cm: 10, depth_cm: null },
    d: { score: 60 },
    e: null,
  });
  expect(day?.get('a')).toMatchObject({
    score: 48,
    new1: 10,
    new3: 30,
    dmean: 120,
    cm: 80,
    listed: true,
  });
  expect(day?.get('b')).toMatchObject({ score: 0, listed: false, why: 'avalanche', l: 3 });
  expect(day?.get('d')).toMatchObject({ score: 60, listed: true, cm: null });
  // Plain objects inherit `toString`, so a lookup that took inherited names for tours would find
  // it here.
  expect(['a', 'b', 'c', 'd', 'e', 'toString'].filter((id) => day?.has(id))).toEqual([
    'a',
    'b',
    'd',
  ]);
  expect([dayTable(null, null), dayTable('x', [])]).toEqual([null, null]);
});

const LISTED: TourDayRecord = { score: 41.5, listed: true, why: '', src: 'bulletin' };

// 'ok' takes three things at once: steep ground looked for and none found, a bulletin as the
// source, and a calm level, which 2 still is and 3 no longer. The last case has level 1 and 0 m
// and is 'bad' all the same, since an avalanche refusal is decided first.
test.each([
  [{ l: 3, cm: 120 }, 'warn', 'level 3 · 120 m of 30°+ in the problem zones'],
  [
    { l: 5, cm: 120, isRaised: true },
    'warn',
    'level 5 · at least 120 m of 30°+ in the problem zones',
  ],
  [{ l: 2, cm: 0 }, 'ok', 'level 2 · no 30°+ in the problem zones'],
  [{ l: 3, cm: 0 }, 'mid', 'level 3 · no 30°+ in the problem zones · slopes above not checked'],
  [{ l: 2, cm: 0, src: 'estimate' }, 'mid', 'estimate 2 · no 30°+ in the problem zones'],
  [{ l: null, cm: 0 }, 'mid', 'bulletin · no 30°+ in the problem zones · slopes above not checked'],
  [{ l: 1, cm: null }, 'mid', 'level 1'],
  [{ src: 'none', cm: 0 }, 'mid', 'no bulletin'],
  [
    { listed: false, why: 'avalanche', l: 1, cm: 0 },
    'bad',
    "filtered: steep slopes in today's avalanche problem zones",
  ],
] as const)('only what was checked looks calm: %o', (more, cls, text) => {
  expect(avyBadge({ ...LISTED, ...more })).toEqual({ cls, text });
});

// The longest period with a value is told, even a 0: five days with 0 cm go before one day with 2
// cm. A depth of 0 is left out. The refused tours have level 3 too, but their line ends with the
// refusal.
test.each([
  [{ new3: 12, new1: 4, dmean: 0 }, 'Today: score 42 · 12 cm new snow in 3 days · avalanche 3'],
  [
    { new5: 0, new1: 2, dmean: 119.5 },
    'Today: score 42 · 0 cm new snow in 5 days · 120 cm base · avalanche 3',
  ],
  [{ dmean: 80 }, 'Today: score 42 · 80 cm base · avalanche 3'],
  [{ l: null, new1: 0 }, 'Today: score 42 · 0 cm new snow in one day · Avalanche danger unknown'],
  [{ listed: false }, "Not on today's list"],
  [
    { listed: false, why: 'near-duplicate of t4' },
    "Not on today's list: nearly the same as another tour",
  ],
])('a day in one line: %o', (more, line) => {
  expect(dayLine({ ...LISTED, l: 3, ...more })).toBe(line);
});

// The region's level decides only about the score, which is still told at 3 and goes at 4. The
// danger named stays the record's own 2.
test.each([
  [3, 'Today: score 42 · avalanche 2'],
  [4, 'avalanche 2'],
])('with level %d in the region by now, a tour checked against level 2 reads "%s"', (now, line) => {
  expect(dayLine({ ...LISTED, l: 2 }, null, now)).toBe(line);
});

test('another day is not told as today', () => {
  const day = '2027-01-21';
  const texts = [
    dayLine({ ...LISTED, l: 3, new1: 4 }, day),
    dayLine({ ...LISTED, listed: false }, day),
    avyBadge({ ...LISTED, listed: false, why: 'avalanche' }, day)?.text,
  ];
  expect(texts).toEqual([
    'Thu 21 Jan: score 42 · 4 cm new snow in one day · avalanche 3',
    "Not on the day's list",
    "filtered: steep slopes in the day's avalanche problem zones",
  ]);
});

/** Files by path below the ranking's folder; all others are missing. */
function ranking(files: Record<string, unknown>) {
  const asked: string[] = [];
  // Replaced when `online` is called, which may be after `ranking` has returned; so the wrapper at
  // the end looks the function up only when it runs.
  let goOnline = () => {};
  const dayFiles = createDayFiles({
    async read(path) {
      asked.push(path.slice(2));
      const file = files[path.slice(2)];
      if (file === 'broken') throw new TypeError('Failed to fetch');
      if (!file) throw statusError(404, path);
      return file;
    },
    // Time stands still, so no wait can run out and start a new attempt.
    nowMs: () => 0,
    changed() {},
    online: (back) => {
      goOnline = back;
      return () => {};
    },
  });
  return { day: createTourDay(dayFiles, 'r'), asked, goOnline: () => goOnline() };
}

const tour = (id: number, lon: number) => ['a', id, lon, 47.2] as const;
const NOT_LISTED = { listed: false, why: "not on today's list" };

test('a table of the whole day knows every tour that is scored', async () => {
  const { day } = ranking({
    'd/index.json': { all: { file: 'table.json' } },
    'd/table.json': { fields: ['id', 'st', 'score'], a: [[1, 0, 9]], p: [[1, 0, 5]] },
  });
  // Undefined before the table is read; afterwards null tells that the table does not hold the
  // tour.
  expect(day.get('d', ...tour(1, 11.3))).toBeUndefined();
  await day.load('d');
  expect(day.get('d', ...tour(1, 11.3))).toMatchObject({ score: 9 });
  expect(day.get('d', 'p', 1)).toMatchObject({ score: 5 });
  expect(day.get('d', ...tour(2, 11.3))).toBeNull();
});

test('a tile lists its best tours, and leaves the others open when there are more', async () => {
  const tours = [{ r: 'a', id: 1, score: 9 }];
  // A tile's name gives its south-west corner in tenths of a degree, and the next begins half a
  // degree on: 11.3 and 11.4 fall in E0110, 11.6 in E0115. No start lies in E0120, so it is not
  // asked for.
  const { day, asked } = ranking({
    'd/index.json': { tiles: { E0110_N0470: {}, E0115_N0470: {}, E0120_N0470: {} } },
    'd/E0110_N0470.json': { tours, n_listed: 1 },
    'd/E0115_N0470.json': { tours: [], n_listed: 26 },
  });
  const starts = [11.3, 11.4, 11.6].map((lon) => ({ lon, lat: 47.2 }));
  await Promise.all([day.needTiles('d', starts), day.needTiles('d', starts)]);
  expect(asked).toEqual(['d/index.json', 'd/E0110_N0470.json', 'd/E0115_N0470.json']);
  // Tour 2 is refused because its tile lists one tour and holds that one. Tour 3 stays open, as 26
  // are listed and none is given. Tour 4 lies in a tile that was not read, and tour 5 in none that
  // the index names.
  const answers = [tour(1, 11.3), tour(2, 11.3), tour(3, 11.6), tour(4, 12.2), tour(5, 9)];
  expect(answers.map((each) => day.get('d', ...each))).toMatchObject([
    { score: 9 },
    NOT_LISTED,
    undefined,
    undefined,
    NOT_LISTED,
  ]);
});

test('what could not be read is asked for again once the device is back online', async () => {
  const files: Record<string, unknown> = { 'd/index.json': 'broken' };
  const { day, asked, goOnline } = ranking(files);
  expect(await day.load('d')).toBeNull();
  Object.assign(files, { 'd/index.json': { all: {} }, 'd/all.json': 'broken' });
  await day.load('d');
  // The index is readable by now, yet the second `load` did not ask for it: a failure is kept
  // until the device is online again.
  expect(asked).toHaveLength(1);
  goOnline();
  await expect.poll(() => day.load('d')).toMatchObject({ all: false });
  // Nothing stands in for the table: nobody knows whether the tour is listed.
  expect([day.hasFailed('d'), day.get('d', ...tour(1, 11.3))]).toEqual([true, undefined]);
  files['d/all.json'] = { fields: ['id', 'st'], a: [[1, 0]] };
  goOnline();
  await expect.poll(() => day.load('d')).toMatchObject({ all: true });
  expect(day.get('d', 'a', 1)).toMatchObject({ listed: true });
  expect(day.hasFailed('d')).toBe(false);
});

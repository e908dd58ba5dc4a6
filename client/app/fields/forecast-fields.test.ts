/*
 * Drives the published snow through a fake forecast, in which a test settles a download by naming
 * part of its address and then looks at what was asked for and what the cells hold. Calls to
 * applyField are mostly left unawaited, because they finish when their downloads are answered. The
 * order of the answers is therefore the point of many tests: it decides whether a late field is
 * still bound or dropped.
 */
import { expect, test } from 'vitest';
import type { ProductIndex } from '../../forecast/records.ts';
import { dayIndex } from '../../map/plan/fake-plan-map.ts';
import { dayRow, entryOf, fakeForecast } from './fake-forecast.ts';

const CELL = 'E0111_N0469';
const EAST = 'E0112_N0469';
/**
 * The run follows from the date: 2027-01-18 gives 2027011800, which appears again as a folder in
 * the address of a field.
 */
const [MONDAY, TUESDAY] = ['2027-01-18', '2027-01-19'].map(
  (date): ProductIndex => ({
    ...dayIndex('dezorozer_30m', [CELL, EAST], 100),
    date,
    run: `${date.replaceAll('-', '')}00`,
  }),
);

test('an index is read once for all who ask, and again after a failure', async () => {
  const { fields, asked, answer } = fakeForecast([]);
  const entry = entryOf('2027-01-18');
  const both = Promise.allSettled([fields.loadIndex(entry), fields.loadIndex(entry)]);
  await answer('index.json', new Error('503'));
  expect(await both).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);

  const again = fields.loadIndex(entry);
  await answer('index.json', { product: 'dezorozer_30m', cells: [CELL] });
  expect(await again).toMatchObject({ root: 'data', cellSet: new Set([CELL]), bytes: {} });
  expect(await fields.loadIndex(null)).toBeNull();
  // Two requests for three reads with an entry: the first two share one, and its failure is not
  // kept. A null entry asks for nothing.
  expect(asked).toEqual(Array(2).fill('data/dezorozer_30m/2027-01-18/index.json'));
});

test("a corrected day has production's other cells, as soon as they can be read", async () => {
  const { fields, asked, answer } = fakeForecast([]);
  const production = entryOf('2027-01-18');
  const entry = { ...production, root: 'corrected', fallback: production };
  const first = fields.loadIndex(entry);
  await answer('corrected/', { cells: [CELL] });
  await answer('data/', new Error('no connection'));
  expect((await first)?.cells).toEqual([CELL]);

  const second = fields.loadIndex(entry);
  await answer('data/', { cells: [CELL, EAST] });
  expect(await second).toMatchObject({
    cells: [CELL, EAST],
    cellRoot: new Map([[EAST, 'data']]),
  });
  await fields.loadIndex(entry);
  // The corrected index is asked for once and production's twice, as its first read failed. The
  // last call finds both parts and asks for nothing.
  expect(asked).toHaveLength(3);
});

test.each([
  [true, 'both', '30 m'],
  [false, 'both', '120 m'],
  [true, 'far', '120 m'],
  [false, 'near', '30 m'],
  [false, 'none', undefined],
])('near enough: %s, a cell with %s is drawn from %s', (isNear, cell, product) => {
  const { fields } = fakeForecast([]);
  const fine = dayIndex('30 m', ['near', 'both'], 1);
  const coarse = dayIndex('120 m', ['far', 'both'], 1);
  expect(fields.pickField(fine, coarse, isNear, cell)?.product).toBe(product);
});

test('a field is read once however many ask, and bound at once from then on', async () => {
  const { S, ts, env, fields, sched, asked, answer } = fakeForecast([CELL]);
  const tile = ts.tile(CELL);
  const ahead = fields.loadField(MONDAY, CELL, { prefetch: true });
  void fields.applyField(tile, MONDAY, null, S.dateGen);
  void fields.applyField(tile, MONDAY, null, S.dateGen);
  const readout = fields.loadField(MONDAY, CELL);
  // Nobody reads ahead any more, but the cell still waits.
  Object.assign(env.prefetch, { gen: 1 });
  // The prefetch compares generations and now counts as given up. The download goes on because
  // loadOnce told the pool of the later callers through nq.join.
  sched.resort();
  await answer(CELL, 7);
  expect(asked).toEqual([`data/dezorozer_30m/2027-01-18/2027011800/cells/${CELL}.nq.gz`]);
  expect(tile.fieldA).toMatchObject({ u16: Uint16Array.of(7), dead: false });
  expect([await ahead, await readout]).toEqual([tile.fieldA, tile.fieldA]);

  const [field] = [tile.fieldA];
  tile.setFields(null, null);
  // The field is still in the cache, so applyField binds it before its first await and the next
  // line needs no answer.
  void fields.applyField(tile, MONDAY, null, S.dateGen);
  expect(tile.fieldA).toBe(field);
});

test('of two quick changes of the day, a cell never shows the older', async () => {
  const { S, ts, fields, answer } = fakeForecast([CELL]);
  const tile = ts.tile(CELL);
  void fields.applyField(tile, MONDAY, null, S.dateGen);
  S.dateGen++;
  void fields.applyField(tile, TUESDAY, null, S.dateGen);
  // Monday's answer is dropped for two reasons: its dateGen has passed, and the second call has
  // put its own request on the tile.
  await answer('2027-01-18', 1);
  expect(tile.fieldA).toBeNull();
  await answer('2027-01-19', 2);
  expect(tile.fieldA?.u16[0]).toBe(2);
});

test('a change needs both days; other layers read the shown one alone', async () => {
  const { S, ts, fields, asked, answer } = fakeForecast([CELL]);
  const tile = ts.tile(CELL);
  S.layer = 'powder';
  void fields.applyField(tile, TUESDAY, MONDAY, S.dateGen);
  await answer('2027-01-19', 2);
  expect(tile.fieldA).toBeNull();
  // The window of the change becomes another while the old base is on its way.
  fields.refields();
  await answer('2027-01-18', 1);
  expect(tile.fieldA).toBeNull();
  // Both fields are in the cache by now, though refields kept the earlier call from binding them.
  // This call binds the pair at once.
  void fields.applyField(tile, TUESDAY, MONDAY, S.dateGen);
  expect([tile.fieldA?.u16[0], tile.fieldB?.u16[0]]).toEqual([2, 1]);

  S.layer = 'snow';
  // Monday is handed over again, but outside the powder layer applyField ignores the base: fieldB
  // becomes null and the count of requests stays at 2.
  await fields.applyField(tile, TUESDAY, MONDAY, S.dateGen);
  expect([tile.fieldA?.u16[0], tile.fieldB, asked.length]).toEqual([2, null, 2]);
  await fields.applyField(tile, null, null, S.dateGen);
  expect([tile.fieldA, tile.fieldWish]).toEqual([null, null]);
});

test("a cell whose file is missing gets the day's other product", async () => {
  const { S, ts, fields, asked, answer } = fakeForecast([CELL]);
  const fine = { ...MONDAY, cellSet: new Set([CELL]) };
  // The coarse index needs a Set of its own. The spread would share the fine one's, and the 404
  // that deletes the cell there would delete it here as well.
  const coarse = { ...fine, product: 'dezorozer_120m', cellSet: new Set([CELL]) };
  void fields.applyField(ts.tile(CELL), fine, null, S.dateGen);
  await answer(CELL, new Error('404 a.nq.gz'));
  expect([asked.at(-1), fields.pickField(fine, coarse, true, CELL)]).toEqual(['plan', coarse]);
});

test('nothing is bound to a cell that has gone, nor a field that the cache has let go', async () => {
  const { S, ts, fields, answer } = fakeForecast([CELL, EAST]);
  const [gone, kept] = [ts.tile(CELL), ts.tile(EAST)];
  void fields.applyField(gone, MONDAY, null, S.dateGen);
  // The download itself succeeds, but the store no longer has this tile under its cell, so
  // applyField lets the field go.
  ts.drop(CELL);
  await answer(CELL, 1);
  expect(gone.fieldA).toBeNull();

  S.layer = 'powder';
  void fields.applyField(kept, TUESDAY, MONDAY, S.dateGen);
  await answer('2027-01-19', 2);
  // Tuesday's field is held by a call that still waits for Monday's. Clearing the cache marks it
  // dead, and a pair with a dead half is not bound.
  S.fields.clear();
  await answer('2027-01-18', 1);
  expect(kept.fieldA).toBeNull();
});

test('a read that its other callers gave up is tried once more, unless the user has left', async () => {
  const { fields, sched, asked, answer } = fakeForecast([]);
  let isWanted = true;
  const first = fields.loadField(MONDAY, CELL, { alive: () => isWanted });
  isWanted = false;
  sched.resort();
  // The scheduler saw false and dropped the read. By the time loadField catches that, the caller
  // answers true again, and so it is tried a second time.
  isWanted = true;
  await answer('nothing', null);
  await answer(CELL, 3);
  expect([(await first).u16[0], asked.length]).toEqual([3, 2]);

  // These reads go ahead of the one for EAST, which is still waiting when the jump comes. Its
  // address is therefore never asked for, and the reason 'jump' rules out a second try.
  for (let n = 0; n < 8; n++) void fields.loadField(TUESDAY, `busy${n}`).catch(() => {});
  const left = fields.loadField(TUESDAY, EAST, { alive: () => true });
  sched.jump();
  await expect(left).rejects.toMatchObject({ stale: true, reason: 'jump' });
  expect(asked.some((url) => url.includes(EAST))).toBe(false);
});

test('the base day lies exactly so many days back, published or not', () => {
  const { S, fields } = fakeForecast([]);
  S.rows = [dayRow('2027-01-17'), dayRow('2027-01-18', { any: false }), dayRow('2027-01-19')];
  // Three days back from index 2 would be row -1. There is none, so prevRowOf gives null and the
  // date reads as undefined.
  const dates = [1, 2, 3].map((days) => fields.prevRowOf(2, days)?.date);
  expect(dates).toEqual(['2027-01-18', '2027-01-17', undefined]);
});

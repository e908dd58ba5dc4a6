import { expect, test } from 'vitest';
import { CELL, EAST, fakeForecast, MONDAY, TUESDAY } from '../../app/days/fake-forecast.ts';
import type { SnowLayer } from '../../core/map-layers.ts';
import type { ProductIndex } from '../../forecast/records.ts';
import { QUALITY_CAPS } from '../quality.ts';
import { dayIndex, squareOfCells } from './fake-plan-map.ts';

test('a field is read once however many ask, and bound at once from then on', async () => {
  const { S, ts, env, sched, asked, answer } = fakeForecast([CELL]);
  const tile = ts.tile(CELL);
  const ahead = env.loadField(MONDAY, CELL, { prefetch: true });
  void env.applyField(tile, MONDAY, null, S.dateGen);
  void env.applyField(tile, MONDAY, null, S.dateGen);
  const readout = env.loadField(MONDAY, CELL);
  // Nobody reads ahead any more, but the cell still waits.
  Object.assign(env.prefetch, { gen: 1 });
  sched.resort();
  await answer(CELL, 7);
  expect(asked).toEqual([`data/dezorozer_30m/2027-01-18/2027011800/cells/${CELL}.nq.gz`]);
  expect(tile.fieldA).toMatchObject({ u16: Uint16Array.of(7) });
  expect([await ahead, await readout]).toEqual([tile.fieldA, tile.fieldA]);

  const [field] = [tile.fieldA];
  tile.setFields(null, null);
  void env.applyField(tile, MONDAY, null, S.dateGen);
  expect(tile.fieldA).toBe(field);
});

test('of two quick changes of the day, a cell never shows the older', async () => {
  const { S, ts, env, answer } = fakeForecast([CELL]);
  const tile = ts.tile(CELL);
  void env.applyField(tile, MONDAY, null, S.dateGen);
  S.dateGen++;
  void env.applyField(tile, TUESDAY, null, S.dateGen);
  await answer('2027-01-18', 1);
  expect(tile.fieldA).toBeNull();
  await answer('2027-01-19', 2);
  expect(tile.fieldA?.u16[0]).toBe(2);
});

test('a change needs both days; other layers read the shown one alone', async () => {
  const { S, ts, env, asked, answer } = fakeForecast([CELL]);
  const tile = ts.tile(CELL);
  S.layer = 'powder';
  void env.applyField(tile, TUESDAY, MONDAY, S.dateGen);
  await answer('2027-01-19', 2);
  expect(tile.fieldA).toBeNull();
  // The window of the change becomes another while the old base is on its way.
  ts.clearFields();
  await answer('2027-01-18', 1);
  expect(tile.fieldA).toBeNull();
  void env.applyField(tile, TUESDAY, MONDAY, S.dateGen);
  expect([tile.fieldA?.u16[0], tile.fieldB?.u16[0]]).toEqual([2, 1]);

  S.layer = 'snow';
  await env.applyField(tile, TUESDAY, MONDAY, S.dateGen);
  expect([tile.fieldA?.u16[0], tile.fieldB, asked.length]).toEqual([2, null, 2]);
  await env.applyField(tile, null, null, S.dateGen);
  expect([tile.fieldA, tile.fieldWish]).toEqual([null, null]);
});

test("a cell whose file is missing gets the day's other product for a minute, then its own again", async () => {
  const { S, ts, env, answer, runtime } = fakeForecast([CELL]);
  const coarse = { ...MONDAY, product: 'dezorozer_120m' };
  S.ix = { fine: MONDAY, coarse, pfine: null, pcoarse: null };
  const tile = ts.tile(CELL);
  const plan = () => {
    const index = env.pickField(MONDAY, coarse, true, CELL);
    void env.applyField(tile, index, null, S.dateGen);
    return index?.product;
  };
  plan();
  await answer('30m', new Error('404 a.nq.gz'));
  await answer('120m', 3);
  expect([tile.fieldA?.u16[0], plan(), env.hasField(MONDAY, CELL)]).toEqual([
    3,
    coarse.product,
    false,
  ]);

  await runtime.advance(60_000);
  expect(plan()).toBe(MONDAY.product);
  expect(tile.fieldA?.u16[0]).toBe(3);
  await answer('30m', 7);
  expect([tile.fieldA?.u16[0], env.hasField(MONDAY, CELL)]).toEqual([7, true]);
});

const LOST = new TypeError('Failed to fetch');
const GONE = new Error('404 a.nq.gz');

test.each([
  ['a link that fails from afar is asked for no 30 m snow', false, [7, 7, 7, LOST], 2],
  ['from afar, no 30 m snow is read beside a day that is gone', false, [7, 7, GONE, GONE], 3],
  ['a file that fails is asked for once, beside one that is gone', true, [LOST, 7, GONE, 7], 4],
])('%s', async (_, isNear, contents, reads) => {
  const { S, ts, env, asked, answer } = fakeForecast([CELL]);
  const [pcoarse, coarse] = [MONDAY, TUESDAY].map((day) => ({ ...day, product: 'coarse_120m' }));
  S.ix = { fine: TUESDAY, coarse, pfine: MONDAY, pcoarse };
  S.layer = 'powder';
  const wished = isNear ? ([TUESDAY, MONDAY] as const) : ([coarse, pcoarse] as const);
  void env.applyField(ts.tile(CELL), ...wished, S.dateGen);
  for (let round = 0; round < 3; round++) {
    for (const [at, { product, date }] of [TUESDAY, coarse, MONDAY, pcoarse].entries()) {
      await answer(`${product}/${date}`, contents[at]);
    }
  }
  expect([asked.length, ts.tile(CELL).fieldA?.u16[0]]).toEqual([reads, 7]);
});

test('nothing is bound to a cell that has gone, nor a field that the cache has let go', async () => {
  const { S, ts, env, answer } = fakeForecast([CELL, EAST]);
  const [gone, kept] = [ts.tile(CELL), ts.tile(EAST)];
  void env.applyField(gone, MONDAY, null, S.dateGen);
  ts.drop(CELL);
  await answer(CELL, 1);
  expect(gone.fieldA).toBeNull();

  S.layer = 'powder';
  void env.applyField(kept, TUESDAY, MONDAY, S.dateGen);
  await answer('2027-01-19', 2);
  S.fields.clear();
  await answer('2027-01-18', 1);
  expect(kept.fieldA).toBeNull();
});

test('a phone shows the change over a whole range, reads no snow twice, and keeps none of other days', async () => {
  const cells = squareOfCells(45);
  const { S, ts, env, asked, answer } = fakeForecast(cells, { quality: QUALITY_CAPS.coarse });
  const [sunday, monday, tuesday] = ['17', '18', '19'].map((day) => ({
    ...dayIndex('dezorozer_120m', cells, 100),
    date: `2027-01-${day}`,
  }));
  const plan = (day: ProductIndex, base: ProductIndex) =>
    Promise.all(cells.map((cell) => env.applyField(ts.tile(cell), day, base, S.dateGen)));

  async function show(layer: SnowLayer, day: ProductIndex, base: ProductIndex) {
    S.layer = layer;
    asked.length = 0;
    // The camera moves on, and a second pass comes before the first has all its snow.
    const passes = [plan(day, base)];
    for (let read = -1; asked.length > read; ) {
      read = asked.length;
      await answer('', 1);
      if (passes.length < 2 && read > cells.length) passes.push(plan(day, base));
    }
    await Promise.all(passes);
    const tiles = [...ts.tiles.values()];
    return {
      reads: asked.length / cells.length,
      depths: tiles.filter(({ fieldA }) => fieldA).length / cells.length,
      changes: tiles.filter(({ change }) => change).length / cells.length,
      kept: S.fields.map.size / cells.length,
    };
  }
  const whole = { depths: 1, changes: 1, kept: 2 };
  expect(await show('powder', tuesday, monday)).toEqual({ reads: 2, ...whole });
  expect(await show('powder', tuesday, monday)).toEqual({ reads: 0, ...whole });
  expect(await show('powder', tuesday, sunday)).toEqual({ reads: 1, ...whole });
  S.dateGen++;
  ts.clearFields();
  expect(await show('powder', monday, sunday)).toEqual({ reads: 1, ...whole });
  expect(await show('off', monday, sunday)).toEqual({ reads: 0, depths: 1, changes: 0, kept: 2 });
  expect(await show('snow', tuesday, sunday)).toEqual({ reads: 1, depths: 1, changes: 0, kept: 1 });
});

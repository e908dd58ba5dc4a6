import { expect, test } from 'vitest';
import {
  CELL,
  dayRow,
  EAST,
  entryOf,
  fakeForecast,
  MONDAY,
  TUESDAY,
} from '../app/days/fake-forecast.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';

test('an index is read once for all who ask, and again after a failure', async () => {
  const { env, asked, answer } = fakeForecast([]);
  const entry = entryOf('2027-01-18');
  const both = Promise.allSettled([env.loadIndex(entry), env.loadIndex(entry)]);
  await answer('index.json', new Error('503'));
  expect(await both).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);

  const again = env.loadIndex(entry);
  await answer('index.json', { product: 'dezorozer_30m', cells: [CELL] });
  expect(await again).toMatchObject({ root: 'data', cellSet: new Set([CELL]), bytes: {} });
  expect(await env.loadIndex(null)).toBeNull();
  expect(asked).toEqual(Array(2).fill('data/dezorozer_30m/2027-01-18/index.json'));
});

test("a corrected day has production's other cells, as soon as they can be read", async () => {
  const { env, asked, answer } = fakeForecast([]);
  const production = entryOf('2027-01-18');
  const entry = { ...production, root: 'corrected', fallback: production };
  const first = env.loadIndex(entry);
  await answer('corrected/', { cells: [CELL] });
  await answer('data/', new Error('no connection'));
  expect((await first)?.cells).toEqual([CELL]);

  const second = env.loadIndex(entry);
  await answer('data/', { cells: [CELL, EAST] });
  expect(await second).toMatchObject({
    cells: [CELL, EAST],
    cellRoot: new Map([[EAST, 'data']]),
  });
  await env.loadIndex(entry);
  expect(asked).toHaveLength(3);
});

test.each([
  [true, 'both', '30 m'],
  [false, 'both', '120 m'],
  [true, 'far', '120 m'],
  [false, 'near', '30 m'],
  [false, 'none', undefined],
])('near enough: %s, a cell with %s is drawn from %s', (isNear, cell, product) => {
  const { env } = fakeForecast([]);
  const fine = dayIndex('30 m', ['near', 'both'], 1);
  const coarse = dayIndex('120 m', ['far', 'both'], 1);
  expect(env.pickField(fine, coarse, isNear, cell)?.product).toBe(product);
});

test('a read that its other callers gave up is tried once more, unless the user has left', async () => {
  const { env, sched, asked, answer } = fakeForecast([]);
  let isWanted = true;
  const first = env.loadField(MONDAY, CELL, { alive: () => isWanted });
  isWanted = false;
  sched.resort();
  isWanted = true;
  await answer('nothing', null);
  await answer(CELL, 3);
  expect([(await first).u16[0], asked.length]).toEqual([3, 2]);

  for (let n = 0; n < 8; n++) void env.loadField(TUESDAY, `busy${n}`).catch(() => {});
  const left = env.loadField(TUESDAY, EAST, { alive: () => true });
  sched.jump();
  await expect(left).rejects.toMatchObject({ stale: true, reason: 'jump' });
  expect(asked.some((url) => url.includes(EAST))).toBe(false);
});

test('the base day lies exactly so many days back, published or not', () => {
  const { S, env } = fakeForecast([]);
  S.rows = [dayRow('2027-01-17'), dayRow('2027-01-18', { any: false }), dayRow('2027-01-19')];
  const dates = [1, 2, 3].map((days) => env.prevRowOf(2, days)?.date);
  expect(dates).toEqual(['2027-01-18', '2027-01-17', undefined]);
});

import { expect, test } from 'vitest';
import { dayRow, fakeForecast } from '../app/days/fake-forecast.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import { halfField } from './fake-field.ts';
import { createSpotChanges } from './spot-change.ts';
import { valueAt } from './spot-reading.ts';

const CELL = 'E0111_N0469';
const BARE = 'E0112_N0469';
const HALF_A_METRE = 0x3800;
const COARSE = 'coarse_120m';

/** A map with 2 m of snow on Thursday, and the days before it still to be read. */
function fake() {
  const forecast = fakeForecast([CELL, BARE]);
  const { S, ts, ctx } = forecast;
  S.rows = [18, 19, 20, 21].map((day) => dayRow(`2027-01-${day}`));
  for (const cell of [CELL, BARE]) ts.tile(cell).setFields(halfField(1, 1, () => 2));
  const state = { refreshes: 0 };
  const changes = createSpotChanges(ctx, () => {
    state.refreshes++;
  });
  const [x, z] = ts.centre(CELL);
  const ask = (at = { x, z, h: 2000 }) => changes.spotChange(valueAt(S, at));
  return { ...forecast, state, ask, at: { x, z, h: 2000 } };
}

const index = dayIndex('dezorozer_30m', [CELL], 100);

test('the change is read once for a spot, and again for another product', async () => {
  const { ask, answer, asked, state, ts } = fake();
  expect(ask()).toBe('loading');
  expect(ask()).toBe('loading');
  await answer('index.json', { ...index, date: '2027-01-18' });
  await answer(`${CELL}.nq`, HALF_A_METRE);
  expect([ask(), state.refreshes, asked.length]).toEqual([{ metres: 1.5, res: '30 m' }, 1, 2]);

  // Another run's snow, which came late: the card tells its depth beside the change.
  ts.tile(CELL).setFields(halfField(1, 1, () => 3));
  expect(ask()).toEqual({ metres: 2.5, res: '30 m' });

  ts.tile(CELL).setFields(halfField(1, 1, () => 1, COARSE));
  expect(ask()).toBe('loading');
  await answer('', null);
  expect(ask()).toEqual({ metres: 0.5, res: '120 m' });
});

test('a failed read is asked again when its pause ends, without anybody doing anything', async () => {
  const { ask, answer, asked, state, runtime } = fake();
  ask();
  await answer('index.json', new Error('503'));
  expect([ask(), asked.length, state.refreshes]).toEqual(['loading', 1, 0]);
  await runtime.advance(15_100);
  expect(state.refreshes).toBe(1);
  ask();
  expect(asked.length).toBe(2);
});

test('without a network it says so, until one is back', async () => {
  const { ask, answer, state, runtime } = fake();
  ask();
  await answer('index.json', new TypeError('Failed to fetch'));
  expect([ask(), state.refreshes]).toEqual(['no connection', 1]);
  await runtime.advance(15_100);
  expect(ask()).toBe('no connection');
  await answer('index.json', { ...index, date: '2027-01-18' });
  await answer(`${CELL}.nq`, HALF_A_METRE);
  expect(ask()).toEqual({ metres: 1.5, res: '30 m' });
});

test('a base day without the cell has no data, and no day before the first is read', async () => {
  const { ask, answer, asked, S, ts } = fake();
  const [x, z] = ts.centre(BARE);
  const bare = { x, z, h: 1000 };
  ask(bare);
  await answer('index.json', index);
  expect(ask(bare)).toMatchObject({ metres: Number.NaN });
  S.since = 4;
  expect(ask()).toBe('not published');
  expect(asked).toHaveLength(1);
});

test('a base day whose files are missing is not published, until they are there', async () => {
  const { ask, answer, asked, state, runtime } = fake();
  ask();
  await answer('index.json', Object.assign(new Error('HTTP 404'), { status: 404 }));
  expect([ask(), asked.length, state.refreshes]).toEqual(['not published', 1, 1]);
  await runtime.advance(60_100);
  expect([state.refreshes, ask(), asked.length]).toEqual([2, 'not published', 2]);
});

test.each([
  ['2027-01-20', 'no connection'],
  ['2027-01-21', { metres: Number.NaN }],
])(
  'once the list of corrected snow of %s can be read, the change is told',
  async (lost, meanwhile) => {
    const { S, ts, env, ask, answer, runtime } = fake();
    S.since = 1;
    S.rows = S.rows.map(({ date, fine: fallback }) =>
      dayRow(date, { fine: { ...fallback!, root: 'corrected', fallback } }),
    );
    const told: unknown[] = [];
    for (const error of [new TypeError('Failed to fetch'), null]) {
      const list = env.loadIndex(S.rows[3].fine);
      const serve = async () => {
        if (error) await answer(`corrected/dezorozer_30m/${lost}`, error);
        for (const date of ['2027-01-20', '2027-01-21']) {
          await answer(`${date}/index.json`, { ...index, date });
        }
        await answer('corrected/dezorozer_30m/2027-01-20', HALF_A_METRE);
        await answer('.nq', 0x4000);
      };
      await serve();
      void env.applyField(ts.tile(CELL), await list, null, S.dateGen);
      await serve();
      ask();
      await serve();
      told.push(ask());
      await runtime.advance(15_100);
    }
    expect(told).toMatchObject([meanwhile, { metres: 1.5 }]);
  },
);

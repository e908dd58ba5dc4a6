/*
 * Drives createSpotSnow with a fake forecast whose requests stay open until the test answers them.
 * The snow is told by what `at` returns, while `landed` only counts the hints to ask again. Steps
 * of the clock just past 15 and 60 seconds make a failed read and a missing file due again.
 */
import { expect, test } from 'vitest';
import { dayRow, fakeForecast } from '../app/days/fake-forecast.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import { halfField } from './fake-field.ts';
import { createSpotSnow } from './spot-snow.ts';

const NEAR = 'E0111_N0469';
const FAR = 'E0113_N0469';
const LATE = 'E0114_N0469';
const BARE = 'E0115_N0469';
const HALF_A_METRE = 0x3800;

test('snow that the map does not hold is read for the cell of the spot, again after a failure', async () => {
  const { S, ts, ctx, asked, answer, runtime } = fakeForecast([NEAR]);
  S.rows = [dayRow('2027-01-21')];
  S.dateIdx = 0;
  let landed = 0;
  let isFar = false;
  const map = { ovShowing: () => isFar };
  const snow = createSpotSnow({ ...ctx, map } as never, () => landed++);
  const at = (cell: string) => {
    const [x, z] = ts.centre(cell);
    return snow.at({ x, z });
  };
  // The second call finds the first read still pending, so one request goes out.
  expect([at(FAR), at(FAR), asked.length]).toEqual(['loading', 'loading', 1]);
  await answer('index.json', new Error('503'));
  await runtime.advance(15_100);
  // A 503 is not taken for a lost link, so the failure itself lands nothing: the one landing is
  // the retry timer's. This call of `at` then sends the second request.
  expect([landed, at(FAR), asked.length]).toEqual([1, 'loading', 2]);
  await answer('index.json', {
    ...dayIndex('dezorozer_30m', [NEAR, FAR, LATE], 100),
    date: '2027-01-21',
  });
  await answer(`${FAR}.nq`, HALF_A_METRE);
  expect(at(FAR)).toMatchObject({ depth: 0.5, cell: FAR });

  expect(at(BARE)).toBe('loading');
  await runtime.advance(0);
  // The index that was read doesn't list the cell, so null comes without a request: two for the
  // index and one for FAR's file make three.
  expect([at(BARE), asked.length]).toEqual([null, 3]);

  // Its file follows the index.
  expect(at(LATE)).toBe('loading');
  await runtime.advance(0);
  await answer(`${LATE}.nq`, new Error('404 a.nq.gz'));
  expect([at(LATE), landed]).toEqual([null, 4]);
  await runtime.advance(60_100);
  // The timer for the missing file lands the fifth time. The call starts a new read, but the old
  // answer, null, stands until that settles.
  expect([landed, at(LATE)]).toEqual([5, null]);
  await runtime.advance(0);
  await answer(`${LATE}.nq`, HALF_A_METRE);
  expect(at(LATE)).toMatchObject({ depth: 0.5 });

  // The map fills a cell that it holds, unless it shows the whole range.
  ts.tile(NEAR);
  const before = asked.length;
  expect([at(NEAR), asked.length]).toEqual(['loading', before]);
  isFar = true;
  at(NEAR);
  await runtime.advance(0);
  await answer(`${NEAR}.nq`, HALF_A_METRE);
  expect(at(NEAR)).toMatchObject({ depth: 0.5 });
});

test('without a link, snow that the map still waits for is read for the spot, which says that there is none', async () => {
  const { S, ts, ctx, answer, runtime } = fakeForecast([NEAR]);
  S.rows = [dayRow('2027-01-21')];
  S.dateIdx = 0;
  // Offline, `at` doesn't wait for the map's own read; otherwise it would say 'loading' here and
  // request nothing.
  S.offline = true;
  ts.tile(NEAR);
  let landed = 0;
  const snow = createSpotSnow({ ...ctx, map: { ovShowing: () => false } } as never, () => landed++);
  const [x, z] = ts.centre(NEAR);
  const at = () => snow.at({ x, z });
  expect(at()).toBe('loading');
  await answer('index.json', new TypeError('Failed to fetch'));
  // Unlike the 503, a lost link lands at once, before the retry is due.
  expect([at(), landed]).toEqual(['no connection', 1]);
  await runtime.advance(15_100);
  expect([at(), landed]).toEqual(['no connection', 2]);
  await answer('index.json', { ...dayIndex('dezorozer_30m', [NEAR], 100), date: '2027-01-21' });
  await answer(`${NEAR}.nq`, HALF_A_METRE);
  expect(at()).toMatchObject({ depth: 0.5 });
});

test('where the map shows a coarser forecast from afar, the spot tells the finest one as soon as that can be read', async () => {
  const { S, ts, ctx, answer, runtime } = fakeForecast([NEAR]);
  S.rows = [dayRow('2027-01-21')];
  S.dateIdx = 0;
  const index = { ...dayIndex('dezorozer_30m', [NEAR], 100), date: '2027-01-21' };
  // `at` looks past the coarse depth of 1 because this fine index lists the cell; until the read
  // succeeds, that depth stands.
  S.ix = { fine: index, coarse: null, pfine: null, pcoarse: null };
  ts.tile(NEAR)!.fieldA = halfField(1, 1, () => 1, 'coarse_120m');
  const map = { ovShowing: () => false };
  const snow = createSpotSnow({ ...ctx, map } as never, () => {});
  const [x, z] = ts.centre(NEAR);
  const at = () => snow.at({ x, z });
  expect(at()).toMatchObject({ depth: 1 });
  await answer('index.json', new TypeError('Failed to fetch'));
  expect(at()).toMatchObject({ depth: 1 });
  await runtime.advance(15_100);
  at();
  await answer('index.json', index);
  await answer(`${NEAR}.nq`, HALF_A_METRE);
  expect(at()).toMatchObject({ depth: 0.5 });
});

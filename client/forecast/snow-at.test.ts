import { expect, test, vi } from 'vitest';
import { dayRow, entryOf, fakeForecast } from '../app/days/fake-forecast.ts';
import type { LonLat } from '../geo/lon-lat.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import { depthSeries, readCell } from './snow-at.ts';

const CELL = 'E0111_N0469';
const [HERE, BARE]: LonLat[] = [
  [11.15, 46.95],
  [11.25, 46.95],
];

test.each([
  [4, 150],
  [5, Number.NaN],
])('one of %i places with snow stands for %d cm', async (count, depth) => {
  const { env, S, answer } = fakeForecast([]);
  S.rows = [dayRow('2027-01-19')];
  const places = [HERE, ...Array<LonLat>(count - 1).fill(BARE)];
  const series = depthSeries(env, places, ['2027-01-19', '2026-07-01']);
  await answer('index.json', dayIndex('dezorozer_30m', [CELL], 100));
  await answer(`${CELL}.nq`, 0x3e00);
  expect(await series).toEqual([depth, Number.NaN]);
});

test('a series is plain throughout while stations have not corrected its last day', async () => {
  const { env, S, asked } = fakeForecast([]);
  const [day, next] = ['2027-01-19', '2027-01-20'];
  const corrected = { ...entryOf(day), root: 'corrected' };
  S.rows = [
    dayRow(day, { fine: corrected, fineSt: corrected, fineProd: entryOf(day) }),
    dayRow(next, { fineProd: entryOf(next) }),
  ];
  void depthSeries(env, [HERE], [day, next]);
  expect(asked).toEqual([`data/${entryOf(day).path}/index.json`]);
});

test('a series leaves out a day whose snow alone has the corrections of stations', async () => {
  const { env, S } = fakeForecast([]);
  const days = ['2027-01-18', '2027-01-19', '2027-01-20'];
  S.rows = days.map((date) => dayRow(date));
  const index = dayIndex('dezorozer_30m', [CELL], 100);
  env.loadIndex = async (entry) => ({ ...index, run: entry!.run });
  env.loadField = async ({ run }) => {
    const isCorrected = run === '2027011900';
    const u16 = Uint16Array.of(isCorrected ? 0x3c00 : 0x4000);
    return { u16, w: 1, h: 1, product: '', stats: null, isCorrected };
  };
  const series = await depthSeries(env, [HERE], days);
  expect(series).toEqual([200, Number.NaN, 200]);
});

test('where the snow in 30 m cannot be read, that in 120 m stands in for a while', async () => {
  const row = dayRow('2027-01-19', { coarse: entryOf('2027-01-19', 'coarse_120m') });
  const field = { u16: Uint16Array.of(0x3c00), w: 1, h: 1, product: 'coarse_120m', stats: null };
  const reads = {
    loadIndex: async () => dayIndex('any', [CELL], 100),
    loadField: vi.fn(async () => field).mockRejectedValueOnce(new TypeError('Failed to fetch')),
  };
  const snow = await readCell(reads as never, row, CELL);
  expect(snow).toMatchObject({ isPublished: true, field, isMissing: true });
});

import { expect, test } from 'vitest';
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import { createEndsLevels } from './ends-level.ts';

const ring: [number, number][] = [
  [10, 47],
  [11, 47],
  [11, 48],
  [10, 48],
];
const regions = indexRegions({
  features: [{ id: 'R', geometry: { type: 'Polygon', coordinates: [ring] } }],
});

const issueOf = (want: string, high: number) => ({
  state: { want },
  regions,
  period: 'morning',
  other: null,
  foreignHost: '',
  hasEnded: () => false,
  daily: {
    regions: { R: 0 },
    coverage: { A: { status: 'ok' } },
    bulletins: [
      {
        src: 'A',
        danger: {
          all_day: [
            { lvl: high, lo: 2000 },
            { lvl: 1, hi: 2000 },
          ],
        },
      },
    ],
  },
});

test('a list has the level of its own day and of the newest issue, and the highest where no height is known', async () => {
  const [day, next] = ['2027-01-21', '2027-01-22'];
  let issue = issueOf(day, 3);
  let news: Parameters<ShownBulletin['listen']>[0] = () => {};
  const listen = (heard: typeof news) => {
    news = heard;
    return () => {};
  };
  const bulletin = { issue: () => issue, listen } as unknown as ShownBulletin;
  const ends = createEndsLevels(async () => bulletin);
  await new Promise<void>((heard) => ends.followBulletin(heard));
  const tour = {};
  const summit = [{ lon: 10.5, lat: 47.5, heightM: null }];
  const level = (date: string) => ends.dangerAtEnds(date, tour, () => summit).level;
  expect([level(day), level(next)]).toEqual([3, 0]);
  issue = issueOf(day, 4);
  news('issue');
  expect(level(day)).toBe(4);
  issue = { ...issue, hasEnded: () => true };
  news('issue');
  expect(ends.dangerAtEnds(day, tour, () => summit).hasEnded).toBe(true);
});

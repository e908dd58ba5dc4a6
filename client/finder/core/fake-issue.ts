// A bulletin for tests of the tours' dangers: one region, from 10 to 11 degrees east and 47 to 48 north.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';

const OUTLINE: [number, number][] = [
  [10, 47],
  [11, 47],
  [11, 48],
  [10, 48],
];
const regions = indexRegions({
  features: [{ id: 'R', geometry: { type: 'Polygon', coordinates: [OUTLINE] } }],
});

type Rating = NonNullable<NonNullable<Bulletin['danger']>['all_day']>[number];

export const fakeIssue = (day: string, ratings: Rating[], outlook?: true) => ({
  state: { want: day, day },
  regions,
  period: 'morning',
  other: null,
  foreignHost: '',
  hasEnded: () => false,
  daily: {
    regions: { R: 0 },
    coverage: { A: { status: 'ok' } },
    bulletins: [{ src: 'A', outlook, danger: { all_day: ratings } }],
  },
});

/** Has the issue that `issue` gives at the time. */
export const fakeBulletin = (
  issue: () => ReturnType<typeof fakeIssue>,
  listen: ShownBulletin['listen'] = () => () => {},
): ShownBulletin => {
  const days = { wantedDay: () => issue().state.want, today: () => issue().state.want };
  return { issue, days, standing: () => 'held', listen } as unknown as ShownBulletin;
};

import { expect, test } from 'vitest';
import type { RegionRecord } from '../danger/region-index.ts';
import type { AvalancheDayFile, Bulletin } from '../day-file.ts';
import { type CoarseInputs, type CoarseReading, coarseAvalancheAt } from './coarse-reading.ts';

type Headline = { readonly hl: string | null };

const region: RegionRecord = { id: 'here', props: {}, bbox: [10, 47, 11, 48], rings: [] };

const dayOf = (bulletin: Partial<Bulletin>, status = 'ok'): AvalancheDayFile => ({
  day: '2027-01-20',
  regions: { here: 0 },
  bulletins: [{ src: 'a', max: 3, ...bulletin }],
  coverage: { a: { status } },
});

const banded = dayOf({
  problems: [
    { type: 'wind_slab', asp: ['E'], lo: 'treeline' },
    { type: 'wet_snow', hi: 2000 },
  ],
  danger: {
    all_day: [
      { lvl: 3, sub: '-', lo: 2000 },
      { lvl: 2, hi: 2000 },
    ],
  },
});
const valid = { valid: true, loading: false };

const read = (more: CoarseInputs<Headline>): CoarseReading<Headline> =>
  coarseAvalancheAt({ daily: banded, state: valid, region, z: 2400, ...more });

test.each<[string, CoarseInputs<Headline>, string]>([
  ['while the day is read', { daily: null, state: { valid: false, loading: true } }, 'loading'],
  ['while the outlines are read', { region: null, loadingRegions: true }, 'loading'],
  ['while a new read has the old file', { state: { valid: false, loading: true } }, 'bulletin'],
  ['on a day without a valid issue', { state: { valid: false, loading: false } }, 'novalid'],
  ['on a day that rates nothing', { summary: { terrainOnly: true } }, 'novalid'],
  ['outside every region', { region: null }, 'placeholder'],
  ['with a service that did not answer', { daily: dayOf({}, 'timeout') }, 'placeholder'],
  ['with an empty bulletin', { daily: dayOf({ max: 0 }) }, 'placeholder'],
  [
    'with nothing but a headline',
    { daily: dayOf({ max: 0 }), overviewFor: () => ({ hl: 'Wenig Schnee' }) },
    'bulletin',
  ],
])('%s', (_, more, mode) => {
  expect(read(more).mode).toBe(mode);
});

test.each<[string, CoarseInputs<Headline>, number | null, string]>([
  ['the band at its height', {}, 3, '-'],
  ['none where the height is unknown', { z: Number.NaN }, null, ''],
  [
    "that above the region's own treeline",
    {
      ...{ z: 2000, treeline: 2050 },
      daily: dayOf({
        danger: {
          all_day: [
            { lvl: 3, lo: 'treeline' },
            { lvl: 1, hi: 'treeline' },
          ],
        },
      }),
    },
    1,
    '',
  ],
  [
    'that of the afternoon where the morning has none',
    { daily: dayOf({ danger: { later: [{ lvl: 3 }] } }), period: 'morning' },
    3,
    '',
  ],
])('the level is %s', (_, more, level, sub) => {
  expect(read(more)).toMatchObject({ mode: 'bulletin', level, sub });
});

test('statements are asked about the height and the aspect alone, so the treeline leaves them open', () => {
  const slope = (slope_deg: number) =>
    read({ slopeAspect: { slope_deg, aspect_deg: 92 }, period: 'morning' });
  expect(slope(5)).toMatchObject({
    aspect: 'E',
    says: {
      site: {
        region: 'here',
        z: 2400,
        mask: 4,
        treeline: null,
        period: 'earlier',
        day: '2027-01-20',
      },
      lines: [{ state: 'unresolved', check: [{ dim: 'elevation' }] }],
      every: [{}, { state: 'outside' }],
      version: 'v1',
      read: false,
      region: { title: 'Danger level 3- (considerable) above 2,000 m, 2 (moderate) below' },
    },
  });
  expect(slope(4.9)).toMatchObject({ aspect: null, says: { site: { mask: null } } });
  expect(read({ z: null })).toMatchObject({ mode: 'bulletin', says: null });
});

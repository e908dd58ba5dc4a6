import { expect, test } from 'vitest';
import { maskOfBearings } from '../aspects.ts';
import { CONDITIONS_V2 } from '../conditions/document.ts';
import { signed } from '../danger/level-here.ts';
import type { RegionRecord } from '../danger/region-index.ts';
import type { AvalancheDayFile, Bulletin, ConditionsRule } from '../day-file.ts';
import { readDayFile } from '../read-files.ts';
import type { StatementExplanation } from '../statement.ts';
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
type State = CoarseInputs<Headline>['state'];
const state = (more: Partial<State> = {}): State => ({
  kind: 'official',
  valid: true,
  paint: true,
  loading: false,
  ...more,
});
const unread = state({ valid: false, paint: false });

type Asked = Partial<CoarseInputs<Headline>>;

const read = (more: Asked): CoarseReading<Headline> =>
  coarseAvalancheAt({
    daily: banded,
    period: 'morning',
    state: state(),
    region,
    z: 2400,
    treeline: 1900,
    ...more,
  });

test.each<[string, Asked, string]>([
  ['while the day is read', { daily: null, state: { ...unread, loading: true } }, 'loading'],
  ['while the outlines are read', { region: null, loadingRegions: true }, 'loading'],
  ['while a new read has the old file', { state: { ...unread, loading: true } }, 'bulletin'],
  ['on a day without a valid issue', { state: unread }, 'novalid'],
  ['on a day that rates nothing', { state: state({ kind: 'nobulletin' }) }, 'novalid'],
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

test.each<[string, Asked, string]>([
  ['the band at its height', {}, '3-'],
  ["the region's highest where the height is unknown", { z: Number.NaN }, '3-'],
  [
    "that above the region's own treeline",
    {
      z: 1890,
      treeline: 2050,
      daily: dayOf({
        danger: {
          all_day: [
            { lvl: 3, lo: 'treeline' },
            { lvl: 1, hi: 'treeline' },
          ],
        },
      }),
    },
    '1',
  ],
  [
    'that of the afternoon where the morning has none',
    { daily: dayOf({ danger: { later: [{ lvl: 3 }] } }) },
    '3',
  ],
])('the level is %s', (_, more, level) => {
  const reading = read(more);
  const levels = reading.mode === 'bulletin' ? reading.levels : [];
  expect(levels.map(signed)).toEqual([level]);
});

test('statements are asked about the height and the aspect alone, so the treeline leaves them open', () => {
  const slope = (slope_deg: number) => read({ slopeAspect: { slope_deg, aspect_deg: 92 } });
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
    },
    summary: { title: 'Danger level 3- (considerable) above 2,000 m, 2 (moderate) below' },
  });
  expect(slope(4.9)).toMatchObject({ aspect: null, says: { site: { mask: null } } });
});

/** Dry in the morning, wet in the afternoon. */
const rising = dayOf({
  danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 4 }] },
  problems: [
    { type: 'wind_slab', asp: ['W'], lo: 2200 },
    { type: 'wet_snow', per: 'later', asp: ['S'], hi: 2600 },
  ],
});
const SOUTH = { slope_deg: 36, aspect_deg: 180 };

test.each([
  ['morning', ['2 morning', '4 afternoon'], [], ['wet_snow']],
  ['afternoon', ['4 afternoon'], ['wet_snow'], []],
] as const)(
  'read for the %s, a slope is also told what the other half brings',
  (period, levels, now, then) => {
    const halves = (['morning', 'afternoon'] as const).map((half) => ({
      period: half,
      daily: rising,
    }));
    const other = halves.find((half) => half.period !== period);
    const reading = read({ daily: rising, period, other, slopeAspect: SOUTH });
    if (reading.mode !== 'bulletin') throw new Error(reading.mode);
    const types = (lines: readonly StatementExplanation[] = []) =>
      lines.map(({ rule }) => rule.type);
    expect(reading.levels.map(({ level, half }) => `${level} ${half}`)).toEqual(levels);
    expect(types(reading.says?.lines)).toEqual(now);
    expect(types(reading.says?.otherHalf?.lines)).toEqual(then);
    expect(reading.summary?.title).toMatch(/morning: 2.*afternoon: 4/);
    // An earlier issue that ends at noon says nothing of the afternoon.
    const ended = other && { ...other, daily: { ...rising, regions: {} } };
    expect(read({ daily: rising, period, other: ended })).toMatchObject({
      levels: [{ half: null }],
    });
  },
);

test.each([
  ['the very spot', 270, 1, 'facing W'],
  ['the steep ground around', 180, 64, 'W slopes nearby'],
])('a warning holds by the aspect of %s', (_, aspect_deg, mask, words) => {
  const treeline = { z: 1900, source: 'regional', band: 150 } as const;
  const around = { mask, msa: 38, treeline };
  const reading = read({ daily: rising, slopeAspect: { slope_deg: 31, aspect_deg }, around });
  const [line] = (reading.mode === 'bulletin' && reading.says?.lines) || [];
  expect(line?.brief).toContain(words);
});

const FOREST_EDGE = { z: 2200, source: 'forest', band: 100 } as const;

test.each<[string, number, number, Partial<ConditionsRule>, string]>([
  ['a NW slope', 36, 315, { sun: 'shady' }, 'facing NW'],
  ['an E slope', 36, 90, { sun: 'shady' }, 'facing E'],
  ['an E slope', 36, 90, { sun: 'sunny' }, 'facing E'],
  ['a flat col', 0, 0, { sun: 'shady' }, 'N slopes nearby'],
  ['a flat col', 0, 0, { sun: 'sunny' }, 'SE to SW slopes nearby'],
  ['a clearing high in a forest', 36, 0, { below_m: 'treeline' }, '2,400 m'],
])(
  '%s has what the text says of such ground, at any hour',
  (_, slope_deg, aspect_deg, where, words) => {
    const pub = '2027-01-19T16:00:00Z';
    const rules = [{ event: 'release_possible', problem: 'wet_snow', ...where }];
    const conditions = {
      schema: CONDITIONS_V2,
      regions: { here: 0 },
      vectors: [{ src: 'a', pub, rules }],
    };
    const daily = dayOf({ pub });
    const mask = maskOfBearings(slope_deg ? [aspect_deg] : [0, 135, 180, 225]);
    const around = { mask, msa: 38, treeline: FOREST_EDGE };
    const halves = [
      { daily, period: 'morning' },
      { daily, period: 'afternoon' },
    ] as const;
    for (const [half, other] of [halves, halves.toReversed()]) {
      const slopeAspect = { slope_deg, aspect_deg };
      const reading = read({ ...half, other, conditions, slopeAspect, around, treeline: 2600 });
      const says = reading.mode === 'bulletin' ? reading.says : null;
      expect(says?.lines.map(({ state, brief }) => `${state}: ${brief}`)).toEqual([
        expect.stringMatching(`^applies: .*here: ${words}\\)`),
      ]);
      expect(says?.otherHalf?.lines).toEqual([]);
    }
  },
);

test.each([
  ['where it is greatest', ['W', 'NW', 'N', 'NE', 'E'], ['Avalanche danger', 'caution']],
  ['of the whole region', undefined, ['No distinct avalanche problem', 'info']],
])('danger without a distinct problem is a warning %s', (_, asp, [words, kind]) => {
  const zone = { type: 'no_distinct_avalanche_problem', lvl: 2, asp, ...(asp && { lo: 2400 }) };
  const daily = readDayFile(dayOf({ max: 2, problems: [zone] }));
  const reading = read({ daily, z: 2600, slopeAspect: { slope_deg: 36, aspect_deg: 0 } });
  if (reading.mode !== 'bulletin') throw new Error(reading.mode);
  expect(reading.says?.lines).toMatchObject([{ state: 'applies', kind }]);
  const told = [reading.says?.lines[0].brief, reading.summary?.lines[0]];
  expect(told).toEqual([expect.stringContaining(words), expect.stringContaining(words)]);
});

import { expect, test } from 'vitest';
import { forPeriod, levelAtZ, vectorOf } from '../conditions/vector.ts';
import type { AvalancheDayFile, Bulletin } from '../day-file.ts';
import { climbMask, type LineSamples, lineDanger } from './line-danger.ts';
import { dangerAt, levelAt, levelsOfDay } from './point-danger.ts';
import { indexRegions } from './region-index.ts';

const region = (id: string, w: number, tl?: number) => ({
  id,
  properties: { tl },
  geometry: {
    type: 'Polygon' as const,
    coordinates: [
      [
        [w, 47],
        [w + 1, 47],
        [w + 1, 48],
        [w, 48],
        [w, 47],
      ],
    ],
  },
});

const index = indexRegions({
  features: [
    region('split', 10),
    region('forest', 11, 2050),
    region('silent', 12),
    region('bare', 13),
    region('early', 14),
  ],
});

const daily: AvalancheDayFile = {
  day: '2027-01-20',
  regions: { split: 0, forest: 1, silent: 2, early: 3 },
  coverage: { ok: { status: 'ok' }, late: { status: 'timeout' } },
  sources: { ok: { links: { en: 'https://bulletin.example/{day}' } } },
  bulletins: [
    {
      src: 'ok',
      max: 3,
      danger: {
        earlier: [{ lvl: 2 }],
        later: [
          { lvl: 3, lo: 2000 },
          { lvl: 2, hi: 2000 },
        ],
      },
      problems: [
        { type: 'wet_snow', per: 'later', asp: ['S', 'SE'], lo: 2000 },
        { type: 'wind_slab', per: 'all_day', lo: 2400 },
      ],
    },
    {
      src: 'ok',
      danger: {
        all_day: [
          { lvl: 3, sub: '+', lo: 'treeline' },
          { lvl: 1, hi: 'treeline' },
        ],
      },
    },
    { src: 'late', danger: { all_day: [{ lvl: 1 }] } },
    { src: 'ok', danger: { all_day: [{ lvl: 0 }] } },
  ],
};

const at = (lon: number, elev?: number, aspect?: number) => ({ lon, lat: 47.5, elev, aspect });

test.each([
  ['at a lower bound, in the afternoon', at(10.5, 2000), 'afternoon', 'ok', 3],
  ['just under it', at(10.5, 1999.9), 'later', 'ok', 2],
  ['in the morning, whatever its height', at(10.5), 'morning', 'ok', 2],
  ['the worse half of a day, when none is asked', at(10.5, 2000), null, 'ok', 3],
  ['a half that needs the height', at(10.5), null, 'need-elev', null],
  ["just under the region's own treeline", at(11.5, 1900), 'morning', 'ok', 3],
  ['well under it', at(11.5, 1890), 'morning', 'ok', 1],
  ['of a service that did not answer', at(12.5, 2000), 'morning', 'no-bulletin', null],
  ['that no bulletin rates', at(13.5, 2000), 'morning', 'no-bulletin', null],
  ['of a service that rates nothing yet', at(14.5, 2000), 'morning', 'no-bulletin', null],
  ['beside a region, where outlines leave a gap', at(9.9995, 2000), 'morning', 'ok', 2],
  ['beside one with a higher level', at(10.9995, 2100), 'morning', 'ok', 3],
  ['outside every region', at(15.5, 2000), 'morning', 'outside', null],
])('the level %s', (_, place, period, status, level) => {
  expect(dangerAt(daily, index, place, { period })).toMatchObject({ status, level });
});

test('without a file nothing is rated', () => {
  expect(dangerAt(null, index, at(10.5, 2000)).status).toBe('no-bulletin');
});

test('a place tells what its level rests on', () => {
  expect(dangerAt(daily, index, at(11.5, 2100), { treeline: 2100 })).toMatchObject({
    level: 3,
    sub: '+',
    band: { lo: 'treeline', hi: null },
    treeline: 2100,
    link: 'https://bulletin.example/2027-01-20',
  });
});

test.each([
  ['morning', 180, 2500, ['wind_slab']],
  ['afternoon', 180, 2500, ['wet_snow', 'wind_slab']],
  ['afternoon', 0, 2500, ['wind_slab']],
  ['afternoon', undefined, 2300, ['wet_snow']],
  ['afternoon', 180, undefined, []],
])('in the %s, facing %s at %s m, the problems are %j', (period, aspect, elev, zones) => {
  const danger = dangerAt(daily, index, at(10.5, elev, aspect), { period });
  const problems = 'problems' in danger ? danger.problems : [];
  expect(problems.filter(({ inZone }) => inZone).map(({ type }) => type)).toEqual(zones);
});

test.each<[string, Bulletin['danger'], Bulletin['problems'], number | null]>([
  ['the highest of two bands that hold it', { all_day: [{ lvl: 2 }, { lvl: 3, lo: 2200 }] }, [], 3],
  [
    "the region's highest where no band does",
    {
      all_day: [
        { lvl: 2, lo: 2600 },
        { lvl: 4, hi: 1500 },
      ],
    },
    [],
    4,
  ],
  [
    'that of the whole day beside its half',
    { all_day: [{ lvl: 3 }], earlier: [{ lvl: 2 }] },
    [],
    3,
  ],
  [
    'that of a problem which is rated by itself',
    { all_day: [{ lvl: 2 }] },
    [
      { lvl: 3, lo: 2400 },
      { lvl: 4, lo: 2600 },
    ],
    3,
  ],
  [
    'that of the other half where this one has none',
    { later: [{ lvl: 3 }] },
    [{ lvl: 4, per: 'later', lo: 2400 }],
    4,
  ],
])('at 2,500 m the level is %s', (_, danger, problems, level) => {
  const bulletin: Bulletin = { src: 'ok', danger, problems };
  expect(levelAt(bulletin, 2500, { period: 'morning', treeline: 1900 }).level).toBe(level);
  expect(levelAtZ(forPeriod(vectorOf(bulletin), 'morning'), 2500, 1900)).toBe(level);
});

test('the other half of the day is told where it is worse, and only there, in the order of the day', () => {
  const split: Bulletin = {
    src: 'ok',
    danger: {
      earlier: [{ lvl: 2 }],
      later: [
        { lvl: 4, hi: 2400 },
        { lvl: 2, lo: 2400 },
      ],
    },
  };
  const levelsAt = (zM: number, period: 'morning' | 'afternoon') =>
    levelsOfDay(split, split, zM, { period, treeline: 1900 });
  const morning = { half: 'morning', level: 2 };
  const afternoon = { half: 'afternoon', level: 4 };
  expect(levelsAt(2000, 'morning')).toEqual([morning, afternoon]);
  expect(levelsAt(Number.NaN, 'morning')).toEqual([morning, afternoon]);
  expect(levelsAt(2000, 'afternoon')).toEqual([afternoon]);
  expect(levelsAt(2500, 'morning')).toEqual([{ ...morning, half: null }]);
});

/** Climbs in the split region, 100 m a step, and ends outside all regions. */
const climb: LineSamples = {
  lon: [10.5, 10.5, 10.5, 16],
  lat: [47.5, 47.5, 47.5, 47.5],
  h: [1900, 1960, 2060, null],
  aspect: [180, 180, 180, null],
  s: [0, 100, 200, 300],
};

test('a line is shared out by the half of each step to its ends', () => {
  const line = lineDanger(daily, index, climb, { period: 'afternoon' });
  expect(line).toMatchObject({
    total: 300,
    rated: 250,
    byLevel: [0, 0, 150, 100, 0, 0],
    unrated: { outside: 50 },
    maxLevel: 3,
    regions: ['split'],
    core: { m: 100, share: 0.4, aspects: ['S'] },
    dominant: { level: 3, share: 0.4, lo: 2060, hi: 2060 },
  });
  const level2 = lineDanger(daily, index, climb, { period: 'afternoon', minShare: 0.5 });
  expect(level2.dominant).toMatchObject({ level: 2, share: 0.6, lo: 1900, hi: 1960 });
});

test('no share lies in the core zone where a preview has no zones for the rest', () => {
  const [split, { problems: _, ...forest }, ...others] = daily.bulletins!;
  const preview = {
    ...daily,
    bulletins: [split, { ...forest, outlook: true as const }, ...others],
  };
  const line = { ...climb, lon: [10.5, 10.5, 10.5, 11.5], h: [2060, 2060, 2060, 2060] };
  const shareOn = (day: AvalancheDayFile) =>
    lineDanger(day, index, line, { period: 'afternoon' }).core.share;
  expect([shareOn(daily) > 0.5, shareOn(preview)]).toEqual([true, 0]);
});

test('beside a region with a higher level, a line keeps the problems and the name of its own', () => {
  const beside = { lon: [10.9995, 10.9995], lat: [47.5, 47.501], h: [2500, 2500] };
  const line = lineDanger(daily, index, beside, { period: 'morning' });
  expect(line).toMatchObject({ maxLevel: 3, regions: ['split', 'forest'], core: { share: 1 } });
});

test('where the climb alone counts, the way down says nothing of the heights at a level', () => {
  const tour: LineSamples = {
    lon: [10.5, 10.5, 10.5, 10.5],
    lat: [47.5, 47.5, 47.5, 47.5],
    h: [1950, 1990, 1700, 1500],
    s: [0, 100, 200, 300],
  };
  const up = lineDanger(daily, index, tour, { period: 'afternoon', keep: climbMask(tour.h!) });
  expect(up.dominant).toMatchObject({ level: 2, share: 1, lo: 1950, hi: 1990 });
});

test('a descent has no metres of climbing, and a line outside has no sentence', () => {
  const down = lineDanger(daily, index, climb, { keep: climbMask(climb.h!, -1) });
  expect(down).toMatchObject({ total: 0, maxLevel: 3, dominant: null });
  const outside = lineDanger(daily, index, { lon: [15.5, 15.501], lat: [47, 47] });
  expect(outside.unrated.outside).toBeCloseTo(75.8, 1);
  expect(outside.dominant).toBeNull();
});

/*
 * Checks which danger a two-point line meets and in what words it is told. dangerOn builds an
 * issue out of two bulletins, one for each side of a border, and hands it to tourDanger; most
 * tests then pass the result to dangerLines and compare the texts. The bulletins are shared, so
 * tests spread them into new objects instead of changing them.
 */
import { expect, test } from 'vitest';
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import type { AvalancheDayFile, Bulletin } from '../../bulletins/day-file.ts';
import { dangerLines, tourDanger } from './tour-danger.ts';

const region = (id: string, w: number) => ({
  id,
  geometry: {
    type: 'Polygon' as const,
    coordinates: [
      [
        [w, 47],
        [w + 1, 47],
        [w + 1, 48],
        [w, 48],
      ],
    ],
  },
});
const regions = indexRegions({ features: [region('calm', 10), region('high', 11)] });
const CALM: Bulletin = { src: 'A', danger: { all_day: [{ lvl: 3 }] } };
const HIGH: Bulletin = {
  src: 'A',
  danger: {
    all_day: [
      { lvl: 4, lo: 2200 },
      { lvl: 2, hi: 2200 },
    ],
  },
};
/**
 * The problem without per counts in both halves, and favourable_situation turns up in no expected
 * warning.
 */
const RISING: Bulletin = {
  src: 'A',
  danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 4 }] },
  problems: [
    { type: 'favourable_situation', per: 'earlier' },
    { type: 'wet_snow', per: 'later', asp: ['S'], hi: 2400 },
    { type: 'wind_slab', lo: 2000 },
  ],
};

function dangerOn(
  here: Bulletin,
  beyond: Bulletin,
  heightsM: readonly number[],
  estimates: AvalancheDayFile['estimates'] = {},
) {
  // The numbers in regions are positions in bulletins: calm takes here, high takes beyond.
  const daily: AvalancheDayFile = {
    bulletins: [here, beyond],
    regions: { calm: 0, high: 1 },
    coverage: { A: { status: 'ok' } },
    estimates,
  };
  // Both halves read the same day file, so they can differ only by what a bulletin gives for
  // earlier and later.
  const issue = {
    daily,
    regions,
    period: 'morning',
    other: { period: 'afternoon', daily },
    foreignHost: '',
  };
  // The border runs at longitude 11: the first sample lies in calm, the second in high. Both face
  // south.
  return tourDanger(issue as IssueInForce, {
    lon: [10.99, 11.01],
    lat: [47.5, 47.5],
    h: heightsM,
    aspect: [180, 180],
  });
}

// At 2300 m the second sample is above 2200 and meets level 4; at 2150 m it meets level 2, so the
// 3 of calm stays the highest.
test.each([
  ['over the border into a higher level', HIGH, [2100, 2300], 4],
  ['over the border, below the heights where it holds', HIGH, [2100, 2150], 3],
])('a tour that leads %s', (_, beyond, heightsM, level) => {
  const regions = ['calm', 'high'];
  // The halves agree, so halves is empty. toEqual ignores a sub that is undefined.
  const about = { halves: [], warnings: [], isPartUnrated: false, regions };
  expect(dangerOn(CALM, beyond, heightsM)).toEqual({ level, isEstimate: false, ...about });
});

const SLAB = 'wind slab in all aspects above 2,000 m';
const WET = 'wet snow on S slopes below 2,400 m';

test.each([
  [
    'rising danger is told by its halves, each with all that threatens in it',
    RISING.danger,
    [
      { level: 2, text: 'In the morning: level 2 (moderate)', warnings: SLAB },
      { level: 4, text: 'In the afternoon: level 4 (high)', warnings: `${WET} · ${SLAB}` },
    ],
  ],
  [
    'one level is told once, with what only one half brings',
    CALM.danger,
    [
      {
        level: 3,
        text: 'Along the line: level 3 (considerable)',
        warnings: `${SLAB} · ${WET}, in the afternoon`,
      },
    ],
  ],
])('a day of %s', (_, danger, lines) => {
  const day = { ...RISING, danger };
  const found = dangerOn(day, day, [2100, 2300]);
  expect(found?.level).toBe(lines.at(-1)?.level);
  expect(found && dangerLines(found)).toEqual(lines);
});

// The wet snow is for N slopes alone, and both samples face south, so it is left out.
test('a day without halves names what threatens all day', () => {
  const problems = [
    { type: 'wind_slab', lo: 2000 },
    { type: 'wet_snow', asp: ['N'] },
  ];
  const day = { ...CALM, problems };
  const found = dangerOn(day, day, [2100, 2300]);
  expect(found && dangerLines(found)).toEqual([
    {
      level: 3,
      text: 'Along the line: level 3 (considerable)',
      warnings: 'wind slab in all aspects above 2,000 m',
    },
  ]);
});

// The 2.7 is told as level 3 and beats the morning's 2. In the afternoon the service's 4 is
// higher, so the tour as a whole is no estimate.
test('a half is told by our own estimate where that is higher than all that services give', () => {
  const silent: Bulletin = { src: 'B' };
  const rising: Bulletin = { src: 'A', danger: RISING.danger };
  const found = dangerOn(silent, rising, [2100, 2300], { calm: { dl: 2.7 } });
  expect(found).toMatchObject({ level: 4, isEstimate: false });
  expect(found && dangerLines(found).map(({ text }) => text)).toEqual([
    'Velmora estimate in the morning: level 3 (considerable)',
    'In the afternoon: level 4 (high)',
  ]);
});

// Unrated ground may hide a higher level, hence "at least"; an estimate of 1 closes that gap, and
// as it only equals the service's level, the line isn't called an estimate.
test.each([
  ['nobody rates', {}, 'at least level 1 (low)'],
  ['we estimate alone', { high: { dl: 1 } }, 'level 1 (low)'],
])('a low level is told of a tour that leads into a region which %s', (_, estimates, words) => {
  const low: Bulletin = { src: 'A', danger: { all_day: [{ lvl: 1 }] } };
  const found = dangerOn(low, { src: 'B' }, [2100, 2300], estimates);
  expect(found && dangerLines(found).map(({ text }) => text)).toEqual([`Along the line: ${words}`]);
});

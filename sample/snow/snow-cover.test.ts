/*
 * Checks the snow model from two sides: how a place's shape orders the depths at about the same
 * spot and day, and how often snow falls at two heights. Both tests call the real functions with
 * invented shapes and plain day numbers, so no ground has to be read.
 */
import { expect, test } from 'vitest';
import { placeOf, snowDepthCm } from './snow-cover.ts';
import { dayNumber, newSnowCm } from './weather.ts';

const TODAY = dayNumber('2027-01-20');

test('wind, sun and steepness decide where snow lies', () => {
  const flat = { heightM: 2600, east: 0, north: 0, hollowM: 0, basinM: 0 };
  const shapes = {
    'shady cirque': { ...flat, north: -0.5, hollowM: 12, basinM: 80 },
    'shady slope': { ...flat, north: -0.5 },
    plateau: flat,
    'sunny slope': { ...flat, north: 0.5 },
    ridge: { ...flat, hollowM: -30, basinM: -80 },
    wall: { ...flat, north: -2 },
    'valley floor': { ...flat, heightM: 880 },
  };
  const depths = Object.entries(shapes).map(
    ([name, shape]) => [name, snowDepthCm(placeOf(shape, 11.1, 46.9), TODAY)] as const,
  );
  // The shapes are listed from deepest to shallowest, and sorting must not move them. Equal depths
  // would pass, as the sort is stable.
  expect(depths.toSorted(([, a], [, b]) => b - a)).toEqual(depths);
  expect(depths.at(-1)).toEqual(['valley floor', 0]);
});

test('any three days bring one snowfall to the heights, and rain at times to the valleys', () => {
  // Eighteen days in a row span two cycles, so one warm and one cold cycle are covered. At 1300 m
  // the warm one brings rain alone, hence the 0.
  const falls = (heightM: number) =>
    Array.from({ length: 18 }, (_, i) =>
      [0, 1, 2].reduce((sum, ago) => sum + Number(newSnowCm(TODAY + i - ago, heightM) > 0), 0),
    );
  expect(new Set(falls(2500))).toEqual(new Set([1]));
  expect(new Set(falls(1300))).toEqual(new Set([0, 1]));
});

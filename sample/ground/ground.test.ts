/*
 * Bakes two strips of one area on either side of a summit, with the same cut of the whole layout
 * as the strips' own rows, and compares them with the surveyed height and with each other.
 */
import { beforeAll, expect, test } from 'vitest';
import { AREAS, type Area } from './areas.ts';
import { bakeStrip } from './bake.ts';
import { cutRows, forAround, type Grid, layOut } from './grid.ts';
import { RANGES } from './lines.ts';
import { surfaceM } from './surface.ts';

const PYRENEES = AREAS.find(({ name }) => name === 'pyrenees') as Area;
const whole = layOut(PYRENEES.bounds, PYRENEES.stepM);
const aneto = RANGES[1].crests.flat().find(({ name }) => name === 'Aneto');
if (!aneto) throw new Error('the summit is gone');
const row = Math.round((whole.n - aneto.lat) / whole.stepLat);

function bake(first: number, last: number): Grid {
  const strip = cutRows(whole, first, last);
  strip.values.set(bakeStrip({ area: PYRENEES, first, last }));
  return strip;
}

let north: Grid;
let south: Grid;
beforeAll(() => {
  // The summit's row becomes row 40 of `north`; row + 39 is baked in both strips.
  north = bake(row - 40, row + 40);
  south = bake(row + 39, row + 60);
});

test('a summit has its height, and nothing around it is higher', () => {
  expect(surfaceM(north, aneto.lon, aneto.lat)).toBeCloseTo(aneto.heightM, 1);
  let highest = 0;
  const col = (aneto.lon - north.w) / north.stepLon;
  forAround(north, col, 40, 600 / PYRENEES.stepM, (at) => {
    highest = Math.max(highest, north.values[at]);
  });
  expect(highest).toBeLessThan(aneto.heightM + 10);
});

test('strips that are baked apart meet', () => {
  // The last row of `north` is the first of `south`, so `at` is the same sample in both.
  const border = north.values.subarray(-north.cols);
  const off = border.map((height, at) => Math.abs(height - south.values[at]));
  expect(Math.max(...off)).toBeLessThan(2);
});

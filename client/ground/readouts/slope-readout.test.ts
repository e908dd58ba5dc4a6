/*
 * Runs the slope readout on grounds given as formulas, whose slopes can be worked out by hand. A
 * reach of 5 m is used for the direct calls; the later tests go through stub stores to check where
 * reach, slope and coarseness come from.
 */
import { expect, test } from 'vitest';
import type { HeightFunction } from '../ground-questions.ts';
import {
  isCoarseAt,
  slopeAspect,
  slopeAspectAt,
  slopeAspectText,
  slopeStepFromRes,
} from './slope-readout.ts';

const at = (heightAt: HeightFunction, options = {}) => slopeAspect(heightAt, 0, 0, 5, options);

// z grows southward, so `-0.5 * z` rises to the north and faces south. The last row faces about
// 359.6°, which rounds to 360 and must be told as 0°.
test.each<[string, HeightFunction, string]>([
  ['rising east', (x) => 0.5 * x, '27° · W (270°)'],
  ['rising north', (_, z) => -0.5 * z, '27° · S (180°)'],
  ['level', () => 900, '0°'],
  ['with a hole', (x) => (x > 0 ? Number.NaN : 1), '–'],
  ['facing just west of north', (x, z) => 0.57735 * (z + 0.007 * x), '30° · N (0°)'],
])('ground %s reads %s', (_, heightAt, text) => {
  expect(slopeAspectText(at(heightAt))).toBe(text);
});

test('smooth ground is read over a turn, breaks and cliffs where they are', () => {
  const ski = { skiReach: 15 };
  // At 15 m both sides stand 20 m above the middle: such a curvature is a break, so the near slope
  // of 0.1 holds.
  const gully: HeightFunction = (x) => (Math.abs(x) > 10 ? 20 : 0.1 * x);
  expect(at(gully, ski)?.slope_deg).toBeCloseTo(at(gully)?.slope_deg ?? 0, 9);
  // The sides at 15 m are +3 and -3, whose mean is the middle's height. Without curvature the wide
  // slope of 0.2 wins over the near 0.4.
  const bump: HeightFunction = (x) => (Math.abs(x) > 10 ? 0.2 * x : 0.4 * x);
  expect(at(bump, ski)?.slope_deg).toBeCloseTo((Math.atan(0.2) * 180) / Math.PI, 9);
  // Nothing curves here either, and the wide reading would be 22 m over 30 m, about 36°. The cliff
  // rule brings back the near 65.6°.
  const cliff: HeightFunction = (x) => 2.2 * Math.min(5, Math.max(-5, x));
  expect(at(cliff, ski)?.slope_deg).toBeCloseTo((Math.atan(2.2) * 180) / Math.PI, 9);
  // Gain works on the tangent: 1.34 × 0.577 gives 37.73°, while 1.34 × 30° would be 40.2°.
  expect(at((x) => Math.tan(Math.PI / 6) * x, { gain: 1.34 })?.slope_deg).toBeCloseTo(37.73, 2);
});

test('the reach follows the finest heights, but where the scene answers it decides', () => {
  expect([0.2, 0.8, 5, 30, 200, Number.NaN].map(slopeStepFromRes)).toEqual([
    2,
    6.4,
    20,
    120,
    200,
    Number.NaN,
  ]);
  // A NaN reach falls back to the spacing, 5 m giving 20 m. `undefined` from the scene means work
  // it out here; `null` is an answer and is passed on.
  const store = {
    finestHeightAt: (x: number) => x,
    finestResAt: () => 5,
    slopeReachAt: () => Number.NaN,
    slopeAspectAt: (): null | undefined => undefined,
  };
  expect(slopeAspectAt(store, 0, 0)?.slope_deg).toBeCloseTo(45);
  expect(slopeAspectAt({ ...store, slopeAspectAt: () => null }, 0, 0)).toBeNull();
});

// The limit is six times the available spacing, taken as 8 m at the least: 157.2 m for 26.2, 48 m
// for 3.3. An unknown available spacing makes the limit NaN, which no drawn spacing exceeds.
test.each([
  ['30 m ground from 35 km away', 210, 26.2, true],
  ['30 m ground from 20 km away', 105, 26.2, false],
  ['5 m ground from 12 km away', 53, 3.3, true],
  ['5 m ground from 6 km away', 26, 3.3, false],
  ['ground that is not drawn', Number.NaN, 26.2, true],
  ['ground of which nothing else is known', 210, Number.NaN, false],
])('%s: what is told of it is coarse or not', (_, drawnM, thereM, isCoarse) => {
  const store = { finestResAt: () => drawnM, availableResAt: () => thereM };
  expect(isCoarseAt(store, 0, 0)).toBe(isCoarse);
});

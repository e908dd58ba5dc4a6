/*
 * Checks that markers sort the same from any start and keep their distance.
 */
import { expect, test } from 'vitest';
import { capSpacing, compareStable, type GlyphCandidate, tooNear } from './glyph-order.ts';

test('the open card comes first, then the score, then who was drawn before, then the key', () => {
  const candidate = (_k: string, sc?: number, marks: Partial<GlyphCandidate> = {}) => ({
    sel: false,
    won: false,
    s: { _k, sc },
    ...marks,
  });
  const sorted = [
    candidate('open', -1, { sel: true }),
    candidate('high', 5),
    candidate('z', 0, { won: true }),
    candidate('a'),
    candidate('b', 0),
    candidate('low', -1, { won: true }),
  ];
  // Reversed first, so that two neighbours compared as equal would stay in the wrong order and
  // fail the test.
  expect(sorted.toReversed().sort(compareStable)).toEqual(sorted);
});

test('a cap is kept by distance', () => {
  expect(capSpacing(1920, 1080, 12)).toBeCloseTo(187.06, 2);
  // A cap of 0 counts as 1: 0.45 times 100.
  expect(capSpacing(100, 100, 0)).toBe(45);
  // From 20 to the marker at 30 is exactly 10, which is still room enough; from 21 it is 9.
  expect([[], [0, 0, 30, 0]].map((drawn) => tooNear(drawn, 20, 0, 10))).toEqual([false, false]);
  expect(tooNear([0, 0, 30, 0], 21, 0, 10)).toBe(true);
});

/*
 * Pins sample values of relief gain, shadow lift and border styles.
 */
import { expect, test } from 'vitest';
import { adminBorderStyle, borderStyle, reliefGain } from './map-look.ts';
import { shadowLift } from './shadow-lift.ts';

test('coarse heights get their relief back', () => {
  // 0 and NaN count as 120 m; for 2000, (2000 / 120) ** 0.19 is about 1.71, capped at 1.5.
  expect([0, Number.NaN, 120, 130, 2000].map(reliefGain)).toEqual([1, 1, 1, 1, 1.5]);
  expect(reliefGain(245)).toBeCloseTo(1.1452, 4);
});

test('shadows are lifted, blacks and snow left', () => {
  for (const [grey, lifted] of [
    [0, 0],
    [0.005, 0.005],
    [0.05, 0.0735],
    [0.1, 0.1366],
    [0.5, 0.5221],
    [0.95, 0.95],
  ]) {
    expect(shadowLift([grey, grey, grey])[0]).toBeCloseTo(lifted, 4);
  }
  const [r, g, b] = shadowLift([0.02, 0.03, 0.08]);
  expect([r, g, b].map((each) => Number(each.toFixed(4)))).toEqual([0.0294, 0.0441, 0.104]);
});

test('borders stay dashes from far out, and states fade', () => {
  // 320 km is the far end, where the first dash is 5.5 + 3.
  expect(borderStyle(320_000).dash).toEqual([8.5, 3.4, 1.3, 3.4]);
  expect(borderStyle()).toEqual(borderStyle(60_000));
  // Distances outside 26 to 320 km are clamped, so alpha runs from 0.42 to 0.42 - 0.18.
  expect([adminBorderStyle(0).alpha, adminBorderStyle(1e6).alpha]).toEqual([0.42, 0.24]);
});

import { expect, test } from 'vitest';
import { finestSoFar, measuredHeightAt } from './measured-height.ts';

test('coarse ground has no measured height', () => {
  const heightBy = (spacingM: number) =>
    measuredHeightAt({ finestHeightAt: () => 2400, finestResAt: () => spacingM }, 0, 0);
  expect([26, 105, Number.NaN].map(heightBy)).toEqual([2400, Number.NaN, Number.NaN]);
});

test('a height stays that of the finest ground when it is seen from afar again', () => {
  const ground = { heightM: Number.NaN, stepM: Number.NaN };
  const heightM = finestSoFar(
    [0, 0],
    () => ground.heightM,
    () => ground.stepM,
  );
  const told = [
    [Number.NaN, Number.NaN],
    [2790, 400],
    [2957, 25],
    [2958, 25], // the same mesh has got finer heights
    [2732, 800],
  ].map(([metres, stepM]) => {
    Object.assign(ground, { heightM: metres, stepM });
    return heightM();
  });
  expect(told).toEqual([Number.NaN, 2790, 2957, 2958, 2958]);
});

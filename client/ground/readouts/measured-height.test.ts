/*
 * Feeds stub grounds with a fixed height and spacing to the three height readers, so what is
 * tested is when a height is told, held back or kept.
 */
import { expect, test } from 'vitest';
import { finestSoFar, heightOfHit, measuredHeightAt } from './measured-height.ts';

test('coarse ground has no measured height', () => {
  const heightBy = (spacingM: number) =>
    measuredHeightAt({ sightHeightAt: () => 2400, finestResAt: () => spacingM }, 0, 0);
  // NaN fails `<= COARSEST_M` as 105 does, so unknown spacing counts as too coarse.
  expect([26, 105, Number.NaN].map(heightBy)).toEqual([2400, Number.NaN, Number.NaN]);
});

test.each([
  ['the heights that the mesh is drawn from', 2957, 25, 2957],
  ['nothing of a hole, which is drawn at 0 m', Number.NaN, 25, Number.NaN],
  ['the relief where no heights are loaded', Number.NaN, Number.NaN, 0],
])('ground under a ray tells %s', (_, loadedM, spacingM, toldM) => {
  const ground = { sightHeightAt: () => loadedM, finestResAt: () => spacingM };
  expect(heightOfHit(ground, { x: 0, z: 0, h: 0 })).toBe(toldM);
});

test('a height stays that of the finest heights when it is seen from afar again', () => {
  const ground = { heightM: Number.NaN, spacingM: Number.NaN };
  const heightM = finestSoFar(
    [0, 0],
    () => ground.heightM,
    () => ground.spacingM,
  );
  const told = [
    [Number.NaN, Number.NaN],
    [2790, 400],
    [2957, 25],
    [2958, 13],
    [2732, 800],
    [Number.NaN, 7],
  ].map(([metres, spacingM]) => {
    Object.assign(ground, { heightM: metres, spacingM });
    return heightM();
  });
  // 800 m is coarser than the 13 m already read, so 2732 is never asked for. The hole at 7 m is
  // asked for, but its NaN does not replace 2958.
  expect(told).toEqual([Number.NaN, 2790, 2957, 2958, 2958, 2958]);
});

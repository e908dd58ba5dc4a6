/*
 * Checks the sight test between an eye and a target, with terrain given as plain functions of x in
 * place of loaded tiles. Several of these functions note where they are asked, so the tests pin
 * down the places of the samples as well as the verdict. The later tests cover the rough test
 * against the camera's view, the kept height of a mark and a few small rules.
 */
import { PerspectiveCamera } from 'three';
import { expect, test } from 'vitest';
import {
  cameraPV,
  type GroundMark,
  groundHeightCached,
  inViewBand,
  lineBlocked,
  lineStep,
  rectOverlaps,
  sightClearance,
  spacingsUnder,
} from './line-of-sight.ts';

/**
 * Targets at the same height make the ray level, so terrain heights compare directly with 1000.
 */
const EYE = { x: 0, y: 1000, z: 0 };

test('a far target takes no more samples than a near one, and ends before its own slope', () => {
  const asked: number[] = [];
  // NaN stands for ground that is not loaded. It never blocks, so the sampling runs to its end.
  const unloaded = (x: number) => {
    asked.push(Math.round(100 * x) / 100);
    return Number.NaN;
  };
  const far = sightClearance(EYE, 10_000, 1000, 0, 1, unloaded, 40);
  expect(far).toEqual({ clear: Infinity, ang: Infinity, samples: 39 });
  expect(asked.slice(0, 5)).toEqual([4, 6, 8, 10, 12.21]);
  expect(asked.at(-1)).toBe(9600);
  // The last sample stays 60 m short of a target at 1000 m, 30 m at 300 m and half a metre at 5 m.
  // At 4 m there is none.
  expect(
    [1000, 300, 5, 4].map((x) => {
      asked.length = 0;
      sightClearance(EYE, x, 1000, 0, 1, unloaded);
      return asked.at(-1);
    }),
  ).toEqual([940, 270, 4.5, undefined]);
});

test('terrain blocks once it stands above the ray and its margin', () => {
  const ridge = (heightM: number) => ({
    sightHeightAt: (x: number) => (Math.abs(x - 500) < 60 ? heightM : 0),
  });
  // 4 m above the ray is within the margin and 6 m is not; halving the factor lets the 6 m pass
  // too.
  expect(lineBlocked(EYE, 2000, 1000, 0, 1, ridge(1004)).blocked).toBe(false);
  expect(lineBlocked(EYE, 2000, 1000, 0, 1, ridge(1006)).blocked).toBe(true);
  expect(lineBlocked(EYE, 2000, 1000, 0, 0.5, ridge(1006)).blocked).toBe(false);
});

test('a ray reads no ground while it passes over the highest summits, and still finds the one in its way', () => {
  const from = { x: 0, y: 10_000, z: 0 };
  const asked: number[] = [];
  const peak = (heightM: number) => ({
    sightHeightAt(x: number) {
      asked.push(x);
      return Math.abs(x - 8000) < 1000 ? heightM : 0;
    },
  });
  // The ray is about 3333 m high above the peak at x = 8000, so 2000 m stays below it and 4000 m
  // does not.
  expect(lineBlocked(from, 12_000, 0, 0, 1, peak(2000)).blocked).toBe(false);
  expect(Math.min(...asked)).toBeGreaterThan(5000);
  expect(lineBlocked(from, 12_000, 0, 0, 1, peak(4000)).blocked).toBe(true);
  asked.length = 0;
  expect(lineBlocked(from, 12_000, 0, 0, 2, peak(2000)).blocked).toBe(true);
  expect(Math.min(...asked)).toBeLessThan(5);
});

test('from high up, a ridge hides the valley behind it wherever it stands', () => {
  const from = { x: 0, y: 4000, z: 0 };
  const seen = Array.from({ length: 43 }, (_, i) => 8000 + 250 * i).filter((ridgeX) => {
    // The ray falls 0.15 m per metre, and the crest stands 400 m above it. With these flanks the
    // ridge rises over the ray for about 1 km, which no step may jump across.
    const crestM = 4000 - 0.15 * ridgeX + 400;
    const ridge = {
      sightHeightAt: (x: number) => Math.max(500, crestM - 0.8 * Math.abs(x - ridgeX)),
    };
    return !lineBlocked(from, 20_000, 1000, 0, 1, ridge).blocked;
  });
  expect(seen).toEqual([]);
});

test('columns that surely cannot be seen are left out', () => {
  const camera = new PerspectiveCamera(45, 1, 1, 10_000);
  camera.position.set(0, 1000, 0);
  // Setting the position alone does not refresh the matrices that the view is made from.
  camera.updateMatrixWorld();
  const view = cameraPV(camera);
  expect(inViewBand(null, 0, 9e9)).toBe(true);
  // The camera looks along negative z, so the next points lie behind it, far to the side and
  // beyond its far plane.
  expect(inViewBand(view, 0, -5000)).toBe(true);
  expect(inViewBand(view, 0, 5000)).toBe(false);
  expect(inViewBand(view, 5000, -5000)).toBe(false);
  expect(inViewBand(view, 0, -50_000)).toBe(false);
});

test('a mark keeps its height until the surface changes', () => {
  let reads = 0;
  const store = { finestHeightAt: () => ++reads };
  const mark: GroundMark = { x: 1, z: 2 };
  // The height counts the reads: the same revision reads once, a new one reads again, and so does
  // an undefined one.
  const heights = [7, 7, 8, undefined].map((rev) => groundHeightCached(mark, store, rev));
  expect(heights).toEqual([1, 1, 2, 3]);
  expect(groundHeightCached({ x: 0, z: 0 }, { finestHeightAt: () => Number.NaN }, 1, 5)).toBe(5);
});

test('small rules', () => {
  // Touching at a corner counts as overlap.
  expect(rectOverlaps([0, 0, 10, 10], [10, 10, 5, 5])).toBe(true);
  expect(rectOverlaps([0, 0, 10, 10], [10.01, 0, 5, 5])).toBe(false);
  // The finest spacing decides, kept between 2 and 10, and 10 where none is known.
  expect([[0.5], [30, 5], [30], []].map(lineStep)).toEqual([2, 5, 10, 10]);
  const store = { finestResAt: (x: number) => x };
  const places = [30, Number.NaN, 5].map((x) => [x, 0] as const);
  expect(spacingsUnder(store, places)).toEqual([30, 5]);
});

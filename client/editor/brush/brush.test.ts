import { Scene } from 'three';
import { expect, test } from 'vitest';
import type { GroundPoint } from '../map/drawn-ground.ts';
import type { BrushGround } from './brush-ground.ts';
import { beginStroke, endStroke, moveStroke } from './brush-walk.ts';
import { bandAlong, fallLines } from './fall-lines.ts';
import { PaintMask } from './paint-mask.ts';
import { dryPaint } from './paint-material.ts';

/** Seen straight from above, a metre a pixel; `heightAt` is a ridge along z = 0. */
const ridge: BrushGround = {
  heightAt: (_, z) => 2000 - Math.abs(z),
  pick: (x, y) => [x, y],
  toScreen: ([x, z]) => [x, z],
  local: () => ({ radius: 40, toGround: (dx, dy) => [dx, dy] }),
  isHidden: ([, z]) => z < 0,
};
const stamp = () => {};

test('the brush follows the hand, and a mere dab is no stroke', () => {
  const stroke = beginStroke([0, 500], 40);
  expect(endStroke(beginStroke([0, 500], 40))).toBe(false);
  for (let z = 490; z >= 100; z -= 10) moveStroke(stroke, [0, z], ridge, stamp);
  expect([stroke.guarded, stroke.dot]).toEqual([0, [0, 100]]);
  expect(endStroke(stroke)).toBe(true);
  expect(stroke.length).toBeCloseTo(400);
});

test('where the pointer slips over a crest, the brush stays on the side that it was on', () => {
  const stroke = beginStroke([0, 60], 40);
  const beyond: BrushGround = {
    ...ridge,
    // The ray passes close over the crest, and meets the ground far behind it.
    pick: (x, y) => (y < 0 ? [x, 12 * y] : [x, y]),
  };
  for (let z = 50; z >= -60; z -= 10) moveStroke(stroke, [30, z], beyond, stamp);
  expect(stroke.guarded).toBeGreaterThan(0);
  expect(stroke.pts.every(([, z]: GroundPoint) => z >= 0)).toBe(true);
  expect(stroke.dot[1]).toBeLessThan(20);
});

test('paint over ground that has yet to come is there once it has', () => {
  const scene = new Scene();
  let heightM = Number.NaN;
  const mask = new PaintMask(scene, dryPaint('A'), 50, () => heightM);
  const drawn = () => scene.children.filter(({ visible }) => visible).length;
  mask.path([
    [0, 0],
    [400, 0],
  ]);
  mask.build();
  expect(drawn()).toBe(0);
  heightM = 2000;
  mask.redrape();
  expect(mask.build(() => true)).toBe(true);
  const all = drawn();
  expect(all).toBeGreaterThan(0);
  mask.redrape();
  expect(mask.build(() => true)).toBe(false);
  expect(mask.build()).toBe(true);
  expect(drawn()).toBe(all);
});

test('streaks run downhill, and stay where they were when the tour grows', () => {
  const along = (length: number) =>
    fallLines(
      bandAlong([
        [
          [0, 300],
          [length, 300],
        ],
      ]),
      ridge.heightAt,
    );
  const [short, long] = [along(300), along(600)];
  for (const { points } of long) expect(points[1]).toBeGreaterThan(points[points.length - 2]);
  const starts = new Set(long.map(({ points }) => points.slice(0, 3).join()));
  expect(short.length).toBeGreaterThan(20);
  expect(short.filter(({ points }) => !starts.has(points.slice(0, 3).join()))).toEqual([]);
});

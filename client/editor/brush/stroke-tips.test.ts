import { expect, test } from 'vitest';
import type { GroundPoint } from '../map/drawn-ground.ts';
import type { BrushGround } from './brush-ground.ts';
import { type BrushStroke, beginStroke, moveStroke } from './brush-walk.ts';
import { beginAtPlace, endAtPlace, isLeftBehind } from './stroke-tips.ts';

const RADIUS = 60;
const SUMMIT: GroundPoint = [0, 0];
/**
 * A crest along z = 0, a metre a pixel; its near side has a positive z. The window is looked at from low: the ground
 * behind the crest rises slowly above it.
 */
const crest: BrushGround = {
  heightAt: (_, z) => -Math.abs(z) / 2,
  pick: (x, y) => [x, y < 0 ? 20 * y : y],
  toScreen: ([x, z]) => [x, z < 0 ? z / 20 : z],
  local: () => ({ radius: RADIUS, toGround: (dx, dy) => [dx, dy] }),
  isHidden: () => false,
};
/** 25 pixels above the summit, towards the end of its name. */
const NAME = [70, -25] as const;
const behind = ([, z]: GroundPoint) => z < 0;

const up: readonly GroundPoint[] = [
  [30, 400],
  [50, 200],
  [60, 40],
  [65, -100],
  [70, -500],
];

test('a way that ends or begins on a name leads to its place, without the ground behind', () => {
  const tip = { pointer: NAME, place: SUMMIT };
  const way = [...up.slice(0, 3), SUMMIT];
  expect(endAtPlace(up, RADIUS, tip, crest)).toEqual(way);
  expect(beginAtPlace(up.toReversed(), RADIUS, tip, crest)).toEqual(way.toReversed());
});

test('a lap that ends where it began stays a lap', () => {
  const lap: GroundPoint[] = [
    [0, 0],
    [0, 600],
    [500, 600],
    [500, 60],
    [70, 20],
  ];
  const tip = { pointer: [30, -10], place: SUMMIT } as const;
  expect(endAtPlace(lap, RADIUS, tip, crest)).toEqual([...lap, SUMMIT]);
});

test('the name of a mountain in front of the painted ground does not draw the way over there', () => {
  const far: GroundPoint[] = [
    [400, -900],
    [70, -500],
  ];
  expect(endAtPlace(far, RADIUS, { pointer: NAME, place: SUMMIT }, crest)).toBe(far);
});

test('a brush that began on a name is left behind once the pointer goes down from the place', () => {
  const begin = (): BrushStroke => beginStroke(crest.pick(...NAME)!, RADIUS);
  const isLeft = (stroke: BrushStroke, pointer: readonly [number, number]) => {
    moveStroke(stroke, pointer, { ...crest, isHidden: behind }, () => {});
    return isLeftBehind(stroke, SUMMIT, pointer, crest);
  };
  expect(isLeft(begin(), [60, 90])).toBe(true);
  expect(isLeft(begin(), [90, -25])).toBe(false);
});

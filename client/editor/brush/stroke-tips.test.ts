import { expect, test } from 'vitest';
import type { GroundPoint } from '../map/drawn-ground.ts';
import type { BrushGround } from './brush-ground.ts';
import { beginAtPlace, endAtPlace } from './stroke-tips.ts';

const SUMMIT: GroundPoint = [0, 0];
/**
 * A crest along z = 0, a metre a pixel; its near side has a positive z. The window is looked at from low: the ground
 * behind the crest rises slowly above it.
 */
const crest: Pick<BrushGround, 'local' | 'toScreen'> = {
  toScreen: ([x, z]) => [x, z < 0 ? z / 20 : z],
  local: () => ({ radius: 60, toGround: null }),
};
/** 25 pixels above the summit, towards the end of its name. */
const NAME = [70, -25] as const;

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
  expect(endAtPlace(up, tip, crest)).toEqual(way);
  expect(beginAtPlace(up.toReversed(), tip, crest)).toEqual(way.toReversed());
  const begun: readonly GroundPoint[] = [SUMMIT, [30, -10], ...up.toReversed()];
  expect(beginAtPlace(begun, tip, crest)).toEqual(way.toReversed());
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
  expect(endAtPlace(lap, tip, crest)).toEqual([...lap, SUMMIT]);
});

test('the name of a mountain in front of the painted ground does not draw the way over there', () => {
  const far: GroundPoint[] = [
    [400, -900],
    [70, -500],
  ];
  expect(endAtPlace(far, { pointer: NAME, place: SUMMIT }, crest)).toBe(far);
});

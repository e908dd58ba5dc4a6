/*
 * Checks by pixel distances that a point finds one sign among two kinds, or none, with a radius of
 * 28.
 */
import { expect, test } from 'vitest';
import { nearestSign } from './nearest-sign.ts';
import type { PlacedSign, SignKind } from './sign-layer.ts';

const kindOf = (...signs: (Pick<PlacedSign, 'sx' | 'sy' | 'caption'> & { name: string })[]) =>
  ({
    layer: { placed: signs.map((sign) => ({ ...sign, s: { _k: sign.name } })) },
  }) as unknown as SignKind;

const KINDS = [
  kindOf({ name: 'hut', sx: 100, sy: 100, caption: [114, 90, 200, 110] }),
  kindOf({ name: 'stop', sx: 60, sy: 100 }, { name: 'far stop', sx: 0, sy: 0 }),
];

// At x 78 the stop is 18 away and the hut 22; at 80 both are 20, and the earlier kind wins.
test.each([
  ['the nearest sign, whatever its kind', 78, 100, 'stop'],
  ['the first kind where two are as near', 80, 100, 'hut'],
  ['the sign whose name is there', 190, 95, 'hut'],
  ['nothing', 100, 128, undefined],
])('a finger means %s', (_, x, y, expected) => {
  expect(nearestSign(KINDS, x, y, 28)?.sign._k).toBe(expected);
});

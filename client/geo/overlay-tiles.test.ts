/*
 * Checks that a place gets the key of the square it lies in, and that a key gives back its box.
 */
import { expect, test } from 'vitest';
import { roadCellBox, roadCellKey, tileBox, tileKey } from './overlay-tiles.ts';

test.each([
  [tileKey(11.3, 47.2), 'E0110_N0470'],
  [tileKey(-0.2, 42.7), 'W0005_N0425'],
  [tileKey(11.5, 47), 'E0115_N0470'],
  [tileKey(11.499999, 46.999999), 'E0110_N0465'],
  // 11 / 0.1 comes out a little below 110.
  [roadCellKey(11, 47.2), 'E0110_N0472'],
  [roadCellKey(-0.05, 42.65), 'W0001_N0426'],
])('%s is the key of %s', (key, expected) => expect(key).toBe(expected));

// In "-4-2-3" a part is 0.5 / 4 = 0.125 wide: west is 6.5 + 3 * 0.125, south 45.5 + 2 * 0.125.
test.each([
  [tileBox('E0110_N0470-2-1-0'), [11, 47.25, 11.25, 47.5]],
  [tileBox('E0065_N0455-4-2-3'), [6.875, 45.75, 7, 45.875]],
  [tileBox('W0025_N0420'), [-2.5, 42, -2, 42.5]],
  [tileBox('e0110_n0470'), null],
  [roadCellBox('E0110_N0472'), [11, 47.2, 11.1, 47.3]],
  [roadCellBox('E0110_N0470-2-1-0'), null],
])('%o', (box, expected) => {
  // Rounded, since sums of tenths carry floating-point errors.
  if (expected) expect(box?.map((deg) => Math.round(1e9 * deg) / 1e9)).toEqual(expected);
  else expect(box).toBeNull();
});

/*
 * Checks the limits and the rounding of ownOffM: 100 + 60 gives 160, while 150 m away exceeds an
 * accuracy of 100 and gives 0.
 */
import { expect, test } from 'vitest';
import { ownOffM } from './own-place.ts';

test.each([
  ['an exact fix', 10, 0, 0],
  ['one that is not', 95, 0, 100],
  ['one that has wandered', 100, 60, 160],
  ['one of somebody who has gone on', 100, 150, 0],
  ['one that tells no accuracy', Number.NaN, 0, 0],
])('%s: within ± %d m, %d m from the card', (_, acc, awayM, offM) => {
  // Puts the fix awayM from the card at the origin, whatever its degrees.
  const frame = { toWorld: (): [number, number] => [awayM, 0] };
  expect(ownOffM({ lon: 11, lat: 47, acc }, frame, { x: 0, z: 0 })).toBe(offM);
});

/*
 * Checks how the movements of two fingers are read: as a tilt or a hold, and as a twist or not.
 */
import { expect, test } from 'vitest';
import { aimOf, isTwist } from './two-fingers.ts';

// With one finger later, the two differ by 5.1 px, within 0.6 of the farther way of 12 px: a tilt.
test.each([
  ['both up', [0, -12], [1, -11], 'tilt'],
  ['both down, one later', [1, 12], [0, 7], 'tilt'],
  ['a resting thumb', [0, 0], [5, -20], 'hold'],
  ['a pinch that drifts up', [-12, -6], [9, -8], 'hold'],
  ['an upright pinch that drifts up', [0, -3], [0, -14], 'hold'],
  ['both sideways', [15, 2], [14, 1], 'hold'],
  ['nothing yet', [2, -9], [0, -9], null],
] as const)('%s: %j and %j', (_, [ax, ay], [bx, by], aim) => {
  expect(aimOf({ x: ax, y: ay }, { x: bx, y: by })).toBe(aim);
});

// 15 degrees across 300 px make an arc of about 79 px, less than the 120 px pinched.
test.each([
  ['less than 10 degrees', 9, 300, 0, false],
  ['more', -11, 300, 0, true],
  ['a wide pinch whose fingers are not in line', 15, 300, 120, false],
])('%s: a twist is %s', (_, deg, spacingPx, pinchedPx, expected) => {
  expect(isTwist((deg * Math.PI) / 180, spacingPx, pinchedPx)).toBe(expected);
});

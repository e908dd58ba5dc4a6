/*
 * Checks the distance and the clamped share of the way.
 */
import { expect, test } from 'vitest';
import { toSegment } from './segment.ts';

// Before the start the share -0.3 becomes 0, so d is hypot(3, 4) = 5.
test.each([
  ['beside it', [3, 4], [10, 0], { d: 4, t: 0.3 }],
  ['before its start', [-3, 4], [10, 0], { d: 5, t: 0 }],
  ['past its end', [13, -4], [10, 0], { d: 5, t: 1 }],
  ['a segment without length', [3, 4], [0, 0], { d: 5, t: 0 }],
] as const)('the nearest place on a segment: %s', (_, point, end, nearest) => {
  expect(toSegment(point, [0, 0], end)).toEqual(nearest);
});

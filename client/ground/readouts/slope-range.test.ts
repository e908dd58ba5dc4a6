import { expect, test } from 'vitest';
import { slopeRange } from './slope-range.ts';

test('the slopes around a position that is not exact', () => {
  // Steeper by a degree each metre eastward, and unknown in the west.
  const slopeAt = (x: number) => (x < -5 ? null : { slope_deg: 30 + x, aspect_deg: 90 });
  expect(slopeRange(slopeAt, 0, 0, 10)).toEqual({ slope: 30, aspect: 90, min: 25, max: 40 });
  expect(slopeRange(slopeAt, -6, 0, 10)).toBeNull();
});

/*
 * Checks that the box around a release's ground covers the rectangles of its own range only, and
 * is null without one.
 */
import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { groundBox } from './range-ground.ts';

test('the box holds all ground of its own range, and none of the other', () => {
  const frame = new Frame(REGIONS.alps.frame);
  const rects = [
    { w: 10.5, s: 46.5, e: 11, n: 47 },
    { w: 10.9, s: 46.8, e: 11.75, n: 47.5 },
    { w: 0.6, s: 42.6, e: 0.7, n: 42.8 },
  ];
  // The middle of a rectangle's longitudes decides: 10.75 and 11.325 count here, 0.65 does not.
  const corners = [...frame.toWorld(10.5, 47.5), ...frame.toWorld(11.75, 46.5)];
  expect(groundBox(frame, REGIONS.alps, { rects })).toEqual(corners);
  expect(groundBox(frame, REGIONS.alps, { rects: rects.slice(2) })).toBeNull();
});

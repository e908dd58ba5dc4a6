/*
 * Checks on three window shapes, with typical panels and bars as the taken boxes, where a place
 * comes to stand. Each row gives a window, what covers it, the place asked for and the exact point
 * expected, with null for a place still being flown to.
 */
import { expect, test } from 'vitest';
import { type Box, placeInView, type ScreenPoint } from './place-in-view.ts';

const box = (left: number, top: number, right: number, bottom: number): Box => ({
  left,
  top,
  right,
  bottom,
});
/** The panel, the bars at the top and at the foot, the controls at the right. */
const upright = [box(10, 480, 380, 702), box(10, 10, 380, 124), box(10, 712, 380, 834)];
const riding = [...upright, box(336, 270, 380, 470)];
const sideways = [box(462, 10, 834, 380), box(10, 10, 200, 54), box(10, 316, 260, 380)];
const drawer = [box(0, 0, 400, 1180), box(410, 10, 800, 60), box(410, 1100, 810, 1164)];
const phone = box(0, 0, 390, 844);
const onItsSide = box(0, 0, 844, 390);
const tablet = box(0, 0, 820, 1180);

// Under the low sheet, the boxes leave y from 124 to 480 free. A quarter of that is 89, so 600
// comes up to 480 - 89 = 391.
test.each<[string, Box, Box[], ScreenPoint | null, ScreenPoint]>([
  ['above a low sheet', phone, upright, { x: 60, y: 300 }, { x: 60, y: 300 }],
  ['under a low sheet', phone, upright, { x: 195, y: 600 }, { x: 195, y: 391 }],
  ['under the controls that ride on it', phone, riding, { x: 350, y: 300 }, { x: 252, y: 300 }],
  ['under a panel at the right', onItsSide, sideways, { x: 700, y: 200 }, { x: 346.5, y: 200 }],
  ['beside that panel', onItsSide, sideways, { x: 400, y: 200 }, { x: 400, y: 200 }],
  ['under a drawer', tablet, drawer, { x: 100, y: 700 }, { x: 505, y: 700 }],
  ['at the end of a flight', tablet, drawer, null, { x: 610, y: 580 }],
])('a place %s is in view', (_, window, taken, at, seen) => {
  expect(placeInView(at, window, taken)).toEqual(seen);
});

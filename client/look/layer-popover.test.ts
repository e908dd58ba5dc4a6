/*
 * Checks flyoutPlace with plain numbers instead of measured boxes: rows 40 high and 42 apart,
 * under a top row that ends at 98. A bar that starts left of 222 reaches below the column and
 * becomes its foot.
 */
import { expect, test } from 'vitest';
import { flyoutPlace } from './layer-popover.ts';

const HEADING = 40;
const STEP = 42;
const WINDOW = 700;
const TOP_ROW = 98;
const row = (top: number) => ({ top, bottom: top + HEADING, left: 14, right: 222 });
const place = (i: number, top: number, barLeft: number, windowPx = WINDOW, wantedPx = 400) =>
  flyoutPlace(row(top), i, wantedPx, {
    top: { bottom: TOP_ROW },
    bar: { top: 622, bottom: 686, left: barLeft, right: 1000 - barLeft },
    windowPx,
  });

test.each([
  ['Goodies', 3, 393, 255, WINDOW],
  ['Terrain', 1, 309, 255, WINDOW],
  ['Terrain', 1, 309, 214, 622],
])('the column with %s open ends above what is below it', (_, i, top, barLeft, foot) => {
  const { isAbove, mostPx } = place(i, top, barLeft);
  // Row i, its flyout and the 3 − i rows after it end here; for Goodies 700 − (393 + 251 + 40) =
  // 16.
  const spare = foot - (top + mostPx + (3 - i) * STEP + HEADING);
  expect(isAbove).toBe(false);
  expect(spare).toBeGreaterThanOrEqual(10);
  expect(spare).toBeLessThan(20);
});

test('a heading that the mouse has followed down opens upwards, below the top row', () => {
  const top = 610;
  const { isAbove, mostPx } = place(3, top, 255);
  expect(isAbove).toBe(true);
  expect(top - mostPx - 3 * STEP).toBeGreaterThanOrEqual(TOP_ROW + 10);
  expect(mostPx).toBeGreaterThan(300);
});

test('a flyout without room keeps the height of a row', () => {
  // Above leaves 26 and below 10, both too little once 16 are taken off.
  expect(place(3, 250, 255, 300).mostPx).toBe(44);
});

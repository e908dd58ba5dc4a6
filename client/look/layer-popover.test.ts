import { expect, test } from 'vitest';
import { flyoutRoom } from './layer-popover.ts';

const HEADING = 40;
const STEP = 42;
const WINDOW = 700;
const row = (top: number) => ({ top, bottom: top + HEADING, left: 14, right: 222 });
const bar = (left: number) => ({ top: 622, bottom: 686, left, right: 1000 - left });

test.each([
  ['Goodies', 3, 393, 255, WINDOW],
  ['Terrain', 1, 309, 255, WINDOW],
  ['Terrain', 1, 309, 214, 622],
])('the column with %s open ends above what is below it', (_, i, top, barLeft, foot) => {
  const height = flyoutRoom(row(top), i, bar(barLeft), WINDOW);
  const spare = foot - (top + height + (3 - i) * STEP + HEADING);
  expect(spare).toBeGreaterThanOrEqual(10);
  expect(spare).toBeLessThan(20);
});

test('a flyout without room keeps the height of a row', () => {
  expect(flyoutRoom(row(250), 3, bar(255), 300)).toBe(44);
});

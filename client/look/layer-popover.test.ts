import { expect, test } from 'vitest';
import { flyoutRoom } from './layer-popover.ts';

const HEADING = 40;
const STEP = 42;

test.each([
  ['Goodies', 3, 393],
  ['Terrain', 1, 309],
])('the column with %s open stays between the top row and the foot', (_, i, top) => {
  const free = { top: 70, bottom: 700 };
  const height = flyoutRoom({ top, bottom: top + HEADING, height: HEADING }, i, free);
  const first = top - height - i * STEP;
  const last = top + height + (3 - i) * STEP + HEADING;
  const spare = i === 3 ? first - free.top : free.bottom - last;
  expect(spare).toBeGreaterThanOrEqual(10);
  expect(spare).toBeLessThan(20);
});

test('a flyout without room keeps the height of a row', () => {
  expect(flyoutRoom({ top: 90, bottom: 130, height: 40 }, 3, { top: 70, bottom: 300 })).toBe(44);
});

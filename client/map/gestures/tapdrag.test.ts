/*
 * Checks where a tap ends and a drag begins: presses go through down and up of a fresh tracker,
 * bare movements through dragAxis.
 */
import { expect, test } from 'vitest';
import { createTapPress, dragAxis } from './tapdrag.ts';

const PRESS = { pointerId: 7, clientX: 100, clientY: 100, t: 1000 };

// Both limits still belong to the tap, and what a release leaves out is taken from the press.
test.each([
  ['8 px away', { clientX: 108 }, true],
  ['8.1 px away', { clientX: 108.1 }, false],
  ['after 450 ms', { t: 1450 }, true],
  ['after 451 ms', { t: 1451 }, false],
])('a release %s: a tap is %s', (_, release, isTap) => {
  const press = createTapPress();
  press.down(PRESS);
  expect(press.up({ pointerId: 7, ...release })?.pointerId).toBe(isTap ? 7 : undefined);
  expect(press.candidate).toBeNull();
});

test('another pointer leaves the press waiting, a second finger ends it', () => {
  const press = createTapPress();
  press.down(PRESS);
  expect(press.up({ pointerId: 8 })).toBeNull();
  expect(press.candidate?.pointerId).toBe(7);
  // This clears the candidate instead of replacing it, so neither release can be a tap.
  press.down({ ...PRESS, pointerId: 8, fingers: 2 });
  expect(press.up({ pointerId: 8 })).toBeNull();
  expect(press.up({ pointerId: 7 })).toBeNull();
});

test.each([
  [8, 0, ''],
  [9, 9, 'yaw'],
  [3, -9, 'zoom'],
])('a drag by %d, %d is %j', (dx, dy, axis) => {
  expect(dragAxis(dx, dy)).toBe(axis);
});

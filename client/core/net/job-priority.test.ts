/*
 * Checks the packed priority number from both ends, how keys sort once packed and what rules read
 * back, and then two rules that work on plain values. All calls are pure, so no test depends on
 * another.
 */
import { expect, test } from 'vitest';
import {
  CLS,
  decodePriority,
  FOCUS_LIFT,
  focusClass,
  holdMs,
  priorityOf,
  yieldsToFocus,
} from './job-priority.ts';

test('four keys sort one after the other, and never carry into each other', () => {
  // Listed smallest first. In sixteenths of a pixel, 0.06 rounds to 1 and 0.03 to 0, so they still
  // differ.
  const inOrder = [
    { cls: 0, errPx: 1e9, dist: 0 },
    { cls: 0, errPx: 5, dist: 3 },
    { cls: 0, errPx: 5, dist: 4 },
    { cls: 0, errPx: 0.06, dist: 1e9 },
    { cls: 0, errPx: 0.03, dist: 0 },
    { cls: 1, errPx: 1e9, dist: 0 },
    { cls: 7, errPx: 0, dist: 1e9 },
    { cls: 0, errPx: 1e9, dist: 0, inView: false },
  ].map(priorityOf);
  expect(inOrder).toEqual([...inOrder].sort((a, b) => a - b));
  expect(new Set(inOrder).size).toBe(inOrder.length);
  // Class 9 is cut to 7, so the last is the largest number possible.
  expect([priorityOf(), inOrder[0], priorityOf({ cls: 9, dist: 1e9, inView: false })]).toEqual([
    48000024800002, 0, 256000185600015,
  ]);
});

test('a lifted number keeps its keys', () => {
  const plain = priorityOf({ cls: CLS.REFINE, errPx: 3, dist: 500 });
  // Plain numbers stay below 1e15, so rounding up finds the rank: 8e13 - 4e15 gives 3.92, hence 4.
  for (const rank of [1, 4]) {
    expect(decodePriority(plain - rank * FOCUS_LIFT)).toEqual({
      inView: true,
      cls: 4,
      focused: true,
    });
  }
  expect(
    [
      plain,
      plain - FOCUS_LIFT,
      priorityOf({ cls: 0 }),
      priorityOf({ cls: 0, inView: false }),
      null,
    ].map(yieldsToFocus),
  ).toEqual([true, false, false, true, false]);
});

test('a load focus lifts its own kind of work, never above holes', () => {
  expect(focusClass(CLS.VECTOR, 'vec', false, { kind: 'ski' })).toBe(CLS.SNOW);
  expect(focusClass(CLS.IMAGE, 'ground', true, { kind: 'peak' })).toBe(CLS.SNOW);
  expect(focusClass(CLS.IMAGE, 'ground', false, { kind: 'peak' })).toBe(CLS.IMAGE);
  expect(focusClass(CLS.HOLE, 'ground', true, { kind: 'peak' })).toBe(CLS.HOLE);
});

test('a moving camera outgrows a node', () => {
  expect(holdMs({ speedMps: 0.5, widthM: 200, distM: 1000 })).toBe(Infinity);
  expect(holdMs({ speedMps: 100, widthM: 200, distM: 1000 })).toBe(2000);
  // Half the distance, 500 m, is less than the width: 1000 * 500 / 100.
  expect(holdMs({ speedMps: 100, widthM: 2000, distM: 1000 })).toBe(5000);
});

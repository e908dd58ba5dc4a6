/*
 * Walks the picture state through choices and failed loads without any page. `told` reduces each
 * state to its time, size and whether it is gone.
 */
import { expect, test } from 'vitest';
import { afterFailure, choose, LIVE, type ShownPicture } from './shown-picture.ts';

const DAY = '2027/01/20';
const at = (mins: number) => ({ day: DAY, mins });
const told = ({ sel, big, isGone }: ShownPicture) => [sel?.mins ?? 'live', big, isGone];

test('a camera that writes once an hour shows the full hour, and is not asked for the half again', () => {
  let shown = afterFailure(choose(LIVE, at(630)), true);
  expect(told(shown)).toEqual([600, false, false]);
  expect([...shown.miss]).toEqual([`${DAY}/1030`]);
  // Going live and back keeps `miss`, so 10:30 is filtered out and 10:00 comes first.
  shown = choose(choose(shown, null), at(630));
  expect(told(shown)).toEqual([600, false, false]);
});

test('where no earlier picture helps, the time that was asked for is named', () => {
  let shown = choose(LIVE, at(30));
  // The first failure moves from 30 to 0, the second finds the queue empty.
  for (const _ of [30, 0]) shown = afterFailure(shown, true);
  expect(told(shown)).toEqual([30, false, true]);
  expect(told(choose(shown, at(30)))).toEqual([30, false, true]);
  expect(told(choose(shown, null))).toEqual(['live', false, false]);
});

test('a large picture that is missing gives way to the small one, where there is one', () => {
  const big = { ...LIVE, big: true };
  expect(told(afterFailure(big, true))).toEqual(['live', false, false]);
  // Without sizes the first failure only sets `isPlain`; the next gives up.
  const plain = afterFailure(big, false);
  expect(told(plain)).toEqual(['live', true, false]);
  expect(told(afterFailure(plain, false))).toEqual(['live', true, true]);
});

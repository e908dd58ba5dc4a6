import { expect, test } from 'vitest';
import { afterResize, type KeyboardState } from './screen-keyboard.ts';

const closesAt = (heights: readonly number[], seen: object = {}) => {
  let state: KeyboardState = { full: 800, width: 400, isUp: false };
  const window = { width: 400, isPhone: true, isOpen: true, hasFocus: true, ...seen };
  return heights.findIndex((height) => {
    const { closes, ...next } = afterResize(state, { ...window, height });
    state = next;
    return closes;
  });
};

test.each([
  ['hidden by the back press', [500, 780], {}, 1],
  ['hidden on a phone of 399.7 pixels', [500, 780], { width: 399.7 }, 1],
  ['settles lower', [500, 600, 700], {}, -1],
  ['only bars of the browser', [700, 800], {}, -1],
  ['on a desktop', [500, 800], { isPhone: false }, -1],
  ['after a turn of the phone', [500, 800], { width: 800 }, -1],
  ['elsewhere in the page', [500, 800], { hasFocus: false }, -1],
])('keyboard %s: the search closes at step %s', (_, heights, seen, step) => {
  expect(closesAt(heights, seen)).toBe(step);
});

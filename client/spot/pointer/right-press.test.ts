import { expect, test } from 'vitest';
import { createRightPress } from './right-press.ts';

const at = (clientX: number, button = 2, ctrlKey = false) => ({
  clientX,
  clientY: 0,
  button,
  ctrlKey,
});

/** Each step answers whether it opens the spot; browsers order them in their own ways. */
test.each([
  ['menu on press', ['down', 'menu', 'up'], 0, [false, true]],
  ['menu after release', ['down', 'up', 'menu'], 0, [true, false]],
  ['a turn of the view, menu after it', ['down', 'move', 'up', 'menu'], 9, [false, false]],
  ['there and back is a turn too', ['down', 'move', 'back', 'up', 'menu'], 9, [false, false]],
  ['the menu key', ['menu'], 0, [true]],
  ['the menu key after a turn', ['down', 'move', 'up', 'menu', 'menu'], 9, [false, false, true]],
])('%s', (_, steps, moved, opened) => {
  const press = createRightPress();
  let x = 100;
  const answers = steps.flatMap((step) => {
    if (step === 'down') press.down(at(x));
    else if (step === 'move') press.move(at((x += moved)));
    else if (step === 'back') press.move(at((x -= moved)));
    else return [step === 'up' ? press.up(at(x), 5000) : press.menu(5010)];
    return [];
  });
  expect(answers).toEqual(opened);
});

test('the left button with Ctrl opens it though Ctrl is let go first', () => {
  const press = createRightPress();
  press.down(at(100, 0, true));
  expect(press.up(at(100, 2), 5000)).toBe(false);
  expect(press.up(at(100, 0), 5000)).toBe(true);
});

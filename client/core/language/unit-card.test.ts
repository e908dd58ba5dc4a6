/*
 * Checks the decisions behind the length card that need no card on screen: which typed lengths
 * pass, how much of the window a keyboard covers, and whether the field takes the focus. Window
 * sizes, pointer and touch points are handed in as plain values.
 */
import { expect, test } from 'vitest';
import { focusFieldOnOpen, isLength, keyboardInset } from './unit-card.ts';

// A comma counts as a point, and spaces around are trimmed. 0.015 lies half a step above 0.01 and
// fails; 1e999 becomes Infinity and fails too.
test.each([
  ['', true],
  ['0.01', true],
  [' 14,12 ', true],
  ['1000.01', true],
  ['99999.99', true],
  ['0.015', false],
  ['0', false],
  ['-3', false],
  ['abc', false],
  ['14.12cm', false],
  ['1e999', false],
])('the length "%s" is valid: %s', (text, isValid) => {
  expect(isLength(text)).toBe(isValid);
});

test('an on-screen keyboard is told from a browser bar', () => {
  const viewports = [{ height: 440 }, { height: 680 }, { height: 0 }, null];
  // 740 − 440 leaves 300, a keyboard; 740 − 680 leaves 60, under the 80 pixel limit, so it counts
  // as a bar. A height of 0 or no viewport gives 0.
  expect(viewports.map((viewport) => keyboardInset(740, viewport))).toEqual([300, 0, 0, 0]);
});

test('the field gets the focus only where that opens no keyboard', () => {
  const mouse = (matches: boolean) => () => ({ matches });
  // A fine pointer is not enough: with 5 touch points the field stays without focus.
  expect([
    focusFieldOnOpen(mouse(true), 0),
    focusFieldOnOpen(mouse(true), 5),
    focusFieldOnOpen(mouse(false), 0),
  ]).toEqual([true, false, false]);
});

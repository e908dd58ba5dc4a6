/*
 * Runs the real table of shortcuts through its lookup, its check for doubled presses and the help
 * page, and tests the opacity steps and the place of a tooltip. press turns a text such as "C+k
 * KeyK" into a key event and gives the id of the row found. The test with the German layout does
 * not set it back, so help pages made after it still use that layout.
 */
import { expect, test } from 'vitest';
import type { KeyPress } from './find-row.ts';
import { helpHTML } from './help-page.ts';
import { conflicts, findRow, GROUPS, HOTKEYS } from './hotkeys.ts';
import { labelOf, setKeyboardLayout } from './key-labels.ts';
import { nextOpacity } from './page-actions.ts';
import { tooltipPlace } from './tooltip-place.ts';

/** "S+", "C+", "M+" and "A+" in front hold Shift, Control, Command and Alt. */
function press(text: string): string | undefined {
  const [keys, code = ''] = text.split(' ');
  // A letter counts as held only if a plus and one more character follow. So "S++" holds Shift and
  // types "+", while a plain "w" holds nothing.
  const held = new Set(keys.match(/[SCMA](?=\+.)/g));
  const event: KeyPress = {
    code,
    key: keys.replace(/^([SCMA]\+)*/, ''),
    shiftKey: held.has('S'),
    ctrlKey: held.has('C'),
    metaKey: held.has('M'),
    altKey: held.has('A'),
  };
  return findRow(event)?.id;
}

// Rows matched by code ignore the character, so "y" on KeyZ still zooms in. Rows matched by
// character ignore the code, so "?" on Minus still opens the help. An undefined id means that no
// row takes the press.
test.each([
  ['w KeyW', 'pan-fwd'],
  ['S+W KeyW', 'tilt-up'],
  ['S+! Digit1', 'ov-pistes'],
  ['6 Digit6', 'depth'],
  ['i KeyI', 'spot'],
  ['C+k KeyK', 'search'],
  ['M+K KeyK', 'search'],
  ['C+w KeyW', undefined],
  ['A+w KeyW', undefined],
  ['k KeyK', undefined],
  ['S+? Slash', 'help'],
  // A German keyboard: Y and Z have changed places, and "?" and "/" stand on other keys.
  ['y KeyZ', 'zoom-in'],
  ['S+? Minus', 'help'],
  ['S+/ Digit7', 'ov-winter'],
  // A Swiss one has "+" above the 1.
  ['S++ Digit1', 'ov-pistes'],
  // A French one types "-" with the key of the 6.
  ['- Digit6', 'zoom-out'],
])('%s means %s', (keys, id) => {
  expect(press(keys)).toBe(id);
});

test('no press means two things', () => {
  expect(conflicts()).toEqual([]);
});

test('the help page has a line for every shortcut, with the letters that are printed on the keys', () => {
  // The lead, the part about having no signal and the pointer part come first, so from index 3 on
  // each piece is one keyboard group.
  const keyboard = helpHTML().split('<h3>').slice(3);
  const lines = keyboard.flatMap((section) => section.match(/<li>.*?<\/li>/g) ?? []);
  const told = HOTKEYS.filter(({ help }) => help !== false);
  expect([keyboard.length, lines.length]).toEqual([GROUPS.length, told.length]);
  // The overlay rows stand first in the table, but the page goes by GROUPS, where Move is first.
  expect(lines[0]).toBe('<li>Press <kbd>W</kbd> to pan the map forward, away from you.</li>');
  expect(lines).toContain(
    '<li>Press <kbd>Shift+F</kbd>, <kbd>/</kbd> or <kbd>Ctrl+K</kbd> to search for a peak, hut, ski area or town.</li>',
  );
  // A German keyboard, where "/" is Shift+7.
  const german = { KeyZ: 'y', KeyK: 'k', BracketRight: '+', Backquote: '^' };
  setKeyboardLayout(new Map(Object.entries(german)));
  // This layout has a key for "+" but none for "/" or "=", so the help names the first and drops
  // the other two.
  const help = helpHTML();
  expect(help).toContain('Press <kbd>Y</kbd> or <kbd>+</kbd> to zoom in.');
  expect(help).toContain('Press <kbd>Shift+F</kbd> or <kbd>Ctrl+K</kbd> to search');
  expect(help).toContain('Press <kbd>^</kbd> to step terrain opacity');
  expect(labelOf({ code: 'KeyZ', shift: true })).toBe('Shift+Y');
});

test('the help tells only what the page offers, and fingers of no keys', () => {
  const offered = HOTKEYS.filter(({ id, group }) => id !== 'measure' && group !== 'Overlays');
  const help = helpHTML(offered);
  expect(help).toContain('to search for a peak');
  expect(help).not.toMatch(/Measure from here|Overlays/);
  const touch = helpHTML(offered, true);
  expect(touch).toMatch(/<h3>[^<]*<\/h3><ul><li>On a phone, one finger pans/);
  expect(touch).not.toContain('<kbd>');
});

test('opacity steps down and round again', () => {
  // A value between the steps goes on from a near one: 60 moves to 25 as 50 does, and 37 goes
  // round to 100 as 25 does.
  expect([100, 75, 50, 25, 60, 37].map(nextOpacity)).toEqual([75, 50, 25, 100, 25, 100]);
});

test.each([
  ['below', { left: 100, top: 20 }, { x: 70, y: 70 }],
  ['above, near the foot', { left: 100, top: 740 }, { x: 70, y: 706 }],
  ['left, near the right edge', { left: 900, top: 300 }, { x: 790, y: 308 }],
  ['inside the window', { left: 0, top: 20 }, { x: 8, y: 70 }],
])('a tooltip stands %s', (_, { left, top }, place) => {
  const control = { left, top, width: 40, height: 40, bottom: top + 40 };
  // The gap is 10 pixels. Below, y is 60 + 10 = 70 and x is 120 - 50 = 70, centred on the control.
  // Above, y is 740 - 24 - 10 = 706. On the left, x is 900 - 100 - 10 = 790. For a control at 0
  // the centred x would be -30, and 8 keeps the tooltip in the window.
  expect(tooltipPlace(control, { width: 100, height: 24 }, 1000, 800)).toEqual(place);
});

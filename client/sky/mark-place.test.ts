/*
 * Checks where the mark of a body outside the picture lands, and how its words round the angles.
 */
import { expect, test } from 'vitest';
import { type MarkView, markPlace, markWords } from './mark-place.ts';

/**
 * Panels cover the sky above y = 1 - 2 * 100 / 500 = 0.6; a body at 0.4 / 0.5 = 0.8 is behind
 * them.
 */
const VIEW: MarkView = { widthPx: 1000, heightPx: 500, topPx: 100, tanV: 0.5, tanH: 1 };

test.each([
  ['in the picture', [0, 0.1, -1], null],
  ['behind the top row of panels', [0.5, 0.4, -1], { leftPx: 750, side: '' }],
  ['above the picture, near its edge', [-0.99, 2, -1], { leftPx: 27, side: '' }],
  ['beside the picture', [-1.2, 0.1, -1], { leftPx: 27, side: 'l' }],
  ['behind, to the left', [-0.1, 0.3, 1], { leftPx: 27, side: 'l' }],
  ['straight behind', [0, 0.3, 1], { leftPx: 973, side: 'r' }],
] as const)('a body %s', (_, [x, y, z], place) => {
  expect(markPlace({ x, y, z }, VIEW)).toEqual(place);
});

test('the words never say 360 degrees', () => {
  // 359.6 rounds to 360, which the remainder turns into 0.
  expect(markWords('Sun', { az: 359.6, el: 3.5 })).toEqual({
    title: 'Sun 0° N · 4° up',
    label: 'Sun N 0° · 4° up',
  });
  expect(markWords('Moon', { az: 214.2, el: 32 }, 0.94).title).toBe('Moon 214° SW · 32° up · 94 %');
});

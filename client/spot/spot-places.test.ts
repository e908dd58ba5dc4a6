/*
 * Runs one table of points through cardPlace, each row overriding just the part of the shared
 * surroundings that it is about. With the defaults the card's top stays between 68 (60 + 8) and
 * 312 (722 - 400 - 10).
 */
import { expect, test } from 'vitest';
import { cardPlace } from './spot-places.ts';

const around = { window: { w: 1280, h: 800 }, leftPx: 0, topPx: 60, barPx: 722, layers: null };
const layers = { right: 220, top: 250, bottom: 640 };
const card = { w: 312, h: 400 };

test.each([
  ['right below the point', [300, 200], {}, { x: 314, y: 214 }],
  ['at its left, away from the controls', [1000, 200], {}, { x: 674, y: 214 }],
  [
    'over the controls, beside a docked panel',
    [640, 200],
    { leftPx: 320, window: { w: 980, h: 800 } },
    { x: 654, y: 214 },
  ],
  ['above the bar', [300, 700], {}, { x: 314, y: 312 }],
  ['above the layers box', [20, 500], { layers: { ...layers, top: 500 } }, { x: 34, y: 90 }],
  ['beside the layers box', [20, 200], { layers }, { x: 228, y: 214 }],
  [
    'on the layers box, not on its point',
    [440, 600],
    { window: { w: 820, h: 800 }, layers },
    { x: 114, y: 312 },
  ],
  ['below the layers box', [20, 290], { layers: { ...layers, bottom: 290 } }, { x: 34, y: 304 }],
  ['below what stands at the top', [300, 5], { barPx: 440 }, { x: 314, y: 68 }],
] as const)('the card stands %s', (_, at, more, place) => {
  // The spread is shallow: a row that changes `window` or `layers` has to give the whole object.
  expect(cardPlace(at, card, { ...around, ...more })).toEqual(place);
});

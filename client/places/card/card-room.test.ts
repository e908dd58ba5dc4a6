/*
 * Checks where a place ends up in the window once the picture has slid out from under a card, for
 * cards at the bottom, right and left.
 */
import { expect, test } from 'vitest';
import { pictureShift, type Surroundings } from './card-room.ts';

/**
 * The free strip runs from the bars at 110 to the card at 330, so its middle is 220.
 */
const upright: Surroundings = { W: 390, H: 844, left: 10, top: 330, right: 380, barsB: 110 };
const sideways: Surroundings = { W: 844, H: 390, left: 462, top: 10, right: 834, barsB: 60 };
const tablet: Surroundings = { W: 768, H: 1024, left: 0, top: 0, right: 400, barsB: 60 };
const desktop: Surroundings = { ...tablet, W: 1280 };
const none = { x: 0, y: 0 };

test.each([
  ['under a sheet', upright, [195, 422], none, [195, 220]],
  ['far down under it', upright, [60, 700], none, [60, 220]],
  ['above it', upright, [60, 250], none, [60, 250]],
  ['in sight thanks to the last card', upright, [195, 480], { x: 0, y: 300 }, [195, 180]],
  ['out of sight because of that', upright, [195, 250], { x: 0, y: 300 }, [195, 220]],
  ['under a panel at the right', sideways, [422, 195], none, [231, 195]],
  ['under a drawer at the left', tablet, [384, 512], none, [584, 512]],
  ['beside that', desktop, [640, 512], none, [640, 512]],
] as const)('a place %s comes to stand in the free part', (_, around, [x, y], shown, seen) => {
  // `shown` is the slide already in force: 480 less 300 is 180, which is in sight, so that slide
  // stays.
  const shift = pictureShift({ x, y }, shown, around);
  expect([x - shift.x, y - shift.y]).toEqual(seen);
});

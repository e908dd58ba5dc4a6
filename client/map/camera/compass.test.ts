import { expect, test } from 'vitest';
import { Compass, compassRotation, facedLetter } from './compass.ts';
import type { CompassPose } from './compass-dial.ts';

const TARGET = { x: 0, y: 0, z: 0 };

/** 1000 m away at 45 degrees; `bearing` is where the camera looks, clockwise from north. */
function looking(bearing: number, pitch = Math.PI / 4) {
  const rad = (bearing * Math.PI) / 180;
  const across = 1000 * Math.cos(pitch);
  return {
    position: {
      x: -Math.sin(rad) * across,
      y: 1000 * Math.sin(pitch),
      z: Math.cos(rad) * across,
    },
  };
}

test.each([
  [0, 0, 'N'],
  [90, -90, 'E'],
  [-90, 90, 'W'],
  [150, -150, 'SE'],
])('a view toward %d turns the needle by %d and reads %s', (bearing, degrees, letter) => {
  const rotation = compassRotation({ camera: looking(bearing).position, target: TARGET });
  expect(rotation).toBeCloseTo(degrees);
  expect(facedLetter(rotation)).toBe(letter);
});

test('a bearing between two letters takes the next one clockwise', () => {
  expect([-22.5, 22.5, 180, -180].map(facedLetter)).toEqual(['NE', 'N', 'S', 'S']);
});

function compass(reduced = false) {
  const drawn: CompassPose[] = [];
  const unit = new Compass({ draw: (pose) => drawn.push(pose) }, { reduced });
  return {
    update: (camera: ReturnType<typeof looking>, now: number) => unit.update(camera, TARGET, now),
    angle: () => drawn.at(-1)?.needle ?? Number.NaN,
    bob: () => drawn.at(-1)?.bob ?? Number.NaN,
    letter: () => drawn.at(-1)?.letter,
    writes: () => drawn.length,
  };
}

const FRAME_MS = 1000 / 60;

test('the needle swings the short way, a little too far, and rests', () => {
  const needle = compass();
  let now = 0;
  while (needle.update(looking(170), (now += FRAME_MS)));
  expect([needle.angle(), needle.letter()]).toEqual([-170, 'S']);

  const angles: number[] = [];
  while (needle.update(looking(-170), (now += FRAME_MS))) angles.push(needle.angle());
  expect(angles.every((angle) => Math.abs(angle) > 160)).toBe(true);
  expect(Math.min(...angles.filter((angle) => angle > 0))).toBeGreaterThan(165);
  expect(Math.min(...angles.filter((angle) => angle > 0))).toBeLessThan(169);
  expect(angles.length * FRAME_MS).toBeLessThan(1500);
  expect(needle.angle()).toBe(170);

  const before = needle.writes();
  expect(needle.update(looking(-170), now + 2000)).toBe(false);
  expect(needle.writes()).toBe(before);
});

test('the card rises while the camera climbs, and comes back', () => {
  const needle = compass();
  const bobs: number[] = [];
  let now = 0;
  needle.update(looking(0, 0.5), now);
  for (let step = 1; step <= 30; step++) {
    needle.update(looking(0, 0.5 + step * 0.01), (now += FRAME_MS));
    bobs.push(needle.bob());
  }
  expect(Math.min(...bobs)).toBeGreaterThan(-2.6);
  expect(bobs.at(-1)).toBeCloseTo(-2.5, 0);
  while (needle.update(looking(0, 0.8), (now += FRAME_MS)));
  expect(needle.bob()).toBe(0);
});

test('with reduced motion the needle is where it belongs', () => {
  const needle = compass(true);
  expect(needle.update(looking(123.4), 0)).toBe(false);
  expect([needle.angle(), needle.bob()]).toEqual([-123.4, 0]);
});

import { expect, test } from 'vitest';
import { type DragSample, glideFrom, leaveTrail, moveGlide } from './glide-path.ts';

const VIEW_M = 10_000;

/** A drag to the east that was so far, metres, at so many milliseconds. */
function trailOf(...samples: readonly (readonly [t: number, x: number])[]): DragSample[] {
  const trail: DragSample[] = [];
  for (const [t, x] of samples) leaveTrail(trail, { x, z: 0, t });
  return trail;
}

test.each([
  [
    'an even drag keeps its speed',
    [
      [0, 0],
      [40, 400],
      [80, 800],
    ],
    90,
    10,
  ],
  [
    'only its last part counts',
    [
      [0, 0],
      [100, 0],
      [140, 400],
      [180, 800],
    ],
    190,
    10,
  ],
  [
    'a drag that slows down keeps the last speed',
    [
      [0, 0],
      [40, 2000],
      [80, 2200],
    ],
    90,
    5,
  ],
  [
    'far ground that raced by does not go on racing',
    [
      [0, 0],
      [40, 50_000],
      [80, 100_000],
    ],
    90,
    80,
  ],
  [
    'a finger that rested lets go of a still map',
    [
      [0, 0],
      [80, 800],
    ],
    140,
    undefined,
  ],
  ['one event tells no speed', [[0, 0]], 1, undefined],
  [
    'on a slow device events come in bursts',
    [
      [0, 0],
      [8, 80],
      [16, 160],
    ],
    70,
    10,
  ],
] as const)('%s', (_, samples, releasedMs, speed) => {
  expect(glideFrom(trailOf(...samples), releasedMs, VIEW_M)?.vx).toBe(speed);
});

test.each([16, 85])('with %d ms a frame a glide only slows down, and ends softly', (frameMs) => {
  const glide = { vx: 3, vz: -4, t: 1000 };
  let [last, now, goesOn] = [5 * 50, 1000, true];
  while (goesOn) {
    now += frameMs;
    const step = moveGlide(glide, now, VIEW_M);
    const metres = Math.hypot(step.dx, step.dz);
    expect(metres).toBeLessThanOrEqual(last + 1e-9);
    [last, goesOn] = [metres, step.goesOn];
  }
  expect(last).toBeLessThan(VIEW_M / 500);
  expect(now).toBeLessThan(5000);
  expect(moveGlide({ vx: 3, vz: 0, t: 1000 }, 990, VIEW_M).dx).toBe(0);
});

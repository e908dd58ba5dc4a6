/*
 * Measures simple outlines whose share of the screen is known beforehand, with small hand-made
 * projections in place of a map's camera.
 */
import { expect, test } from 'vitest';
import { outlineTakesTap, type Project, screenAreaFraction } from './screen-share.ts';
import type { Ring } from './ski-area.ts';

/**
 * Repeats the first point at the end, since `screenAreaFraction` leaves out the last point of each
 * ring.
 */
const ring = (...points: [number, number][]): Ring => {
  const closed = [...points, points[0]];
  return { lon: closed.map(([x]) => x), lat: closed.map(([, y]) => y) };
};

/** In units of the screen, which runs from -1 to 1. */
const box = (x: number, y: number, width: number, height: number) =>
  ring([x, y], [x + width, y], [x + width, y + height], [x, y + height]);

/**
 * With w at 1 the division changes nothing, so coordinates are screen positions.
 */
const flat: Project = (x, y) => [x, y, 0, 1];

test.each<[string, Ring[], number]>([
  ['a quarter of the screen', [box(-1, -1, 1, 1)], 0.25],
  ['two rings that lie over each other count once', [box(-1, -1, 1, 1), box(-0.6, -1, 1, 1)], 0.35],
  ['what lies beside the screen is not covered', [box(0, 0, 9, 9)], 0.25],
  ['all of it', [box(-5, -5, 10, 10)], 1],
  ['nothing in view', [box(2, 2, 1, 1)], 0],
  ['a sliver between two rows', [box(-0.5, 0.001, 1, 0.001)], 0.00025],
])('%s', (_, rings, share) => {
  expect(screenAreaFraction(rings, flat)).toBeCloseTo(share, 6);
});

test('ground that runs on behind the camera covers what is seen of it', () => {
  // The camera stands 1 above the ground, looks north and sees 45° to each side: the lower half is ground.
  const onGround: Project = (east, north) => [east, -1, north - 0.2, north];
  expect(screenAreaFraction([box(-1e5, -1e5, 2e5, 2e5)], onGround)).toBeCloseTo(0.5, 2);
  // This box lies wholly at negative `north`, so w is negative and all of it is clipped away.
  expect(screenAreaFraction([box(-1, -3, 2, 2)], onGround)).toBe(0);
});

// The box is as wide as the screen, so its height alone sets the share. 0.4002 needs the second,
// finer reading: 256 rows give 102 / 256 = 0.398, which would take the tap, while 2048 rows give
// 820 / 2048 = 0.4004.
test.each([
  [0.3, true],
  [0.399, true],
  [0.4002, false],
  [0.45, false],
  [0, false],
])('an outline over %d of the screen takes taps: %s', (share, takes) => {
  expect(outlineTakesTap([box(-1, -1, 2, 2 * share)], flat)).toBe(takes);
});

test('an outline that can’t be projected takes none', () => {
  expect(outlineTakesTap([box(0, 0, 0.1, 0.1)], () => [0, Number.NaN, 0, 1])).toBe(false);
});

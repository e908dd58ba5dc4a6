/*
 * Cuts crests and valleys into segments and expects that no two of them cross.
 */
import { expect, test } from 'vitest';
import { type GroundLine, type NamedPoint, RANGES } from './lines.ts';

const segments = (lines: readonly GroundLine[]) =>
  lines.flatMap((line) => line.slice(1).map((end, at) => [line[at], end] as const));

/**
 * 1 if `c` lies left of the way from `a` to `b`, -1 if right, 0 if in line; a shared end gives 0,
 * which `< 0` lets pass.
 */
const turn = (a: NamedPoint, b: NamedPoint, c: NamedPoint) =>
  Math.sign((b.lon - a.lon) * (c.lat - a.lat) - (b.lat - a.lat) * (c.lon - a.lon));

test.each(RANGES)('in the $id no crest crosses a valley, save at a shared pass', (range) => {
  const crossings = segments(range.crests).flatMap(([a, b]) =>
    segments(range.valleys)
      .filter(([c, d]) => turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0)
      .map(([c, d]) => [a, b, c, d].map(({ lon, lat }) => `${lon} ${lat}`).join(' | ')),
  );
  expect(crossings).toEqual([]);
});

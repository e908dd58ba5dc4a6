/*
 * Checks how strokes are joined into one corridor, and how a corridor is cut and lengthened
 * without its arrays and ranges falling out of step.
 */
import { expect, test } from 'vitest';
import { linkStrokes } from './corridor.ts';
import { extendLink, sliceLink } from './corridor-part.ts';
import { at } from './made-up-strokes.ts';

// The gap is divided into round(gap / 25) parts with a connector at each inner boundary. From 96
// to 126 that is one part and no connector, to 156 two parts and one, to 196 four parts and three.
test.each([
  { why: 'touching', start: 96.9, connectors: [] },
  { why: 'little more than a step apart', start: 126, connectors: [] },
  { why: 'two steps apart', start: 156, connectors: [126] },
  { why: 'far apart', start: 196, connectors: [121, 146, 171] },
])('strokes $why have $connectors between them', ({ start, connectors }) => {
  // The middle stroke has a single point and gives no samples, yet it uses up its index: the third
  // stroke is 2 in `seg`, and `ranges` holds null in between.
  const { n, lat, s, rad, paint, seg, ranges } = linkStrokes([
    { path: [at(0), at(96)], radius: 40 },
    { path: [at(50)], radius: 40 },
    { path: [at(start), at(start + 48)], radius: 60 },
  ]);
  const metres = [0, 24, 48, 72, 96, ...connectors, start, start + 24, start + 48];
  expect(n).toBe(metres.length);
  for (const [i, each] of metres.entries()) {
    expect(s[i]).toBeCloseTo(each, 3);
    expect(lat[i]).toBeCloseTo(at(each)[1], 9);
  }
  const between = <Item>(value: Item) => connectors.map(() => value);
  expect([...rad]).toEqual([40, 40, 40, 40, 40, ...between(50), 60, 60, 60]);
  expect([...seg]).toEqual([0, 0, 0, 0, 0, ...between(-1), 2, 2, 2]);
  expect([...paint]).toEqual([1, 1, 1, 1, 1, ...between(0), 1, 1, 1]);
  expect(ranges).toEqual([{ i0: 0, i1: 4 }, null, { i0: n - 3, i1: n - 1 }]);
});

test('without a stroke to read the corridor is empty', () => {
  expect(linkStrokes([{ path: null, radius: 40 }])).toMatchObject({ n: 0, ranges: [null] });
});

test('a part of a corridor is a corridor, and reaches on to where it joins', () => {
  const north = (from: number) => Array.from({ length: 16 }, (_, i) => at(from + 25 * i));
  const whole = linkStrokes([
    { path: north(0), radius: 40 },
    { path: north(475), radius: 60 },
    { path: north(1000), radius: 80 },
  ]);
  // Six samples of the first stroke, three connectors and two samples of the second. The third
  // stroke lies outside, so its range becomes null rather than being dropped, and indexes still
  // match the strokes.
  const part = sliceLink(whole, 10, 20);
  expect([...part.s].map(Math.round)).toEqual(Array.from({ length: 11 }, (_, i) => 25 * i));
  expect([...part.seg]).toEqual([0, 0, 0, 0, 0, 0, -1, -1, -1, 1, 1]);
  expect([part.paint[8], part.paint[9], part.rad[8], part.rad[9]]).toEqual([0, 1, 50, 60]);
  expect(part.ranges).toEqual([{ i0: 0, i1: 5 }, { i0: 9, i1: 10 }, null]);

  // The part ends at 500 m, and 1.5 m more is under the 2 m limit, so the very same object comes
  // back.
  expect(extendLink(part, at(501.5))).toBe(part);
  const longer = extendLink(part, at(550));
  // Cutting the new sample off again must restore the part, which shows that lengthening changes
  // nothing before it.
  expect(sliceLink(longer, 0, 10)).toEqual(part);
  expect([longer.n, Math.round(longer.s[11]!), longer.rad[11], longer.seg[11]]).toEqual([
    12, 300, 60, 1,
  ]);
  expect(longer.ranges[1]).toEqual({ i0: 9, i1: 11 });
});

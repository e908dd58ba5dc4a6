/*
 * Checks the geometry that letters a name along a line, from the smoothed axis over the pins on it
 * to the finished layout on the screen. The cases share no state, and their coordinates are small
 * enough to work out by hand. Where a name cannot be lettered, the expected answer is null.
 */
import { expect, test } from 'vitest';
import {
  catmullRom,
  layoutPinned,
  type Point,
  pinFractions,
  pinOnPath,
  pointAt,
} from './range-curve.ts';

const rounded = (values: readonly number[]) => values.map((value) => Number(value.toFixed(2)));

test('a smoothed axis passes through all its points', () => {
  const axis: Point[] = [
    [0, 0],
    [10, 4],
    [20, 0],
  ];
  const smooth = catmullRom(axis, 10);
  // Two segments of ten points and the closing one make 21, so the axis points sit at 0, 10 and
  // 20.
  expect(smooth).toHaveLength(21);
  expect([smooth[0], smooth[10], smooth[20]]).toEqual(axis);
  expect(catmullRom(axis.slice(0, 2), 4)[1]).toEqual([2.5, 1]);
  expect([catmullRom(axis.slice(0, 1)), catmullRom([])]).toEqual([[[0, 0]], []]);
});

test('a place along a line is held to its ends', () => {
  const line: Point[] = [
    [0, 0],
    [10, 0],
    [10, 10],
  ];
  // 15 lies 5 into the second segment; -5 and 99 are held to the ends but keep a heading.
  expect([-5, 5, 15, 99].map((s) => pointAt(line, s))).toEqual([
    { x: 0, y: 0, a: 0 },
    { x: 5, y: 0, a: 0 },
    { x: 10, y: 5, a: Math.PI / 2 },
    { x: 10, y: 10, a: Math.PI / 2 },
  ]);
});

test('letters are pinned in the middle of the axis', () => {
  const { f, W } = pinFractions([10, 10, 10], 2);
  const axis: Point[] = [
    [0, 0],
    [100, 0],
  ];
  expect(W).toBe(36);
  // Each slot is 10 + 2 wide, so the first middle is 6 / 36 of the name: 0.5 + 0.8 * (1/6 - 0.5) =
  // 0.2333 of 100.
  expect(rounded(pinOnPath(axis, f, 0.8))).toEqual([23.33, 0, 50, 0, 76.67, 0]);
});

test.for<[name: string, seen: (Point | null)[], xs: number[] | null]>([
  [
    'left to right',
    [
      [0, 0],
      [20, 0],
      [40, 0],
    ],
    [0, 20, 40],
  ],
  [
    'right to left',
    [
      [40, 0],
      [20, 0],
      [0, 0],
    ],
    [0, 20, 40],
  ],
  ['a letter out of sight', [[0, 0], null, [40, 0]], null],
  [
    'back on itself',
    [
      [0, 0],
      [20, 20],
      [0, 40],
    ],
    null,
  ],
  [
    'too few letters',
    [
      [0, 0],
      [20, 0],
    ],
    null,
  ],
])('letters seen %s', ([, seen, xs]) => {
  // The path back on itself turns from π/4 to 3π/4, about 1.57: over this limit, but under the
  // default of 1.6.
  const layout = layoutPinned(seen, [10, 10, 10], { maxTurn: 1.5 });
  expect(layout?.glyphs.map(({ x }) => x) ?? null).toEqual(xs);
  if (layout)
    expect(layout.glyphs.map(({ i, a }) => [i, a])).toEqual([
      [0, 0],
      [1, 0],
      [2, 0],
    ]);
});

test('a name straight up the screen reads downward', () => {
  const layout = layoutPinned(
    [
      [5, 40],
      [5, 20],
      [5, 0],
    ],
    [10, 10, 10],
  );
  expect(layout?.glyphs.map(({ y }) => y)).toEqual([0, 20, 40]);
});

test('a long name takes a chain of boxes, and tells how tight its letters stand', () => {
  const seen = Array.from({ length: 7 }, (_, i): Point => [i * 9, i * 9]);
  const layout = layoutPinned(seen, Array(7).fill(12), { gap: 1, pad: 2 });
  // Boxes hold three, three and one letters: the first spans 0 to 18, padded by 2.
  expect(layout?.rects).toEqual([
    [-2, -2, 20, 20],
    [25, 25, 47, 47],
    [52, 52, 56, 56],
  ]);
  // Neighbours stand 12.73 apart and need 12 + 1, so they just overlap.
  expect(layout?.ratio).toBeCloseTo((9 * Math.SQRT2) / 13);
  expect(layoutPinned([[3, 4]], [12])).toMatchObject({ ratio: Infinity, glyphs: [{ a: 0 }] });
});

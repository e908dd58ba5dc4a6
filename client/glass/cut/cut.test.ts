// What is left of a layer under the panels, judged as the browser fills a path by "evenodd".
import { expect, test } from 'vitest';
import type { Box } from '../box.ts';
import type { GlassPanel } from '../panels.ts';
import { type CutRegion, clampRoundRect, cutPath, type GlassHole, rrPath } from './cut-path.ts';
import { outermost, regionIn, wholeWindow } from './holes.ts';
import { cutIsLoose, keepHoles } from './kept-holes.ts';

const hole = (box: Box, r = 0): GlassHole => ({ box, rad: [r, r, r, r] });

/** Arcs count as their chords. */
function isLeft(path: string, x: number, y: number): boolean {
  // One count runs over all parts of the path: a point in the frame and one hole crosses twice,
  // which is even, and so is cut.
  let crossings = 0;
  for (const part of path.split('Z').filter(Boolean)) {
    const points: [number, number][] = [];
    for (const [, command, text] of part.matchAll(/([MHVLA])([^MHVLA]*)/g)) {
      const numbers = text.split(' ').map(Number);
      const [lastX, lastY] = points.at(-1) ?? [0, 0];
      // H and V carry one number and take the other from the point before; of an arc only its end,
      // the last two numbers, is used.
      if (command === 'H') points.push([numbers[0], lastY]);
      else if (command === 'V') points.push([lastX, numbers[0]]);
      else points.push(numbers.slice(-2) as [number, number]);
    }
    for (const [at, [x0, y0]] of points.entries()) {
      const [x1, y1] = points[(at + 1) % points.length];
      // A corner shared by two sides counts once, and a level side never passes the first test, so
      // nothing is divided by zero.
      if (y0 > y !== y1 > y && x < x0 + ((y - y0) / (y1 - y0)) * (x1 - x0)) crossings++;
    }
  }
  return crossings % 2 === 1;
}

test('what lies in any panel is cut, however many overlap, and nothing else', () => {
  const limit: Box = [0, 0, 100, 80];
  // The point (35, 30) lies in the four boxes: their sets make 15 parts, and the frame makes 16,
  // an even number.
  const holes: CutRegion[] = [
    hole([-5, 10, 40, 50]),
    hole([20, 20, 60, 60]),
    hole([30, 5, 50, 70]),
    hole([30, 5, 50, 70]),
    {
      pts: [
        [55, 0],
        [100, 0],
        [100, 40],
      ],
      box: [55, 0, 100, 40],
    },
  ];
  // The slanted side runs from (55, 0) to (100, 40). Below y = 40 it would need x over 100, which
  // the samples don't reach.
  const isInHole = (x: number, y: number) =>
    holes.some((region) =>
      'pts' in region
        ? x - 55 > (y * 45) / 40
        : x > region.box[0] && y > region.box[1] && x < region.box[2] && y < region.box[3],
    );
  const path = cutPath(limit, holes) ?? '';
  const wrong: string[] = [];
  // The whole numbers that these steps meet, such as 11, 32 and 53, are no side of a box, where
  // the two tests could disagree.
  for (let x = 0.5; x < 100; x += 2.1) {
    for (let y = 0.5; y < 80; y += 2.1) {
      if (isLeft(path, x, y) === isInHole(x, y)) wrong.push(`${x} ${y}`);
    }
  }
  expect(wrong).toEqual([]);
});

test('a path is as short as its corners allow', () => {
  const { box } = hole([10, 20, 110, 70]);
  // Corners of 0 write no arc, so V70 is followed directly by H10.
  expect(rrPath({ box, rad: [8, 8, 0, 0] })).toBe(
    'M18 20H102A8 8 0 0 1 110 28V70H10V28A8 8 0 0 1 18 20Z',
  );
});

// The first left side moves to 0 - 12 = -12. The second stops at 10 - 2 * 20 = -30, since both
// corners must still fit.
test.each<[Box, number, Box | null]>([
  [[-500, 100, 300, 400], 12, [-12, 100, 300, 400]],
  [[-40, 100, 10, 400], 20, [-30, 100, 10, 400]],
  [[-500, -500, 5000, 5000], 0, [0, 0, 1000, 800]],
  [[1000, 0, 1200, 100], 0, null],
])('a hole of %j with corners of %d px reaches no further than it shows', (box, r, kept) => {
  expect(clampRoundRect(hole(box, r), [0, 0, 1000, 800])).toEqual(kept);
});

test('a panel within another one, or alike, makes no hole of its own', () => {
  const panel = (rect: Box) =>
    ({ rect, clip: [0, 0, 500, 500], shapeRects: null, op: 1 }) as unknown as GlassPanel;
  const [sheet, close, twin, other] = [
    panel([0, 0, 200, 200]),
    panel([150, 10, 190, 50]),
    panel([0, 0, 200, 200]),
    panel([100, 100, 300, 300]),
  ];
  // Of the two alike the earlier one stays; the last reaches out to 300 and keeps its hole.
  expect(outermost([sheet, close, twin, other])).toEqual([sheet, other]);
});

test('a hole is placed in the pixels of a zoomed layer', () => {
  const panel = { rect: [110, 120, 210, 220], clip: [0, 0, 900, 900], shape: null } as const;
  const layer = { ...wholeWindow(400, 400), origin: [10, 20], scale: 2 } as const;
  // (110 - 10) / 2 = 50 and (210 - 10) / 2 = 100; the radius is halved too.
  expect(regionIn(layer, { ...panel, rad: [20, 0, 0, 0] })).toEqual({
    box: [50, 50, 100, 100],
    rad: [10, 0, 0, 0],
  });
});

test('while it moves in its old hole, a panel keeps that', () => {
  const old = hole([0, 0, 100, 40], 20);
  const pressed = hole([3, 1, 97, 39], 19);
  const close = hole([10, 10, 20, 20]);
  const grown = hole([0, 0, 120, 40], 20);
  // A panel that fits its old hole gets that back, unless the callback refuses. A second one
  // inside the same hole becomes null but keeps its place in the list; one grown to 120 gets a new
  // hole.
  expect([
    keepHoles([old], [pressed]),
    keepHoles([old], [pressed], () => false),
    keepHoles([old], [pressed, close]),
    keepHoles([old], [grown]),
    keepHoles([], [null, pressed]),
  ]).toEqual([[old], [pressed], [old, null], [grown], [null, pressed]]);
  expect([cutIsLoose([old], [pressed]), cutIsLoose([pressed], [pressed])]).toEqual([true, false]);
});

/*
 * Checks the geometry of saved areas, from the bare distance up to the name. Points become an area
 * through makeArea, which then picks cells, quarters and tiles; blocks and names are worked out
 * from plain lists.
 */
import { expect, test } from 'vitest';
import { makeArea, rectSegDist } from './area.ts';
import { areaKm, areaName } from './area-name.ts';
import { blocksOf, cellsNear, quartersNear, tilesNear } from './pieces.ts';

// The corner case lies on x + y = 7. Its nearest point to (2, 2) is (3.5, 3.5), between both ends,
// hence 3 / √2 metres.
test.each([
  ['through the rectangle', [-1, 1, 3, 1], 0],
  ['along an edge', [0, 0, 2, 0], 0],
  ['on an edge’s line, but beyond it', [5, 0, 9, 0], 3],
  ['past a corner', [3, 4, 4, 3], Math.SQRT2 * 1.5],
  ['a point inside', [1, 1, 1, 1], 0],
  ['a point outside', [5, 6, 5, 6], 5],
])('distance to a line %s', (_, [ax, ay, bx, by], metres) => {
  expect(rectSegDist(0, 0, 2, 2, ax, ay, bx, by)).toBeCloseTo(metres, 9);
});

test('an area reaches as far as its radius, in every kind of piece', () => {
  // 500 m north of the border between two cells, so that 400 m stay within one of them.
  const point = [[[11.05, 47.1 + 500 / 110_574]]] as const;
  expect(cellsNear(makeArea(point, 400))).toEqual(['E0110_N0471']);
  // One metre past the border brings in the southern cell. Radius and extra add up, so 400 with
  // 101 more must find the same cells.
  const area = makeArea(point, 501);
  const cells = cellsNear(area);
  expect(cells).toEqual(['E0110_N0470', 'E0110_N0471']);
  expect(cellsNear(makeArea(point, 400), 101)).toEqual(cells);
  // The point's longitude is the seam between western and eastern quarters, so both sides count.
  const quarters = quartersNear(area, cells);
  expect(quarters).toEqual(
    ['q0', 'q1'].map((q) => `E0110_N0470_${q}`).concat(['q2', 'q3'].map((q) => `E0110_N0471_${q}`)),
  );
  expect(() => makeArea([])).toThrow('a tour with no points has no area');
});

test('blocks west of Greenwich start at their south-western cell too', () => {
  // Column -3 goes down to floor(-3 / 2) * 2 = -4; cutting towards zero would give -2.
  expect(blocksOf(['W0003_N0472', 'W0004_N0473', 'E0001_N0472'], 2)).toEqual([
    'W0004_N0472',
    'E0000_N0472',
  ]);
});

test('finds the tiles around a point, fewer in the finer levels', () => {
  const area = makeArea([[[11, 47]]], 0);
  const tiles = tilesNear(area, 10, 12, (z) => (z < 12 ? 30_000 : 0));
  const count = (level: number) => tiles.filter(([z]) => z === level).length;
  expect([count(10), count(12)]).toEqual([9, 1]);
  expect(tiles.find(([z]) => z === 12)).toEqual([12, 2173, 1440]);
});

test('an area is called after the nearest place, without the height in its name', () => {
  // The reach is twice the radius, 6000 m; 0.06 degrees north are about 6634 m, so the second
  // place stays out.
  const places = [
    { name: 'Hochjoch  2350 m', lon: 11, lat: 47 },
    { name: 'Far away', lon: 11, lat: 47.06 },
  ];
  expect(areaName(places, 11.001, 47, 3000)).toBe('Hochjoch, 3 km');
  expect(areaName(places, 12, 47, 3000)).toBe('Area 3 km');
  expect([999.6, 1000, 1500].map(areaKm)).toEqual(['1000 m', '1 km', '1.5 km']);
});

/*
 * Covers three steps that build on each other: which tiles a box needs, loading their hazards, and
 * telling which of these a line crosses. The polygons are small squares in degrees, and tiles come
 * from a list in memory instead of the network.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  type HazardFeature,
  hazardsCrossed,
  lineCrosses,
  loadHazardTiles,
  tilesForBox,
} from './crossed-hazards.ts';

const square = (west: number, south: number, size: number): LonLat[] => [
  [west, south],
  [west + size, south],
  [west + size, south + size],
  [west, south + size],
  [west, south],
];

const hazard = (properties: object, ...rings: LonLat[][]) =>
  ({
    properties,
    geometry: { type: 'Polygon', coordinates: rings },
  }) as HazardFeature;

/**
 * The second ring is a hole from 11.04 to 11.06 degrees east, so a point at 11.05, 47.05 lies
 * within the outer ring and still outside the hazard.
 */
const BOX = hazard({ id: 1 }, square(11, 47, 0.1), square(11.04, 47.04, 0.02));

test.each<[string, LonLat[], boolean]>([
  ['inside', [[11.01, 47.01]], true],
  [
    'through it between two points',
    [
      [10.9, 47.02],
      [11.2, 47.02],
    ],
    true,
  ],
  ['in its hole', [[11.05, 47.05]], false],
  [
    'up to its edge',
    [
      [11.2, 47.02],
      [11.1, 47.02],
    ],
    false,
  ],
  ['far off', [[11.5, 47.02]], false],
  ['no line', [], false],
])('a line %s', (_, line, crosses) => {
  expect(lineCrosses(line, BOX)).toBe(crosses);
});

test('lists each hazard under the line once, cautions first', async () => {
  const line: LonLat[] = [
    [11.24, 47.05],
    [11.26, 47.05],
  ];
  const around = (id: string, kind: string, label: string) =>
    hazard({ id, kind, label }, square(11.2, 47, 0.1));
  // The line passes 11.25 degrees east, where two tiles meet, so both lists are read. `b` is in
  // both but counts once, `x` has no geometry and drops out, and `z` comes last despite its label.
  const files = [
    [around('b', 'caution', 'B'), around('z', 'rockfall', 'Above all')],
    [around('b', 'caution', 'B'), around('a', 'caution', 'A'), { properties: { id: 'x' } }],
  ];
  const found = await loadHazardTiles(
    [11.24, 47.05, 11.26, 47.05],
    async (url) => {
      expect(url).toMatch(/^graph\/hazards\/10\/\d+\/\d+\.json$/);
      const features = files.shift();
      if (!features) throw new Error('offline');
      return { features };
    },
    'graph',
  );
  expect(files).toEqual([]);
  expect(hazardsCrossed(found, [line]).map(({ id }) => id)).toEqual(['a', 'b', 'z']);
});

test('asks for no more tiles than a tour can need', () => {
  const tileDeg = 360 / 1024;
  // Seven tile widths from 0.1 touch eight columns and eight rows, 64 tiles; an eighth width adds
  // a column, and the answer is then empty instead of cut short.
  expect(tilesForBox([0.1, 0.1, 0.1 + 7 * tileDeg, 0.1 + 7 * tileDeg])).toHaveLength(64);
  expect(tilesForBox([0.1, 0.1, 0.1 + 8 * tileDeg, 0.1 + 7 * tileDeg])).toEqual([]);
});

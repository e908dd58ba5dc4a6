import { expect, test } from 'vitest';
import { indexRegions, type RegionOutlines, regionAt, regionName } from './region-index.ts';

type Feature = NonNullable<RegionOutlines['features']>[number];

/** A closed square ring with its south-west corner at (w, s). */
const square = (w: number, s: number, side: number) => [
  [w, s],
  [w + side, s],
  [w + side, s + side],
  [w, s + side],
  [w, s],
];

const polygon = (id: string, ...rings: number[][][]): Feature => ({
  id,
  geometry: { type: 'Polygon', coordinates: rings },
});

const index = indexRegions({
  features: [
    polygon('holed', square(11, 47, 1), square(11.4, 47.4, 0.2)),
    polygon('later', square(11.9, 47, 0.5)),
    {
      properties: { id: 'parts', n: { en: 'Two parts', de: '' } },
      geometry: {
        type: 'MultiPolygon',
        coordinates: [[square(13, 46, 0.1)], [square(13.5, 46.5, 0.1)]],
      },
    },
    // Heights beside the positions are no further positions.
    polygon('west', [
      [-0.3, 42.1, 900],
      [-0.1, 42.1, 950],
      [-0.2, 42.3, 990],
      [-0.3, 42.1, 900],
    ]),
    { id: 'nowhere', geometry: null },
  ],
});

test.each([
  ['inside', 11.1, 47.1, 'holed'],
  ['in its hole', 11.5, 47.5, undefined],
  ['where two overlap, the first of the file', 11.95, 47.2, 'holed'],
  ['past the first', 12.1, 47.2, 'later'],
  ['in a second part', 13.55, 46.55, 'parts'],
  ['between the parts', 13.3, 46.3, undefined],
  ['west of Greenwich', -0.2, 42.15, 'west'],
  ['beside it, in the same cell', -0.29, 42.25, undefined],
  ['far from all', 5, 45, undefined],
  ['nowhere', Number.NaN, 47, undefined],
])('a place %s', (_, lon, lat, id) => {
  expect(regionAt(index, lon, lat)?.id).toBe(id);
});

test('a region has the name of the language, the English one, or its id', () => {
  const [parts, west] = ['parts', 'west'].map((id) => index.byId.get(id)!);
  expect([regionName(parts, 'de'), regionName(west)]).toEqual(['Two parts', 'west']);
});

test('a file without outlines holds no place', () => {
  expect(regionAt(indexRegions({}), 11, 47)).toBeNull();
});

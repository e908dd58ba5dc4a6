/*
 * Checks which outlines the hazard layer holds as a tour opens, is narrowed to named hazards,
 * leaves the map's range and closes. The tiles lie in a fake API, whose clock has to be advanced
 * before changed outlines can be expected.
 */
import { expect, test } from 'vitest';
import { fakeLineApi } from '../lines/fake-line-api.ts';
import { tilesCovering } from './hazard-files.ts';
import { HazardLayer } from './hazard-layer.ts';

const square = (lon: number, lat: number, side = 0.01) => [
  [
    [lon, lat],
    [lon + side, lat],
    [lon + side, lat + side],
    [lon, lat],
  ],
];
const hazard = (id: unknown, type: string, coordinates: unknown) => ({
  properties: { id, label: `Hazard ${id}` },
  geometry: { type, coordinates },
});

test('the hazards of an open tour are drawn once, whatever their tiles, and go with the tour', async () => {
  const api = fakeLineApi([11.2, 47]);
  const wide = hazard(42, 'MultiPolygon', [square(11.245, 47), square(11.2, 47.01)]);
  // The two tiles meet at 11.25 degrees.
  const [west, east] = tilesCovering([11.24, 47, 11.26, 47.02]);
  const folder = './places/overlays/tourgraph/tirol/hazards';
  // `far` ends at 11.01, west of the box's 11.19, so it is dropped although its tile is read.
  api.files.set(`${folder}/${west}.json`, {
    features: [
      wide,
      hazard('a', 'Polygon', square(11.2, 47)),
      hazard('far', 'Polygon', square(11, 47)),
    ],
  });
  api.files.set(`${folder}/${east}.json`, { features: [wide, hazard('line', 'LineString', [])] });
  const layer = new HazardLayer(api);
  const ids = () => layer.feats.map(({ id }) => id).sort();

  layer.showHazardsFor([11.19, 47, 11.26, 47.02]);
  await api.clock.advance(1000);
  expect(ids()).toEqual(['hz42.0', 'hz42.1', 'hza.0']);
  // The number 42 matches because ids are compared as text, and it keeps both rings of that
  // hazard.
  layer.showHazardsFor([11.19, 47, 11.26, 47.02], [42]);
  expect(ids(), 'until the others are there').toHaveLength(3);
  await api.clock.advance(1000);
  expect(ids()).toEqual(['hz42.0', 'hz42.1']);
  // The layer keeps the tour while another range has no index for it, so the outlines return
  // without a second `showHazardsFor`.
  for (const [region, there] of [
    ['pyrenees', []],
    ['alps', ['hz42.0', 'hz42.1']],
  ] as const) {
    api.view.region = region;
    layer.relocate();
    await api.clock.advance(1000);
    expect(ids()).toEqual(there);
  }
  layer.hideHazards();
  await api.clock.advance(1000);
  expect([layer.on, ids()]).toEqual([false, []]);
});

test('a box over too many tiles loses its east', () => {
  // Ten columns by ten rows would be 100 tiles; 64 leaves six whole columns from 526 and four
  // tiles of the next.
  const keys = tilesCovering([5, 44, 8.1, 46.1]);
  expect(keys).toHaveLength(64);
  expect(keys[0]?.split('/')[1]).toBe('526');
});

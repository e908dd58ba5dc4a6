/*
 * Follows lines across two made-up hazards and checks both what is told of them and what is drawn.
 * `hazardsOnMap` wires the code to a fake clock, a site that can be switched off and a log of
 * outline calls. Reads finish only as the clock advances, so whatever a test sees before that
 * comes from hazards read earlier.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { createKnownHazards } from './known-hazards.ts';

/**
 * A square of 0.02 degrees with its south-west corner at the given point. Hazard 7 thus spans
 * latitudes 46.99 to 47.01, and hazard 8 spans 47.1 to 47.12.
 */
const hazard = (id: number, label: string, west: number, south: number) => ({
  properties: { id, kind: 'caution', label },
  geometry: {
    type: 'Polygon',
    coordinates: [
      [
        [west, south],
        [west + 0.02, south],
        [west + 0.02, south + 0.02],
        [west, south + 0.02],
      ],
    ],
  },
});
const FILE = {
  features: [hazard(7, 'Steilhang', 11.26, 46.99), hazard(8, 'Spalten', 11.26, 47.1)],
};

const eastward = (lat: number): LonLat[] => [
  [11.2, lat],
  [11.3, lat],
];
const OVER_SLOPE = [eastward(47)];
const OVER_GLACIER = [eastward(47.11)];

function hazardsOnMap() {
  const runtime = fakeRuntime();
  const site = { isDown: false };
  const drawn: unknown[] = [];
  const known = createKnownHazards(
    { runtime, roots: { SITE: '..' } },
    {
      // Each call adds one entry, so `drawn` also shows when the outlines were left alone.
      showHazardsFor: (_, ids) => void drawn.push(ids),
      hideHazards: () => void drawn.push('none'),
    },
    () => {},
    async (url) => {
      // Of two tiles, the western one has none.
      if (!url.startsWith('../places/overlays/tourgraph/tirol/hazards/10/544/')) {
        // A 404 means that the tile has no hazards and counts as read. The 500 below counts as
        // unread and is tried again.
        throw statusError(404, url);
      }
      if (site.isDown) throw statusError(500, url);
      return FILE;
    },
  );
  const labels = () => known.told.hazards?.map(({ label }) => label);
  return { runtime, site, drawn, known, labels };
}

test('hazards that cannot be read are told as unread until they have come', async () => {
  const { runtime, site, drawn, known, labels } = hazardsOnMap();
  site.isDown = true;
  known.follow(OVER_SLOPE);
  for (const waitMs of [100, 30_000]) {
    await runtime.advance(waitMs);
    expect(known.told).toEqual({ hazards: [], areHazardsUnread: true });
  }
  site.isDown = false;
  await runtime.advance(60_000);
  expect([labels(), known.told.areHazardsUnread]).toEqual([['Steilhang'], false]);
  // One entry only: while nothing could be read, the list of ids stayed empty, and an unchanged
  // list touches no outlines.
  expect(drawn).toEqual([['7']]);
});

test('a tour that is led elsewhere has the hazards of its new way, also while the old ones are being read', async () => {
  const { runtime, drawn, known, labels } = hazardsOnMap();
  known.follow(OVER_SLOPE);
  // The second line makes the first read unwanted. Its result is dropped, so hazard 7 never
  // reaches the map.
  known.follow(OVER_GLACIER);
  await runtime.advance(100);
  expect([labels(), drawn]).toEqual([['Spalten'], [['8']]]);

  // Latitude 47.05 runs between the squares, north of 47.01 and south of 47.1, so the outlines are
  // taken away.
  known.follow([eastward(47.05)]);
  await runtime.advance(100);
  expect([labels(), drawn.at(-1)]).toEqual([[], 'none']);
});

test('outlines stay while a tour is led along them, and are right without a signal too', async () => {
  const { runtime, site, drawn, known, labels } = hazardsOnMap();
  known.follow([...OVER_SLOPE, ...OVER_GLACIER]);
  await runtime.advance(100);
  site.isDown = true;
  known.follow([eastward(47.005), ...OVER_GLACIER]);
  // Checked before the clock moves: the new line is compared at once with the hazards already
  // read. At 47.005 it still crosses hazard 7, so the ids stay `8,7` and nothing is drawn again.
  expect(labels()).toEqual(['Spalten', 'Steilhang']);
  await runtime.advance(100);
  known.follow(OVER_GLACIER);
  expect([labels(), drawn]).toEqual([['Spalten'], [['8', '7'], ['8']]]);
  expect(known.told.areHazardsUnread).toBe(false);
});

// Without a point there is no box, so nothing is left unread. Two legs of one point each have a
// box around hazard 7, but the gap between legs is no way and crosses nothing. The long line gets
// no tiles to ask for, which is told as unread.
test.each<[string, LonLat[][], object]>([
  ['no legs', [], { hazards: [], areHazardsUnread: false }],
  [
    'legs on both sides of a hazard',
    [[[11.2, 47]], [[11.3, 47]]],
    { hazards: [], areHazardsUnread: false },
  ],
  [
    'more length than anybody reads hazards for',
    [
      [
        [6, 44],
        [12, 47],
      ],
    ],
    { hazards: [], areHazardsUnread: true },
  ],
])('what is told of a tour with %s', async (_, lines, told) => {
  const { runtime, known } = hazardsOnMap();
  known.follow(lines);
  await runtime.advance(100);
  expect(known.told).toEqual(told);
});

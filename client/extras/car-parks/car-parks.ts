// Car parks. They come in the files of the roads, and show while the roads do.
import { h } from '../../core/dom.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import { signCard } from '../cards/sign-card.ts';
import type { ParkingRecord } from '../roads/road-tile.ts';
import type { RoadsLayer, RoadTile } from '../roads/roads-layer.ts';
import { createSignLayer, type SignSource } from '../signs/create-sign-layer.ts';
import { letterFace } from '../signs/letter-face.ts';
import type { Sign, SignHost, SignKind } from '../signs/sign-layer.ts';
import { byImportance } from '../signs/sign-tiles.ts';
import { carParkCard, carParkWords } from './car-park-card.ts';
import { parkScore, parkTier, type Tier } from './park-tier.ts';

/**
 * The record as read from the file, with its place in the world, its key and its rank added by
 * `parksOf`.
 */
export interface CarPark extends Sign, ParkingRecord {
  readonly t: Tier;
}

/**
 * One face for all car parks, shared by the signs and the card.
 */
export const PARK_FACE = letterFace('P', '#93a8ff');

/** Metres by tier, the most important first: of the view, and of ground from the camera to the sign. */
const GATES_M = [8000, 4500, 2200];
/**
 * Read at `t - 1`, so tier 1 takes 11,000 and tier 3 takes 3200.
 */
const REACHES_M = [11_000, 6500, 3200];

/** What the roads have read, and nothing more. */
function carParksIn(host: SignHost, files: RoadsLayer['files']): SignSource<CarPark> {
  // Keyed by the tile object itself: each tile is worked out once, and its car parks can go as
  // soon as nothing else holds the tile.
  const byTile = new WeakMap<RoadTile, readonly CarPark[]>();
  // Null asks for a new list at the next read; an empty list is a valid answer and stays.
  let signs: readonly CarPark[] | null = null;

  function parksOf(tile: RoadTile, key: string): readonly CarPark[] {
    const known = byTile.get(tile);
    const frame = host.frame();
    // Without a frame no place can be worked out. The empty answer is not stored in `byTile`, so a
    // later build tries this tile again.
    if (known || !frame) return known ?? [];
    const parks = tile.parking.map((park, i) => {
      const [x, z] = frame.toWorld(park.lon, park.lat);
      // The index makes the key unique within its tile, as the tile's own key does among tiles.
      return { ...park, x, z, _k: `${key}:${i}`, t: parkTier(park), sc: parkScore(park) };
    });
    byTile.set(tile, parks);
    return parks;
  }

  // Drops the joined list but not the work done per tile, so the next read has to place new tiles
  // only.
  function forget(): void {
    signs = null;
    host.poke();
  }
  // Claims no tile for itself. Being told to schedule loads nothing here; it just makes the list
  // be built anew.
  files.readers.add({ keeps: () => false, schedule: forget });

  return {
    get signs() {
      // Built on first read and then kept, since flattening and sorting all tiles at every read
      // would be wasteful.
      signs ??= [...files.tiles].flatMap(([key, tile]) => parksOf(tile, key)).sort(byImportance);
      return signs;
    },
    // Nothing to switch or to follow: the files belong to the roads.
    setOn: () => {},
    relocate: forget,
    follow: () => {},
  };
}

export function createCarParks(
  host: SignHost,
  sheet: MapSheet,
  files: RoadsLayer['files'],
): SignKind<CarPark> {
  return {
    layer: createSignLayer<CarPark>({
      host,
      sheet,
      source: carParksIn(host, files),
      areaPx2: 90_000,
      gates: { farthestM: GATES_M[0], of: ({ t }) => GATES_M[t - 1] },
      // Tiers count from 1 and the lists from 0.
      reachOf: ({ t }) => REACHES_M[t - 1],
      radiusOf: ({ t }) => (t === 1 ? 8.5 : 7.5),
      faceOf: () => PARK_FACE,
    }),

    words(park) {
      // Relies on `carParkWords` putting a non-empty text first.
      const [name, ...what] = carParkWords(park);
      return [h('b', '', name), ...what.map((words) => ` · ${words}`)];
    },

    card(park) {
      // Read when the card is made. Where no height is to be had, NaN makes the card leave out its
      // elevation row.
      const groundM = host.ts()?.finestHeightAt(park.x, park.z) ?? Number.NaN;
      return signCard(carParkCard(park, PARK_FACE, groundM));
    },
  };
}

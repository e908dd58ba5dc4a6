// All names of the range on the screen, from its own places to the large ranges on the globe.

import { t } from '../../core/language/i18n.ts';
import { escHtml } from '../../core/markup.ts';
import { createSlices, type IsLate } from '../../core/slices.ts';
import { OV_REGIONS } from '../../geo/overview-geo.ts';
import { REGIONS, type Region, type RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { fallbackPlaces } from '../fallback-places.ts';
import type { PlacesHost } from '../places-host.ts';
import { middleOf, setAxis } from './name-axis.ts';
import type { PlaceNames } from './place-names.ts';
import { RANGES } from './range-crests.ts';

const RANGE_PX = 15;
/** Above all other names. */
const GLOBE_PRIO = 200_000;

export interface RegionNamesParts {
  readonly names: Pick<PlaceNames, 'addPlaceLabel'>;
  /** The range's places, as far as they have been read. */
  baseOf(id: RegionId): readonly PlaceRow[] | null;
  /** The labels have been cleared. */
  cleared(): void;
  /** The range's own names stand. */
  completed(): void;
}

/** The answer lays them out anew. */
export function createRegionNames(
  { S, env, map, runtime }: Pick<PlacesHost, 'S' | 'env' | 'map' | 'runtime'>,
  { names, baseOf, cleared, completed }: RegionNamesParts,
): () => void {
  const slices = createSlices(runtime);

  /** Places of other ranges stay known. */
  function setRegionBase(rows: readonly PlaceRow[] | null): void {
    S.placesBase = rows;
    if (rows) S.places = [...new Set([...(S.places ?? []), ...rows])];
  }

  function addRanges(): void {
    const { region, frame } = S;
    if (!region || !frame) return;
    for (const { name, axis } of RANGES) {
      const [lon, lat] = middleOf(axis);
      if (!region.has(lon)) continue;
      const label = names.addPlaceLabel({ name, kind: 'range', lon, lat, tier: 1 });
      setAxis(label, name, RANGE_PX, frame);
    }
  }

  /** A frame goes on beyond its range, so the other range's name stands where that lies on the Earth. */
  function addGlobeLabels(): void {
    if (!S.globe || !S.frame) return;
    for (const { id, name } of Object.values(REGIONS)) {
      const { lon, lat } = OV_REGIONS[id].pose;
      const [x, z] = S.frame.toWorld(lon, lat);
      const classes = 'lbl k-range k-globe';
      const label = env.labels.add(x, z, escHtml(t(name)), classes, Infinity, 0, GLOBE_PRIO);
      Object.assign(label, { globe: true, hoverable: false });
    }
  }

  /** In slices: a range has tens of thousands of places. */
  function* addPlaces(region: Region, places: readonly PlaceRow[], isLate: IsLate) {
    for (const place of places) {
      if (region.has(place.lon)) names.addPlaceLabel(place);
      if (isLate()) yield;
      if (S.region !== region) return;
    }
    completed();
    map.poke();
  }

  return function addRegionLabels(): void {
    const { region } = S;
    if (!region) return;
    slices.cancel();
    env.labels.clear();
    cleared();
    setRegionBase(baseOf(region.id));
    addRanges();
    addGlobeLabels();
    const places = S.placesBase ?? fallbackPlaces();
    slices.run((isLate) => addPlaces(region, places, isLate), true);
  };
}

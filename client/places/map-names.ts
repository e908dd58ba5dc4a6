// All names of places on the map, and the glow of the open one among them.
import type { PlaceRow } from '../map/ports/places.ts';
import type { RangeFiles, ReadFile } from './files/range-files.ts';
import { createCuratedNames } from './names/curated-names.ts';
import { createPlaceNames, type PlaceLabel, type PlaceNames } from './names/place-names.ts';
import { createRegionNames } from './names/region-names.ts';
import type { PlacesHost } from './places-host.ts';
import { createGlow, type Glow } from './show/glow.ts';
import { createRegionPlaces, type TiledPlaces } from './tiles/region-places.ts';

/** The switches whose names the squares hold. */
const TILE_SWITCHES = ['lbl-peaks', 'lbl-towns', 'pistes'] as const;

export interface MapNamesParts {
  readonly read: ReadFile;
  readonly files: Pick<RangeFiles, 'loaded'>;
  /** The folder that holds `places/regions/`. */
  readonly tileRoot: string;
}

export interface MapNames
  extends Pick<PlaceNames, 'setLabelGroupOff' | 'applyPassToLabels'>,
    Pick<Glow, 'highlightPlace'> {
  readonly regionPlaces: TiledPlaces;
  loadCurated(): Promise<void>;
  /** Lays out all names of the range on the screen anew. */
  addRegionLabels(): void;
}

export function createMapNames(
  ctx: Pick<PlacesHost, 'S' | 'env' | 'runtime' | 'map' | 'neighbours'>,
  parts: MapNamesParts,
): MapNames {
  const { S, env, map, neighbours } = ctx;
  const names = createPlaceNames(ctx, {
    added: (label) => curated.markCurated(label),
    removed: (label) => curated.release(label),
  });
  const curated = createCuratedNames(ctx, names, parts.read);
  const glow = createGlow(ctx, names);

  function removeRows(rows: readonly PlaceRow[], labels: readonly PlaceLabel[]): void {
    const gone = new Set(rows);
    S.places = S.places?.filter((row) => !gone.has(row)) ?? null;
    const isOpenGone = labels.some((label) => label === S.highlight);
    if (isOpenGone) glow.forget();
    for (const label of labels) names.remove(label);
    // Other names of the same square may come right now, that of the open place among them.
    if (isOpenGone) queueMicrotask(relight);
    map.poke();
  }

  function relight(): void {
    const { region, highlightPlace, highlight } = S;
    if (highlightPlace && !highlight && region?.has(highlightPlace.lon)) {
      glow.highlightPlace(highlightPlace);
    }
  }

  const regionPlaces = createRegionPlaces<PlaceLabel>({
    clock: ctx.runtime,
    read: parts.read,
    root: parts.tileRoot,
    enabled: () => TILE_SWITCHES.some((id) => neighbours.mapOv.isOn(id)),
    region: () => S.region?.id,
    frame: () => S.frame,
    target: map.target,
    viewDist: map.viewDistance,
    flat: () => env.labels.flat,
    footprint: map.groundFootprint,
    poke: map.poke,
    add(rows) {
      S.places = [...(S.places ?? []), ...rows];
      map.poke();
      const labels = rows.map((row) => names.addPlaceLabel(row));
      glow.settle();
      return labels;
    },
    remove: removeRows,
  });

  return {
    regionPlaces,
    loadCurated: curated.loadCurated,
    addRegionLabels: createRegionNames(ctx, {
      names,
      baseOf: parts.files.loaded,
      cleared() {
        curated.forget();
        glow.forget();
      },
      completed() {
        curated.rangeNamed();
        regionPlaces.showAgain();
        glow.settle(); // a place may have been opened before its name stood
        relight();
      },
    }),
    highlightPlace: glow.highlightPlace,
    setLabelGroupOff: names.setLabelGroupOff,
    applyPassToLabels: names.applyPassToLabels,
  };
}

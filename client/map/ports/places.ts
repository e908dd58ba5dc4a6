// Named places: their files, finding one and showing it.
import type { RegionId } from '../../geo/regions.ts';
import type { FlyToOptions } from '../map-handle.ts';
import type { LabelGroup } from './extras.ts';

/** What a file does not give is absent, or 0 and "" where the reader fills it in. */
export interface PlaceRow {
  readonly name: string;
  /** "peak", "town", "village", "ski", "hut", "glacier", "valley", "pass", "lake" and others. */
  readonly kind: string;
  readonly lat: number;
  readonly lon: number;
  /** Metres above the sea, 0 for unknown. */
  readonly ele?: number;
  /** 1, the most prominent, to 4. */
  readonly tier?: number;
  /** Folded search words, joined by "|". */
  readonly terms?: string;
  readonly region?: RegionId;
  /** Wikidata id. */
  readonly wd?: string;
  /** Of a peak: prominence in metres, and kilometres to the next higher one. */
  readonly prom?: number;
  readonly iso_km?: number;
  /** Of a ski area: from the ski-area file, its id there, kilometres of slopes, lifts. */
  readonly osm?: boolean;
  readonly sid?: string;
  readonly km?: number;
  readonly nl?: number;
}

export interface SlugResolution {
  readonly place: PlaceRow | null;
  readonly suggestions: readonly PlaceRow[];
}

/** The camera as an address gave it: metres away, degrees from straight down. */
export interface PlacePose {
  readonly d?: number;
  readonly tilt?: number;
}

/** A name on the map that a tap or the pointer means. */
export interface NamedPlace {
  readonly place: PlaceRow;
  /** The name is lettered along it, and each letter stands on a part of it. */
  readonly isLettered: boolean;
  /** Null for a place that has no card. */
  readonly openCard: (() => void) | null;
}

export interface Places {
  /** At a point of the window. */
  labelPlaceAt(x: number, y: number, touch: boolean): NamedPlace | null;
  loadSearchIndex(options?: { all?: boolean; region?: RegionId }): Promise<readonly PlaceRow[]>;
  /** Every place file has been read: a name without a match has none. */
  isIndexComplete(): boolean;
  /** Tells the reader why places are missing. */
  missingWords(): string;
  resolvePlace(rows: readonly PlaceRow[], slug: string): SlugResolution;
  /** The same among all places there are, which it reads. */
  findPlace(slug: string, region?: RegionId): Promise<SlugResolution>;
  /** The range's labels and first search rows, after the first paint. */
  loadPlaces(): Promise<void>;
  /** Another range has come onto the map: its names follow, if it is still there by then. */
  useRegionPlaces(id: RegionId): Promise<void>;
  /** Brings the range of the place onto the map first; settles when the flight there begins. */
  flyThere(lon: number, lat: number, options: FlyToOptions & { dist: number }): Promise<void>;
  /** `isClosed`: it glows on the map, and its panel stays closed. */
  showPlace(
    place: PlaceRow,
    options?: { fly?: boolean; pose?: PlacePose; fromHistory?: boolean; isClosed?: boolean },
  ): Promise<void>;
  /** Takes all names of a group off the map, or puts them back. */
  setLabelGroupOff(group: LabelGroup, off: boolean): void;
}

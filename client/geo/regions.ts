// The mountain ranges, each drawn in a metre frame of its own. A further one needs more than a row here: search the
// code for the id of one that is there.
import { addressOf } from '../core/published.ts';

export type RegionId = 'alps' | 'pyrenees';

export interface Region {
  readonly id: RegionId;
  /** A message key: shown through `t`. */
  readonly name: string;
  /** What the range's `Frame` is made of. */
  readonly frame: { readonly lon0: number; readonly lat0: number; readonly latRef: number };
  /** The opening view. */
  readonly home: RangeView;
  /** Whether a longitude belongs to the range. */
  has(lon: number): boolean;
  readonly places: PlaceFiles;
}

export interface RangeView {
  /** The point looked at, and its height in metres before exaggeration. */
  readonly lon: number;
  readonly lat: number;
  readonly h: number;
  /** Metres from there to the camera. */
  readonly dist: number;
  /** Degrees clockwise from north that the camera looks toward. */
  readonly az: number;
  /** Degrees from straight down. */
  readonly tilt: number;
}

export interface PlaceFiles {
  /** The range's own dense index. Like `ski`, relative to the page. */
  readonly core?: string;
  readonly ski: string;
  /** What `core` leaves out, for search only. Under the site's root. */
  readonly search: string;
}

/** Degrees east, in the gap between the ranges. */
const SPLIT_LON = 3.95;

export const REGIONS: Readonly<Record<RegionId, Region>> = {
  alps: {
    id: 'alps',
    name: 'Alps',
    frame: { lon0: 4, lat0: 49, latRef: 46.5 },
    home: { lon: 11.1195, lat: 46.9963, h: 2900, dist: 15_000, az: 252, tilt: 66 },
    has: (lon) => lon >= SPLIT_LON,
    places: {
      core: `./${addressOf('alpinePlaces')}`,
      ski: `./${addressOf('skiPlaces', 'alps')}`,
      search: addressOf('searchPlaces', 'alps'),
    },
  },
  pyrenees: {
    id: 'pyrenees',
    name: 'Pyrenees',
    frame: { lon0: -2.8, lat0: 44.05, latRef: 42.7 },
    home: { lon: 0.6, lat: 42.65, h: 1800, dist: 70_000, az: 0, tilt: 44 },
    has: (lon) => lon < SPLIT_LON,
    places: {
      ski: `./${addressOf('skiPlaces', 'pyrenees')}`,
      search: addressOf('searchPlaces', 'pyrenees'),
    },
  },
};

/** The range that a longitude belongs to; the first one when no range claims it. */
export function regionOfLon(lon: number): RegionId {
  const rows = Object.values(REGIONS);
  return (rows.find((region) => region.has(lon)) ?? rows[0]).id;
}

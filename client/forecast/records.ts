// The records of the published forecast, as its files have them and as the page adds to them.
import type { FieldStats } from '../core/raster/nq1.ts';

/** The product with 30 m squares, by its id. */
export const FINE = 'dezorozer_30m';

/** One product of a day in the manifest. */
export interface ProductEntry {
  /** YYYYMMDDHH, UTC. */
  run: string;
  lead_h: number;
  /** Under the data root: the folder `<product>/<date>/<run>`, or an index file ending in ".json". */
  path: string;
  product?: string;
  date?: string;
  /** Only from the station-corrected tree: its address, and production's entry of the same run. */
  root?: string;
  fallback?: ProductEntry;
}

export interface ManifestDay {
  dezorozer_30m?: ProductEntry;
  coarse_120m?: ProductEntry;
  /** Paths under the data root. */
  stations?: string;
  overview?: string;
}

/** `current.json`. */
export interface ForecastManifest {
  /** The day that the pipeline calls today, YYYY-MM-DD. */
  today?: string;
  latest_run?: string;
  /** ISO instant. */
  generated?: string;
  /** A past season under new dates, not a forecast. */
  fixture?: boolean;
  accuracy?: string;
  dates: Record<string, ManifestDay>;
}

/** Where a product's entry says that its index lies. */
export const productIndexUrl = (root: string, path: string) =>
  path.endsWith('.json') ? `${root}/${path}` : `${root}/${path}/index.json`;

/** A day's `index.json` of one product. */
export interface ProductIndex {
  /** "dezorozer_30m" or "coarse_120m". */
  product: string;
  date: string;
  run: string;
  /** Ids of the cells that have a field. */
  cells: string[];
  /** File size by cell. */
  bytes: Record<string, number>;
  n_cells?: number;
  stats?: Record<string, FieldStats>;
  model?: string | Record<string, unknown>;
  /** Added on loading: the device's list of an earlier run, since the network did not bring this one's. */
  standsIn?: boolean;
  /** Added on loading: the cells as a set, and the data root that the index was read from. */
  cellSet?: Set<string>;
  root?: string;
  /** Only in a merged index: the root of cells that production alone has, and the corrected cells. */
  cellRoot?: Map<string, string>;
  corrected?: Set<string>;
  /** Why a merged index has the corrected cells alone, or production's, unless the server lacks the others. */
  unread?: unknown;
}

/** One day of the forecast calendar, published or not. */
export interface DayRow {
  date: string;
  entry: ManifestDay | undefined;
  /** The 30 m and the 120 m product in use. */
  fine: ProductEntry | undefined;
  coarse: ProductEntry | undefined;
  stations: string | undefined;
  overview: string | undefined;
  /** Whether the day has anything to show. */
  any: boolean;
  /** Days from today, negative in the past. */
  rel: number;
  /** The day taken as today when the rows were built. */
  today: string;
  /** Snow of a past winter, which is no forecast for the day that it is listed under. */
  isExample?: boolean;
  /** Only with the station-corrected tree laid over: production's entry, and the tree's. */
  fineProd?: ProductEntry | undefined;
  fineSt?: ProductEntry | undefined;
}

/** The snow field of one cell on one day. */
export interface FieldEntry {
  /** Half floats of metres, row by row from the north; no data is -1. */
  readonly u16: Uint16Array;
  readonly w: number;
  readonly h: number;
  readonly product: string;
  readonly stats: FieldStats | null;
  /** From the station-corrected tree. */
  readonly isCorrected?: boolean;
  /** The device's copy, maybe of an earlier run: the network did not bring it. */
  readonly standsIn?: boolean;
}

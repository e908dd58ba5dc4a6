// What is known of the sources of imagery: which there are, which one draws a tile, and whom to credit.
// The pictures themselves are the terrain scene's.
import type { GeoBox } from '../../geo/rectangles.ts';
import type {
  ImageryProvider,
  ProviderModule,
  Ring,
} from '../../imagery-providers/imagery-provider.ts';
import type { UploadQueue } from '../upload-queue.ts';

/** A country's source, off until somebody switches it on. */
export interface ProviderEntry {
  readonly id: string;
  readonly row: ImageryProvider;
  readonly polys: readonly Ring[];
  on: boolean;
}

/** The plain part of a row that reading a tile takes, with its defaults filled in. */
export interface ProviderRow {
  readonly id: string;
  readonly url: string;
  readonly addressing: 'quadkey' | 'zyx';
  readonly maxZoom: number;
  readonly minZoom: number;
  readonly bbox: GeoBox | null;
  /** Absolute; only of winter imagery that lists its tiles. */
  readonly indexUrl: string | null;
}

/** `index.json` of a pyramid of winter pictures. */
export interface WinterIndex {
  readonly zooms?: readonly number[];
  readonly bbox?: GeoBox;
  /** Part of every tile's address, so that a new pyramid is not read from caches. */
  readonly version?: string;
  /** By level: the tiles that exist, as pairs, as "x/y", or as a bitmap. */
  readonly tiles?: Readonly<
    Record<string, readonly (string | readonly [x: number, y: number])[] | TileBitmap>
  >;
}

/** nx by ny tiles from (x0, y0), by rows from the north-west, the highest bit of a byte first. */
export interface TileBitmap {
  readonly x0: number;
  readonly y0: number;
  readonly nx: number;
  readonly ny: number;
  /** Base64. */
  readonly bits: string;
}

/** Where winter imagery exists, a byte a tile: 255 or 0, by rows from the north. */
export interface CoverageRaster {
  readonly w: number;
  readonly h: number;
  readonly mask: Uint8Array;
  readonly zoom: number;
  readonly bbox: GeoBox;
}

export type Season = 'summer' | 'winter';

/** For diagnosis. */
export interface ImageryStats {
  /** Null until winter pictures were found. */
  readonly winterSet: string | null;
  readonly uploads: ReturnType<UploadQueue['stat']>;
  readonly season: Season | null;
}

export interface ImageryRegistry {
  /** In the order of registration, which decides where two cover one place. */
  readonly extra: readonly ProviderEntry[];
  /** Moves when a country's source is switched. */
  readonly provRev: number;
  /** Null until the winter pictures were found; the index also when it lists no tiles. */
  readonly winterRow: ProviderRow | null;
  readonly winterIndex: WinterIndex | null;
  /** Whether winter pictures are laid over the others. */
  readonly winter: boolean;
  /** Null until it was first set. */
  readonly season: Season | null;
  /** Called when the winter row has been filled, and when a source draws its first tile. */
  onWinter: (() => void) | null;
  onUse: (() => void) | null;

  /**
   * Answers whether winter pictures are published, once that is known. `set` "matched" looks for the
   * colour-matched ones only.
   */
  loadWinter(root: string, template?: string, set?: string): Promise<boolean>;
  winterOn(on: boolean): void;
  winterCoverage(): CoverageRaster | null;
  /** Null when the row has no id or address. */
  addProvider(module: ProviderModule): ProviderEntry | null;
  setProvider(id: string, on: boolean): void;
  /** Id of the source under a tile, winter pictures aside. */
  baseFor(bounds: { w: number; e: number; s: number; n: number }): string;
  /** A source has drawn a tile. */
  _use(id: string): void;
  /** The lines that must be shown, in the order of first tiles. */
  credits(): string[];
  setSeason(season: Season): void;
  stats(): ImageryStats;
}

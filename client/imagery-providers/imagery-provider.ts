// What the map knows of a source of imagery, and where such a source has any.
import type { GeoBox } from '../geo/rectangles.ts';

export interface ImageryProvider {
  /** Lower-case letters, digits and "-": part of cache keys and of stored tours. */
  readonly id: string;
  /** The source's own name, and the words that people read. */
  readonly name: string;
  readonly label: string;
  /** With {z}, {x} and {y}, or {q} for the quadkey; each at most once, in any order. */
  readonly url: string;
  /** "zyx" unless given: plain Web Mercator tile numbers, y from the north. */
  readonly addressing?: 'quadkey' | 'zyx';
  /** The finest and the coarsest level served; 0 unless given. */
  readonly maxZoom: number;
  readonly minZoom?: number;
  readonly bbox?: GeoBox;
  /** Drawn over another source, never in its place. */
  readonly overlay?: boolean;
  /** The credit line while it is on screen. */
  readonly attribution: string;
  readonly licence: string;
  /** For maintainers. */
  readonly notes?: string;
  /** Only of winter imagery: which of its pyramids was found, and where that lists its tiles. */
  readonly set?: string;
  readonly indexUrl?: string | null;
}

/** Degrees. Closes by itself. */
export type Ring = readonly (readonly [lon: number, lat: number])[];

/** A box, an outline, or several; a ring within another is no hole. */
export type Coverage = GeoBox | Ring | readonly Ring[];

/** What the file of a country's source exports: a whole row, or one beside its id. */
export interface ProviderModule {
  readonly provider?: ImageryProvider;
  readonly id?: string;
  readonly row?: Omit<ImageryProvider, 'id'>;
  /** Without it the source never draws. */
  readonly coverage?: Coverage;
}

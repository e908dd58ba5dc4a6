// Tours as the search knows them, from whatever source they come.
import type { RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

export interface SearchTourRow {
  readonly kind: 'tour';
  readonly name: string;
  readonly lon: number;
  readonly lat: number;
  /** Nobody noted where it is: it stands somewhere. */
  readonly unplaced?: boolean;
  readonly terms?: string;
  readonly region?: RegionId;
  readonly id?: string;
  /** Ids of its places in the tour graph: where it starts, where it leads, and between. */
  readonly start?: string;
  readonly dest?: string;
  readonly via?: readonly string[];
  /** Names of its ends. */
  readonly from?: string;
  readonly to?: string;
  readonly traverse?: boolean;
  readonly graphRegion?: string;
  /** Square of the older catalogue that holds its line. */
  readonly tile?: string;
  /** Of a published tour. */
  readonly published?: boolean;
  readonly slug?: string;
  /** The tour that the reader is planning. */
  readonly own?: boolean;
}

/** A place, with what the tour graph knows of it. */
export interface SearchPlaceRow extends PlaceRow {
  /** Its id in the graph, and the folder of that graph. */
  readonly gid?: string;
  readonly graphRegion?: string;
  /** Only the graph has it. */
  readonly graphAdded?: boolean;
}

export type SearchResult = SearchPlaceRow | SearchTourRow;

export const isTour = (row: SearchResult): row is SearchTourRow => row.kind === 'tour';
export const isTown = ({ kind }: SearchResult) => kind === 'town' || kind === 'village';

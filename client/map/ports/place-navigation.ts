// Places in the address and the history, and the box that searches them.
import type { RegionId } from '../../geo/regions.ts';
import type { PlaceRow, SlugResolution } from './places.ts';

export type OpenedPlace = Pick<PlaceRow, 'name' | 'lat' | 'lon'> & { readonly kind?: string };

export interface PlaceNav {
  /** A person opened a place: it gets a history entry. */
  push(place: OpenedPlace): void;
  /**
   * A place's card or panel has opened: the same, unless that is part of a showing. Null for one that no address can
   * name: the one before would be shared in its place.
   */
  opened(place: OpenedPlace | null): void;
  /** Shows a place, whose cards and panels add no entry of their own. */
  quiet<Result>(show: () => Promise<Result>): Promise<Result>;
  /** A step back that an overlay asked for has landed, so an entry that waited for it may go. */
  flushDeferred(): void;
  /** A step between places. `hash` is the entry's, from before anything rewrote it. */
  onPop(hash: string): Promise<void>;
  /** The page was opened on the path `slug`, which named a place, or none. */
  bootResolved(place: PlaceRow, slug: string): void;
  garbage(slug: string, resolution: SlugResolution): void;
  /** The address names no place any more; its view stays. */
  leave(): void;
  /** Something else has been open since the place was. */
  passed(): void;
}

export interface PlaceSearch {
  readonly items: readonly PlaceRow[];
  readonly isOpen: boolean;
  open(): void;
  close(options?: { fromHistory?: boolean }): void;
  /** The range whose places come first. */
  setRegion(id: RegionId): void;
  setRegionIndex(id: RegionId, rows: readonly PlaceRow[]): void;
}

// What the popover of a filter is made of, and what it may ask of the finder.
import type { FinderTour } from '../../core/finder-tour.ts';
import type { IndexedPlace } from '../../core/place-index.ts';
import type { FinderFilterState } from '../filter-state.ts';
import type { FinderParts } from '../finder-parts.ts';
import type { Search } from '../question.ts';
import type { RegionalSnow } from '../regional-snow.ts';
import type { Found } from '../tour-search.ts';

export interface Filters {
  readonly state: Readonly<FinderFilterState>;
  /** While a control moves: the list follows. */
  change(changes: Partial<FinderFilterState>): void;
  /** A move has ended, and the choice is kept. */
  settle(): void;
}

export interface PopoverContext extends Filters {
  readonly parts: Pick<FinderParts, 'date' | 'view' | 'mapPlaces'>;
  readonly regionalSnow: RegionalSnow;
  /** Null before they are loaded. */
  tours(): readonly FinderTour[] | null;
  found(): Found;
  /** Null before the tours are loaded. */
  places(): readonly IndexedPlace[] | null;
  readonly place: Search['place'];
  pickPlace(place: NonNullable<Search['place']>): void;
  /** Whether this opening is still on show, for answers that come late. */
  isOpen(): boolean;
}

export interface MountedPopover {
  /** The list has changed. */
  refreshed?(): void;
}

export interface Popover {
  /** English. */
  readonly title: string;
  /** What "Reset" puts back. */
  readonly fields: readonly (keyof FinderFilterState)[];
  mount(body: HTMLElement, context: PopoverContext): MountedPopover | undefined;
}

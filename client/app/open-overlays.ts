// All that lies over the map, sheets, cards, search box and finder, shares one history entry, so that
// the back button closes it.
import type { OpenName } from '../core/address/open-name.ts';
import type { TourFinder } from '../finder/panel/finder-parts.ts';
import type { SheetId } from './page-elements.ts';

export type OverlayId =
  SheetId | 'readout' | 'search' | 'ovcard' | 'finder' | 'units' | 'slope' | 'ownTours';

/** All 0 for an entry that belongs to no overlay. */
export interface EntryPlace {
  /** How many entries of overlays end with it. */
  readonly at: number;
  /** With which of them its panel came: the entries above that one are steps inside the panel. */
  readonly panel: number;
}

/** `overlays`: many read and write it. */
export interface OpenOverlays {
  readonly open: Set<OverlayId>;
  /** That entry is the top one of the history. */
  entry: boolean;
  /** A step back has been asked for and not landed yet. */
  backPending: boolean;
  /** Where the present entry stands among theirs. */
  place: EntryPlace;
  /** Of the open panel that the address names, if it does. */
  name: OpenName | null;
  /** Whether anything is still open is about to be looked at. */
  checkQueued: boolean;
  /** Above 0 nothing adds an entry: a step of the history is showing a place. */
  quiet: number;
  /** The tour finder, once there is one. */
  finder?: TourFinder;
  /** How the open dialogs close, which belong to no other part of the shell. */
  readonly dialogs: Map<OverlayId, () => void>;
  opened(id: OverlayId, closeDialog?: () => void): void;
  closed(id: OverlayId): void;
}

// Ski tours on show, and those suggested for the day.
import type { OpenName } from '../core/address/open-name.ts';

export interface TourView {
  /** The panel at the map's foot tells of a tour, if only that it is being read. */
  readonly isOnShow: boolean;
  /** The editor holds a tour that was on show, and leads back to it. */
  readonly isEdited: boolean;
  /** How the address names the tour on show, if it can. */
  readonly name: OpenName | null;
  renderTourView(): void;
  /** Flies to the tour on show where nothing of it can be seen. */
  bringBack(): void;
  /** Its panel has closed, or the editor that it was taken into. */
  endTourView(): void;
  /** Takes the tour on show into the editor. False where there is none. */
  editTour(): boolean;
  /** Back from the editor to the tour on show. */
  editDone(): void;
}

export const NO_TOUR_VIEW: TourView = {
  isOnShow: false,
  isEdited: false,
  name: null,
  renderTourView: () => {},
  bringBack: () => {},
  endTourView: () => {},
  editTour: () => false,
  editDone: () => {},
};

export interface SuggestedTours {
  setOn(on: boolean): void;
}

// Ski tours on show, and those suggested for the day.

export interface TourView {
  readonly tv: {
    /** A tour is on show; from its link; on its way to or from the editor. */
    readonly on: boolean;
    readonly link: boolean;
    readonly switching: boolean;
  };
  renderTourView(): void;
  endTourView(): void;
  /** Takes the tour on show into the editor. */
  editTour(): void;
  /** Back from the editor to the tour on show. */
  editDone(): void;
}

export const NO_TOUR_VIEW: TourView = {
  tv: { on: false, link: false, switching: false },
  renderTourView: () => {},
  endTourView: () => {},
  editTour: () => {},
  editDone: () => {},
};

export interface SuggestedTours {
  setOn(on: boolean): void;
}

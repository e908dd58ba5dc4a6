// The one place that somebody picked on the map, and the card that tells about it.
import type { GroundHit } from '../../ground/ground-questions.ts';

export interface Spot {
  readonly pinned: GroundHit | null;
  /** Whether its sheet is open. */
  spotOpen(): boolean;
  /** Makes that ground the spot, with its card beside the point of the window. */
  openReadout(at: Pick<MouseEvent, 'clientX' | 'clientY'>, hit: GroundHit): void;
  /** "peek" is the phone's low sheet. */
  presentSpot(form: 'peek' | 'panel'): void;
  /** Raises the phone's sheet, or lowers it. */
  setSpotBig(big: boolean): void;
  /** Places the desktop's card beside the point again. */
  floatReadout(): void;
  /** Numbers anew, in whatever form it is open. */
  refreshReadout(): void;
  /** The days have the same names, but another forecast. */
  forgetAnswers(): void;
  closeReadout(): void;
  /** Its sheet has closed. */
  clearSpot(): void;
}

export const NO_SPOT: Spot = {
  pinned: null,
  spotOpen: () => false,
  openReadout: () => {},
  presentSpot: () => {},
  setSpotBig: () => {},
  floatReadout: () => {},
  refreshReadout: () => {},
  forgetAnswers: () => {},
  closeReadout: () => {},
  clearSpot: () => {},
};

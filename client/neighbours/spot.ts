// The one place that somebody picked on the map, and the card that tells about it.
import type { GroundHit } from '../ground/ground-questions.ts';

/** What the card says of something larger than a spot. */
export interface CardWords {
  readonly title: string;
  /** Markup. */
  readonly body: string;
}

export interface Spot {
  readonly pinned: GroundHit | null;
  /** Whether its sheet is open. */
  spotOpen(): boolean;
  /**
   * Makes that ground the spot, with its card beside the point of the window. `name`: of the place there.
   * `surveyedM`: the height that its name bears.
   */
  openReadout(
    at: Pick<MouseEvent, 'clientX' | 'clientY'>,
    hit: GroundHit,
    options?: { readonly name?: string; readonly surveyedM?: number },
  ): void;
  /**
   * Puts other words in its card, beside the point; they are asked for anew whenever the card is. Answers
   * what takes them away again.
   */
  openCard(at: Pick<MouseEvent, 'clientX' | 'clientY'>, words: () => CardWords): () => void;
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
  openCard: () => () => {},
  presentSpot: () => {},
  setSpotBig: () => {},
  floatReadout: () => {},
  refreshReadout: () => {},
  forgetAnswers: () => {},
  closeReadout: () => {},
  clearSpot: () => {},
};

// What the one avalanche card shows, for the pointer, the spot and the phone alike.
import type { BulletinStatement, StatementExplanation } from './statement.ts';

/** One danger level, which leads the card in its own colour. */
export interface AvalancheCardLevel {
  readonly level: number;
  /** As the service writes it: "3-". */
  readonly text: string;
  /** Its name, or the half of the day that it is for. */
  readonly words: string;
  /** The other half of the day has another level, which is not told where it is lower. */
  readonly isOfHalf?: boolean;
}

export interface AvalancheCardRow {
  readonly label?: string;
  readonly text: string;
  /** The part of the text without which it still warns: of where this holds, and what was measured here. */
  readonly aside?: string;
  /** Of the text, where that is not the page's: a screen reader would speak it by the wrong rules. */
  readonly lang?: string;
  readonly kind: string;
  /** It holds only under a condition that the place leaves open. */
  readonly conditional?: boolean;
  readonly quote?: string;
  readonly checks?: readonly string[];
  /** This is the row that says what to check locally. */
  readonly check?: boolean;
  readonly items?: readonly StatementExplanation[];
  readonly rules?: readonly BulletinStatement[];
}

export interface AvalancheCardFold {
  readonly quotes: readonly { readonly text: string; readonly from: string }[];
  readonly region: { readonly title: string; readonly lines: readonly string[] } | null;
  readonly source: { readonly name: string; readonly href: string } | null;
  readonly extra: readonly string[];
}

/** What hangs above the place, or why that is not known. */
export interface SlopesAbove {
  readonly text: string;
  readonly isWarning: boolean;
}

export interface AvalancheCardModel {
  readonly bulletin: {
    /** Whose it is, and of what day. */
    readonly label: string;
    /** None where no service gives one. */
    readonly levels: readonly AvalancheCardLevel[];
    readonly rows: readonly AvalancheCardRow[];
    /** The one line where there is no row. */
    readonly fallback: string;
    readonly covered: readonly BulletinStatement[];
  };
  readonly vuror: {
    readonly label: string;
    readonly text: string;
    readonly wall?: boolean;
    readonly above?: SlopesAbove | null;
  } | null;
  readonly cliff: {
    readonly label: string;
    readonly text: string;
    readonly detail: readonly string[];
  } | null;
  readonly coverage: string;
  readonly more: AvalancheCardFold | null;
  readonly levelLabel: string;
  readonly conditionalLabel: string;
  readonly moreLabel: string;
  /** The bulletin was read, and has nothing to say of the place. */
  readonly isQuiet: boolean;
  /** Where the place stands on the legend's bar; NaN for nowhere. */
  readonly bar: number;
}

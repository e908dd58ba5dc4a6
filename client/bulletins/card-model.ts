// What the one avalanche card shows, for the pointer, the spot and the phone alike.
import type { BulletinStatement, StatementExplanation } from './statement.ts';

export interface AvalancheCardRow {
  readonly label?: string;
  readonly text: string;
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
  readonly region: {
    readonly title: string;
    readonly lines: readonly string[];
    readonly notes: readonly { readonly text: string; readonly quote?: string }[];
  } | null;
  readonly source: { readonly name: string; readonly href: string } | null;
  readonly extra: readonly string[];
}

export interface AvalancheCardModel {
  readonly bulletin: {
    readonly label: string;
    readonly rows: readonly AvalancheCardRow[];
    /** The one line where there is no row. */
    readonly fallback: string;
    readonly covered: readonly BulletinStatement[];
  } | null;
  readonly vuror: { readonly label: string; readonly text: string; readonly wall?: boolean } | null;
  readonly cliff: {
    readonly label: string;
    readonly text: string;
    readonly detail: readonly string[];
  } | null;
  readonly coverage: string;
  readonly more: AvalancheCardFold | null;
  readonly alsoLabel: string;
  readonly conditionalLabel: string;
  readonly moreLabel: string;
  readonly openMore: boolean;
  /** Where the place stands on the legend's bar; NaN for nowhere. */
  readonly bar: number;
  /** The danger level behind the card, 0 for none. */
  readonly _dl: number;
}

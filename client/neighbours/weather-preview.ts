// The map shows the hour under the pointer in a weather chart, and goes back when the pointer leaves.
// Days are indexes of the calendar's rows.

export interface WxPreview {
  readonly active: boolean;
  /** The day to come back to; null while nothing is hovered. */
  readonly committed: number | null;
  /** The hour to come back to, minutes after midnight or null for now; null while the map shows no other. */
  readonly before: { readonly override: number | null } | null;
  /** `minutes` after the day's midnight; null says that the pointer has left. */
  hover(iso: string | null, minutes?: number): void;
  /** The user chose a day. */
  commit(index: number): void;
  /** The calendar has new rows, and this is the day's place among them. */
  rebase(index: number): void;
}

export const NO_WX_PREVIEW: WxPreview = {
  active: false,
  committed: null,
  before: null,
  hover: () => {},
  commit: () => {},
  rebase: () => {},
};

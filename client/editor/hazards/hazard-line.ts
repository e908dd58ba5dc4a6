/** One paragraph of what is told of a tour's dangers. */
export interface HazardLine {
  readonly text: string;
  /** In small print after it. */
  readonly small?: string;
  /** A mark in the colour of a danger level stands before it. */
  readonly colour?: string;
  readonly isWarning?: boolean;
  /** Where it is not the page's own: sentences of bulletins come in two languages. */
  readonly lang?: string;
}

export interface HazardWords {
  readonly lines: readonly HazardLine[];
  /** What they rest on, paragraph by paragraph. */
  readonly about: readonly string[];
}

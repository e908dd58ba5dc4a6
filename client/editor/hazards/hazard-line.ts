/** One paragraph of what is told of a tour's dangers. English: so are the sentences that it is made of. */
export interface HazardLine {
  readonly text: string;
  /** In small print after it. */
  readonly small?: string;
  /** A mark in the colour of a danger level stands before it. */
  readonly colour?: string;
  readonly isWarning?: boolean;
}

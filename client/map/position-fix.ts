// Where the device says it is.

/** Null is what it does not tell. */
export interface PositionFix {
  readonly lon: number;
  readonly lat: number;
  /** Metres, as are the next two. */
  readonly acc: number;
  readonly alt: number | null;
  readonly altAcc: number | null;
  /** Degrees clockwise from north that it moves toward, and metres a second. */
  readonly heading: number | null;
  readonly speed: number | null;
  /** Milliseconds since 1970. */
  readonly fixAt: number | null;
}

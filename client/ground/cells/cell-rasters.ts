// What a 0.1 degree cell holds of the ground, row by row from the north, each row from the west.
//
// All of these have their first and last samples on the cell's edges: sample i of n lies at
// i / (n - 1). Snow fields (`FieldEntry`) are areas instead: pixel i of n covers i / n to (i + 1) / n.

/** Coarse heights. */
export interface HeightEntry {
  /** Decimetres, 0 for no data. */
  readonly u16: Uint16Array;
  /** Intervals a side, one less than samples. */
  readonly N: number;
  /** Metres; both 0 where nothing has data. */
  readonly zmin: number;
  readonly zmax: number;
  /** Set by `dispose`, when the cache lets the grid go. A cell may go on reading it. */
  dead: boolean;
  dispose(): void;
}

export interface LandcoverGrid {
  /** WorldCover classes, 0 for none. */
  readonly u8: Uint8Array;
  /** Samples a side. */
  readonly n: number;
}

/** Which avalanche warning region lies where, and who has mobile coverage. */
export interface AvyRegionEntry {
  /** Four bytes a sample: low and high byte of the region's number (0 none), coverage (0 no data), 0. */
  readonly u8: Uint8Array;
  readonly n: number;
}

// Data of the 0.1 degree cells on the squares of nodes.

/** Which cell, and which place in it, each texel of a node reads. */
export interface NodeFieldPlan {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** Texels a side. */
  readonly size: number;
  /** Cells that the node touches, from the west and from the north. */
  readonly nCols: number;
  readonly nRows: number;
  /** Their keys (`cellKeyAt`), by rows from the north. */
  readonly cells: Int32Array;
  /** By texel column and by texel row: the cell's column and row among those. */
  readonly colIdx: Uint16Array;
  readonly rowIdx: Uint16Array;
  /** And the place in the cell, 0 up to, but never, 1, from its west and from its north edge. */
  readonly txU: Float32Array;
  readonly tyV: Float32Array;
}

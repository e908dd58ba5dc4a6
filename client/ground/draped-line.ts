// Lines and dots that lie on the ground: what their owners hand in, and what they may read back.

export interface DrapedPoly {
  /** Degrees, of equal length. Held, not copied: the `lon` list is what a line is known by. */
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
  /** Metres, NaN for none; used where the map has no ground at all under the line. */
  readonly ele?: ArrayLike<number>;
  /** 0xRRGGBB as displayed; the layer's own when not given. */
  readonly color?: number;
  /** Times the layer's width. At 0 the line is only picked and read. */
  readonly wmul?: number;
  /** The line's pattern by number, 0 solid; `true` is 1. */
  readonly dash?: number | boolean;
  /** A light rim in place of the dark one. */
  readonly halo?: boolean;
  /** Runs straight from end to end, through the ground and seen through it. */
  readonly chord?: boolean;
  /** CSS pixels that each vertex is moved sideways on the screen. */
  readonly offsets?: ArrayLike<number>;
}

export interface DrapedMark {
  readonly lon: number;
  readonly lat: number;
  /** Which of the layer's two dot colours. */
  readonly kind?: 0 | 1;
}

/** One line as drawn. Between the given vertices others may have been put in, where the ground asks. */
export interface DrapedPolyState {
  /** As given. */
  readonly src: ArrayLike<number>;
  readonly srcLat: ArrayLike<number>;
  readonly ele: ArrayLike<number> | null;
  readonly color: number | null;
  readonly wmul: number;
  readonly dash: number;
  readonly halo: 0 | 1;
  readonly chord: boolean;
  readonly offsets: ArrayLike<number> | null;

  /** The present vertices, in degrees and in metres of the range's frame; null until placed. */
  lon: ArrayLike<number>;
  lat: ArrayLike<number>;
  x: Float32Array | null;
  z: Float32Array | null;
  /** Metres above the sea as the ground gave them, NaN where it gave none. */
  h: Float32Array;
  /** The same with gaps filled and chords straightened; null while the line is not drawn. */
  hd: Float32Array | null;
  /** Heights are infinite until the line was first built. */
  _bbox:
    | [minX: number, maxX: number, minY: number, maxY: number, minZ: number, maxZ: number]
    | null;
  _inGeo: boolean;
}

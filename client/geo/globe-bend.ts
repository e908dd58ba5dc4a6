// From far out the flat map is bent onto a globe around the point looked at.

/** How one frame is bent. A flat map has none. */
export interface BendParams {
  /** From 0, flat, to 1, the true globe. */
  readonly k: number;
  /** The point looked at, in metres of the range's frame, and its latitude in radians. */
  readonly xT: number;
  readonly zT: number;
  readonly phiT: number;
  /** Metres of the frame a radian, east and north. */
  readonly mx: number;
  readonly my: number;
}

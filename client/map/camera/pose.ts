// Where the camera stands. It always looks at the look point. Bearings run clockwise from north, to
// where the camera looks; a tilt of 0 looks straight down. Both are degrees.

/** As the address carries it. */
export interface CameraPose {
  /** The look point. */
  readonly lon: number;
  readonly lat: number;
  /** Metres to the camera. */
  readonly d: number;
  /** -180 to 180. */
  readonly az: number;
  readonly tilt: number;
}

/** Where to put the camera. What is missing stays as it is. */
export interface WantedPose {
  readonly lon: number;
  readonly lat: number;
  readonly dist?: number;
  readonly az?: number;
  readonly tilt?: number;
  /** Metres of the ground there. */
  readonly h?: number;
}

/** The ground that the screen covers, in metres of the range's frame. */
export interface GroundFootprint {
  readonly x0: number;
  readonly z0: number;
  readonly x1: number;
  readonly z1: number;
}

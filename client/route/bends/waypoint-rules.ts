// The numbers of waypoint bends, in metres.

export const WP = {
  /** A smaller drag bends nothing. */
  BEND_MIN_M: 25,
  /** Each side of a bend reaches to where the height differs by this much … */
  HEIGHT_DIFF_M: 100,
  /** … and over this many times the drag, whichever is farther, … */
  DRAG_FACTOR: 3,
  /** … between these two. */
  SPAN_MIN_M: 150,
  SPAN_MAX_M: 800,
  STEP_M: 25,
  /** How far beside the brush a waypoint may lie and still belong to the paint. */
  ATTACH_SLACK_M: 40,
  BAND_MIN_M: 30,
  /** An objective this near to where the line was taken hold of is no wall for its bend. */
  UNBAG_M: 80,
} as const;

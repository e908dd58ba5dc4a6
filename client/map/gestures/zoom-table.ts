// How the gestures feel. "Log" is the natural logarithm of a ratio of distances.
export const ZOOM = {
  /** Log of the distance to the ground under the cursor, a notch of the wheel and a pixel of a pinch. */
  notchLog: 0.06,
  pinchPx: 0.002,
  /** Metres a notch at least. */
  minStepM: 10,
  /** Metres; closer than this, zooming in flies on along the view instead. */
  minAnchorDist: 50,
  /** Milliseconds, the time constant of the zoom's ease. */
  tau: 90,
  // Near the screen's edge the zoom's centre is drawn inward: from this radius on, and at the edge itself
  // to this share of the way out.
  edgeStart: 0.55,
  edgeMin: 0.5,
  /** A second tap that drags: log a screen height, and radians a screen width. */
  dragPerHeight: 4,
  dragYawPerWidth: Math.PI,
  /** The glide to a tapped point: milliseconds, and the distance after it over that before. */
  glideMs: 340,
  glideFrom: 0.5,
} as const;

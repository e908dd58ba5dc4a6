// Where the sun stands, from the low-precision series of J. Meeus, "Astronomical Algorithms",
// chapter 25: good to about 0.01 degrees over this century.

export interface SkyPosition {
  /** Degrees clockwise from north. */
  az: number;
  /** Degrees of the centre above the horizon, without refraction. */
  el: number;
}

const RAD = Math.PI / 180;
const J2000_MS = Date.UTC(2000, 0, 1, 12);
const DAY_MS = 86_400_000;

/**
 * Goes from the sun's place on the ecliptic to right ascension and declination, then turns these
 * by the hour angle into the local horizon. `lat` and `lon` are degrees, north and east positive.
 */
export function sunPosition(ms: number, lat: number, lon: number): SkyPosition {
  const days = (ms - J2000_MS) / DAY_MS;
  const centuries = days / 36525;

  const meanLongitude = 280.46646 + centuries * (36000.76983 + centuries * 0.0003032);
  const anomaly = (357.52911 + centuries * (35999.05029 - centuries * 0.0001537)) * RAD;
  // What the elliptical orbit adds to the mean longitude, in degrees: just under 2 at most.
  const centre =
    (1.914602 - centuries * (0.004817 + centuries * 0.000014)) * Math.sin(anomaly) +
    (0.019993 - centuries * 0.000101) * Math.sin(2 * anomaly) +
    0.000289 * Math.sin(3 * anomaly);
  const node = (125.04 - 1934.136 * centuries) * RAD;
  const longitude = (meanLongitude + centre - 0.00569 - 0.00478 * Math.sin(node)) * RAD;
  const obliquity = (23.4392911 - 0.0130042 * centuries + 0.00256 * Math.cos(node)) * RAD;

  // `atan2` keeps the quadrant, which an arctangent of the quotient would lose.
  const rightAscension = Math.atan2(Math.cos(obliquity) * Math.sin(longitude), Math.cos(longitude));
  const declination = Math.asin(Math.sin(obliquity) * Math.sin(longitude));
  const greenwichDeg = 280.46061837 + 360.98564736629 * days + 0.000387933 * centuries ** 2;
  // Not wrapped to one turn, since only its sine and cosine are used. At noon UTC of 1 January
  // 2000 and longitude 0 it is within a degree of 0: the sun is nearly south.
  const hourAngle = (greenwichDeg + lon) * RAD - rightAscension;

  const phi = lat * RAD;
  const up =
    Math.sin(phi) * Math.sin(declination) +
    Math.cos(phi) * Math.cos(declination) * Math.cos(hourAngle);
  const east = -Math.cos(declination) * Math.sin(hourAngle);
  const north =
    Math.cos(phi) * Math.sin(declination) -
    Math.sin(phi) * Math.cos(declination) * Math.cos(hourAngle);
  // `atan2` gives -180 to 180, so due west comes as -90 and leaves as 270. The clamp keeps
  // rounding from pushing `asin` into NaN.
  return {
    az: (Math.atan2(east, north) / RAD + 360) % 360,
    el: Math.asin(Math.min(1, Math.max(-1, up))) / RAD,
  };
}

// Angles computed by one rule on every machine: the platforms' own functions differ in the last bit,
// and between routes of equal cost that bit would decide.

export const RAD: f64 = Math.PI / 180;

const SQRT3: f64 = 1.7320508075688772;
/** Tangent of 15 degrees, up to which the series below holds. */
const SERIES_END: f64 = 0.2679491924311227;

/** Degrees of a grade: 1 is 45. Not for negative grades. */
export function degrees(grade: f64): f64 {
  let x = grade;
  if (x > 1) x = 1 / x;
  const isFar = x > SERIES_END;
  if (isFar) x = (x * SQRT3 - 1) / (x + SQRT3);
  const u = x * x;
  const low = 1 + u * (-0.3333333333332988 + u * 0.19999999998714044);
  const middle = -0.14285714101112637 + u * (0.11111097804486184 + u * -0.09090368365760128);
  const high = 0.07679323048884193 + u * (-0.0648280271071934 + u * 0.044375920079045915);
  const cube = u * u * u;
  let angle = (x * (low + cube * (middle + cube * high))) / RAD;
  if (isFar) angle += 30;
  return grade > 1 ? 90 - angle : angle;
}

/** The grade of an angle of 0 to 60 degrees. */
export function grade(deg: f64): f64 {
  const x = (deg * RAD) / 2;
  const u = x * x;
  // The fraction that Lambert found, for half the angle.
  const half = x / (1 - u / (3 - u / (5 - u / (7 - u / (9 - u / (11 - u / 13))))));
  return (2 * half) / (1 - half * half);
}

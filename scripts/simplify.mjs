// Leaves out the points of a line that it can do without.

/** @typedef {[lon: number, lat: number]} Point */

/**
 * Degrees by which an outline may be off at a point.
 * @typedef {(point: Point) => number} Tolerance
 */

/** Douglas and Peucker's. @param {Point[]} line @param {Tolerance} tolerance @returns {Point[]} */
export function simplify(line, tolerance) {
  const [[x0, y0], [x1, y1]] = [line[0], line[line.length - 1]];
  const length = Math.hypot(x1 - x0, y1 - y0);
  let farthest = 0;
  let at = 0;
  for (const [i, [x, y]] of line.entries()) {
    const off = length
      ? Math.abs((x - x0) * (y1 - y0) - (y - y0) * (x1 - x0)) / length
      : Math.hypot(x - x0, y - y0);
    const excess = off / tolerance([x, y]);
    if (excess > farthest) [farthest, at] = [excess, i];
  }
  if (farthest <= 1) return [line[0], line[line.length - 1]];
  return [
    ...simplify(line.slice(0, at + 1), tolerance).slice(0, -1),
    ...simplify(line.slice(at), tolerance),
  ];
}

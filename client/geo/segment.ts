// Distances on any plane: between two places, and from a place to a straight piece of a line.

type Point = readonly [x: number, y: number];

export const apart = (a: Point, b: Point): number => Math.hypot(a[0] - b[0], a[1] - b[1]);

/** Share of the way from a to b before the place nearest to (x, y). Makes no objects, for loops over thousands of points. */
export function nearestShare(
  x: number,
  y: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  const dx = bx - ax;
  const dy = by - ay;
  const length2 = dx * dx + dy * dy;
  return length2 > 0 ? Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / length2)) : 0;
}

/** The distance, and the share of the way from a to b. */
export function toSegment(point: Point, a: Point, b: Point): { d: number; t: number } {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const t = nearestShare(point[0], point[1], a[0], a[1], b[0], b[1]);
  return { d: Math.hypot(a[0] + t * dx - point[0], a[1] + t * dy - point[1]), t };
}

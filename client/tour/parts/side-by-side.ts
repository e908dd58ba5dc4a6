// Keeps the way up and the way down apart on the screen where they share a line.
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';

export interface UpOrDown {
  /** Degrees. */
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
  readonly dir?: 'up' | 'down';
  /** Pixels to the left of each point. */
  readonly offsets?: readonly number[];
}

interface Vertex {
  readonly x: number;
  readonly y: number;
  /** Along the line, of length 1. */
  readonly dx: number;
  readonly dy: number;
}

const SMALLEST_CELL_M = 10;
/** More cells than lie side by side. */
const ROW = 2 ** 24;

/**
 * Without both a climb and a descent of at least two points the input array itself comes back.
 * Lines without a direction or with a single point pass through untouched.
 */
export function offsetOverlappingPolys<Poly extends UpOrDown>(
  polys: readonly Poly[],
  { tolM = 25, shiftPx = 2.4 } = {},
): readonly (Poly & Pick<UpOrDown, 'offsets'>)[] {
  const of = (dir: UpOrDown['dir']) =>
    polys.filter((poly) => poly.dir === dir && poly.lon.length > 1);
  const [climbs, descents] = [of('up'), of('down')];
  const [first] = climbs;
  if (!first || !descents.length) return polys;

  // All lines are measured in metres from the first climb's first point, with one longitude scale,
  // so that their vertices can be compared directly.
  const [lon0, lat0] = [first.lon[0]!, first.lat[0]!];
  const east = metresPerLon(lat0);
  // A cell is never narrower than the tolerance, so the 3 by 3 cells around a vertex hold every
  // vertex within reach. A tolerance of 4 gives cells of 10 m, one of 25 gives 25 m.
  const cell = Math.max(SMALLEST_CELL_M, tolM);
  const keyOf = (x: number, y: number) => ROW * Math.floor(y / cell) + Math.floor(x / cell);

  const vertices = new Map<Poly, Vertex[]>();
  for (const poly of [...climbs, ...descents]) {
    const n = poly.lon.length;
    const at = (i: number): [number, number] => [
      (poly.lon[i]! - lon0) * east,
      (poly.lat[i]! - lat0) * METRES_PER_DEGREE,
    ];
    const line = Array.from({ length: n }, (_, i): Vertex => {
      const [x, y] = at(i);
      const [fromX, fromY] = at(Math.max(0, i - 1));
      const [toX, toY] = at(Math.min(n - 1, i + 1));
      // Where both neighbours coincide the length is 0. Dividing by 1 instead leaves the direction
      // 0, 0 rather than NaN, and such a vertex counts as not running the same way.
      const length = Math.hypot(toX - fromX, toY - fromY) || 1;
      return { x, y, dx: (toX - fromX) / length, dy: (toY - fromY) / length };
    });
    vertices.set(poly, line);
  }

  function gridOf(list: readonly Poly[]): Map<number, Vertex[]> {
    const grid = new Map<number, Vertex[]>();
    for (const vertex of list.flatMap((poly) => vertices.get(poly)!)) {
      const key = keyOf(vertex.x, vertex.y);
      const held = grid.get(key);
      if (held) held.push(vertex);
      else grid.set(key, [vertex]);
    }
    return grid;
  }
  // Crossed on purpose: a climb looks for descents nearby, and a descent for climbs.
  const grids = { up: gridOf(descents), down: gridOf(climbs) };

  function offsetAt({ x, y, dx, dy }: Vertex, dir: 'up' | 'down'): number {
    let nearest = tolM;
    let other: Vertex | null = null;
    for (const stepX of [-cell, 0, cell]) {
      for (const stepY of [-cell, 0, cell]) {
        for (const vertex of grids[dir].get(keyOf(x + stepX, y + stepY)) ?? []) {
          const away = Math.hypot(vertex.x - x, vertex.y - y);
          if (away > nearest || away >= tolM) continue;
          nearest = away;
          other = vertex;
        }
      }
    }
    if (!other) return 0;
    // Ways that run against each other part by themselves: each moves to its own left.
    const isSameWay = dx * other.dx + dy * other.dy > 0;
    // With the default shift, lines running the same way get 2.4 for the climb and -2.4 for the
    // descent. Running opposite ways, both get 2.4, and their left sides face apart.
    return isSameWay && dir === 'down' ? -shiftPx : shiftPx;
  }

  return polys.map((poly) => {
    const line = vertices.get(poly);
    if (!line || !poly.dir) return poly;
    const offsets = line.map((vertex) => offsetAt(vertex, poly.dir!));
    // Evens out single odd points, so 2.4, 0, 2.4 becomes 2.4 throughout. It works in place, so a
    // changed value already counts for the next point; the two ends stay as they are.
    for (let i = 1; i < offsets.length - 1; i++) {
      const [before, after] = [offsets[i - 1]!, offsets[i + 1]!];
      if (before === after) offsets[i] = before;
    }
    return offsets.some(Boolean) ? { ...poly, offsets } : poly;
  });
}

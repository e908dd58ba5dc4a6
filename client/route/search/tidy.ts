// Makes a line to draw of a way from sample to sample.
import { segmentDistance2 } from './corridor.ts';
import type { RouteGrid, XZ } from './route-grid.ts';

/** Leaves out points that lie within `tol` metres of the line without them. */
export function simplify(pts: readonly XZ[], tol: number): XZ[] {
  const keep = new Set([0, pts.length - 1]);
  const ranges: [number, number][] = [[0, pts.length - 1]];
  for (let range = ranges.pop(); range; range = ranges.pop()) {
    const [first, last] = range;
    let farthest = -1;
    let most = tol * tol;
    for (let i = first + 1; i < last; i++) {
      const distance2 = segmentDistance2(...pts[i]!, pts[first]!, pts[last]!);
      if (distance2 <= most) continue;
      farthest = i;
      most = distance2;
    }
    if (farthest < 0) continue;
    keep.add(farthest);
    ranges.push([first, farthest], [farthest, last]);
  }
  return pts.filter((_, i) => keep.has(i));
}

/** Cuts each corner; the ends stay. */
export function chaikin(pts: readonly XZ[], passes = 1): XZ[] {
  let line = [...pts];
  for (let pass = 0; pass < passes && line.length > 2; pass++) {
    const between = (a: XZ, b: XZ, t: number): XZ => [
      (1 - t) * a[0] + t * b[0],
      (1 - t) * a[1] + t * b[1],
    ];
    const cut = line.slice(1).flatMap((b, i) => {
      return [between(line[i]!, b, 0.25), between(line[i]!, b, 0.75)];
    });
    line = [line[0]!, ...cut, line.at(-1)!];
  }
  return line;
}

export function tidy({ dx, dz }: RouteGrid, pts: readonly XZ[]): XZ[] {
  return chaikin(simplify(pts, 0.35 * Math.min(dx, dz)));
}

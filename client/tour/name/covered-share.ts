// How much of a line runs along other lines.
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { toSegment } from '../../geo/segment.ts';

const PIECE_M = 25;

type Metres = readonly [x: number, y: number];
type Stretch = readonly [from: Metres, to: Metres];

/** Share of `line` within `tol` metres of the others, 0 to 1. */
export function coveredShare(
  line: readonly LonLat[],
  against: readonly (readonly LonLat[])[],
  tol: number,
): number {
  const east = metresPerLon(line[0]?.[1] ?? 0);
  const stretchesOf = (points: readonly LonLat[]): Stretch[] => {
    const flat = points.map(([lon, lat]): Metres => [lon * east, lat * METRES_PER_DEGREE]);
    return flat.slice(1).map((point, i) => [flat[i]!, point]);
  };
  const others = against.flatMap(stretchesOf);
  let [near, length] = [0, 0];
  for (const [from, to] of stretchesOf(line)) {
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
    const metres = Math.hypot(dx, dy);
    const pieces = Math.max(1, Math.ceil(metres / PIECE_M));
    length += metres;
    for (let i = 0; i < pieces; i++) {
      const share = (i + 0.5) / pieces;
      const [x, y] = [from[0] + share * dx, from[1] + share * dy];
      const isNear = others.some(
        (other) =>
          x > Math.min(other[0][0], other[1][0]) - tol &&
          x < Math.max(other[0][0], other[1][0]) + tol &&
          toSegment([x, y], ...other).d <= tol,
      );
      if (isNear) near += metres / pieces;
    }
  }
  return length ? near / length : 0;
}

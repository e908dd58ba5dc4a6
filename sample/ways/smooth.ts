// Rounds and thins the lines of ways.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';

/** Corners become curves about as wide as `radiusM`; both ends stay. */
export function smooth(line: readonly LonLat[], radiusM: number, tolM = 1.5): LonLat[] {
  const spacingM = radiusM / 3;
  let points = resample(line, spacingM);
  // Each round moves every inner point halfway towards the middle of its neighbours, reading the
  // positions of the round before. Points a third of the radius apart let five rounds spread a
  // corner over about that width.
  for (let round = 0; round < 5; round++) {
    points = points.map(([lon, lat], i) => {
      const before = points[i - 1];
      const after = points[i + 1];
      if (!before || !after) return [lon, lat];
      return [lon / 2 + (before[0] + after[0]) / 4, lat / 2 + (before[1] + after[1]) / 4];
    });
  }
  return thin(points, tolM);
}

export function lengthM(line: readonly LonLat[]): number {
  let sum = 0;
  for (let i = 1; i < line.length; i++) sum += metresBetween(line[i - 1], line[i]);
  return sum;
}

/**
 * Treats the ground as flat, with degrees of longitude shrunk by the first point's latitude: fine
 * over short distances.
 */
export function metresBetween([lon0, lat0]: LonLat, [lon1, lat1]: LonLat): number {
  const east = (lon1 - lon0) * Math.cos((lat0 * Math.PI) / 180);
  return METRES_PER_DEGREE * Math.hypot(east, lat1 - lat0);
}

/** Points so far apart, with both ends. */
export function resample(line: readonly LonLat[], spacingM: number): LonLat[] {
  // Counts the pieces, at least two, and fits the spacing to them: 130 m at 40 m give 3 pieces of
  // 43.3 m, so 4 points.
  const count = Math.max(2, Math.round(lengthM(line) / spacingM));
  const step = lengthM(line) / count;
  const points: LonLat[] = [line[0]];
  let walked = 0;
  for (let i = 1; i < line.length; i++) {
    const [from, to] = [line[i - 1], line[i]];
    const piece = metresBetween(from, to);
    // `points.length` is also the number of the next point. Stopping at `count` leaves the last
    // one to be added exactly, free of rounding.
    for (; points.length < count && points.length * step <= walked + piece; ) {
      const t = (points.length * step - walked) / piece;
      points.push([from[0] + t * (to[0] - from[0]), from[1] + t * (to[1] - from[1])]);
    }
    walked += piece;
  }
  points.push(line[line.length - 1]);
  return points;
}

/** Leaves out what lies closer than `tolM` to the line through the others. */
export function thin(line: readonly LonLat[], tolM: number): LonLat[] {
  const keep = new Uint8Array(line.length);
  keep[0] = keep[line.length - 1] = 1;
  const spans = [[0, line.length - 1]];
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [from, to] = span;
    let farthest = -1;
    // Starting at the tolerance means that `farthest` stays -1 unless some point lies beyond it;
    // then the whole span becomes one straight piece.
    let most = tolM;
    for (let i = from + 1; i < to; i++) {
      const off = metresFromChord(line[i], line[from], line[to]);
      if (off > most) {
        most = off;
        farthest = i;
      }
    }
    if (farthest < 0) continue;
    keep[farthest] = 1;
    spans.push([from, farthest], [farthest, to]);
  }
  return line.filter((_, i) => keep[i]);
}

function metresFromChord(point: LonLat, from: LonLat, to: LonLat): number {
  const squeeze = Math.cos((from[1] * Math.PI) / 180);
  const x = (point[0] - from[0]) * squeeze;
  const y = point[1] - from[1];
  const dx = (to[0] - from[0]) * squeeze;
  const dy = to[1] - from[1];
  const length2 = dx * dx + dy * dy;
  // Clamped to the chord's ends, and 0 if both ends coincide, as in a closed loop; then the
  // distance to that point counts.
  const t = length2 ? Math.min(1, Math.max(0, (x * dx + y * dy) / length2)) : 0;
  return METRES_PER_DEGREE * Math.hypot(x - t * dx, y - t * dy);
}

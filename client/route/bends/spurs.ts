// Cuts out where a line runs out and back along itself.
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM, metresAlong, nearestOnSegment } from '../line/distance.ts';
import { WP } from './waypoint-rules.ts';

/** A way this many times as long as straight across turns back on itself. */
const SPUR_RATIO = Math.PI / 2;

/** `radius` is the tube's that the line runs in; the point `kept` is never cut off. */
export function despur(points: readonly LonLat[], radius: number, kept = -1): readonly LonLat[] {
  if (points.length < 3 || !(radius > 0)) return points;
  const along = metresAlong(points);

  function isSpur(i: number, j: number): boolean {
    const [a, b] = [points[i]!, points[j]!];
    const across = distM(...a, ...b);
    if (across > 2 * radius || along[j]! - along[i]! < SPUR_RATIO * Math.max(across, 1))
      return false;
    if (across <= 2 * WP.BAND_MIN_M) return true;
    return points.slice(i + 1, j).every((point) => {
      const foot = nearestOnSegment(...point, ...a, ...b, a[1]);
      return distM(...point, foot.lon, foot.lat) <= radius;
    });
  }

  const left: LonLat[] = [];
  for (let i = 0; i < points.length; ) {
    left.push(points[i]!);
    let next = i + 1;
    for (let j = points.length - 1; j >= i + 2; j--) {
      if ((kept > i && kept < j) || !isSpur(i, j)) continue;
      next = j;
      break;
    }
    i = next;
  }
  return left.length === points.length ? points : left;
}

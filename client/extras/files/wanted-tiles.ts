// Which tiles a view wants. Pure.
import type { GeoBox } from '../../geo/rectangles.ts';
import type { CountedPose } from '../../map/camera/pose-moved.ts';
import { boxDistance } from '../../places/tiles/tile-rules.ts';

/** Keys within so many metres, the nearest first. */
export function tilesAround(
  boxes: ReadonlyMap<string, GeoBox>,
  lon: number,
  lat: number,
  reachM: number,
): string[] {
  return [...boxes]
    .map(([key, box]) => ({ key, awayM: boxDistance(box, lon, lat) }))
    .filter(({ awayM }) => awayM <= reachM)
    .sort((a, b) => a.awayM - b.awayM)
    .map(({ key }) => key);
}

/** Whether a view is so far from that of the last refresh that other tiles may be wanted. */
export const hasLeft = (last: CountedPose, { x, z, d }: CountedPose, reachM: number) =>
  Math.hypot(x - last.x, z - last.z) > 0.2 * reachM || d > 1.6 * last.d || d < last.d / 1.6;

// Which tiles lie around a point. Pure.
import type { GeoBox } from '../../geo/rectangles.ts';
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

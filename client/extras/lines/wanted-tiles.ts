// Which tiles lie around a point. Pure.
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { GeoBox } from '../../geo/rectangles.ts';

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

/** Metres; 0 inside. */
function distanceTo([west, south, east, north]: GeoBox, lon: number, lat: number): number {
  // A degree of longitude shrinks with the cosine of the latitude: at 60° it is half as long as a
  // degree of latitude.
  const kx = METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);
  const ky = METRES_PER_DEGREE;
  // Clamping gives the box's nearest point. For lon 11.1 and a box from 10.5 to 11 the difference
  // is 0.1°; between the edges it is 0.
  return Math.hypot((clamp(lon, west, east) - lon) * kx, (clamp(lat, south, north) - lat) * ky);
}

/** Keys within so many metres, the nearest first. */
export function tilesAround(
  boxes: ReadonlyMap<string, GeoBox>,
  lon: number,
  lat: number,
  reachM: number,
): string[] {
  // Equally near tiles keep the map's order, as the sort is stable.
  return [...boxes]
    .map(([key, box]) => ({ key, awayM: distanceTo(box, lon, lat) }))
    .filter(({ awayM }) => awayM <= reachM)
    .sort((a, b) => a.awayM - b.awayM)
    .map(({ key }) => key);
}

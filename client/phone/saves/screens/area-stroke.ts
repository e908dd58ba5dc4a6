// The circle that a finger draws around an area.
import { metresPerLon } from '../../../geo/frame.ts';
import type { LonLat } from '../../../geo/lon-lat.ts';
import { M_LAT } from '../area/area.ts';
import { distMLonLat } from '../area/area-name.ts';
import { AREA_MAX, AREA_MIN } from '../requests.ts';

const STEPS = 72;

export interface Circle {
  readonly center: LonLat;
  /** True metres, as the area is saved: those of the map's frame differ by some percent. */
  readonly radius: number;
}

export const circleTo = (center: LonLat, edge: LonLat): Circle => ({
  center,
  radius: Math.min(AREA_MAX, Math.max(AREA_MIN, distMLonLat(...center, ...edge))),
});

/** Ends where it begins. */
export function outlineOf({ center: [lon0, lat0], radius }: Circle) {
  const highDeg = radius / M_LAT;
  const wideDeg = radius / metresPerLon(lat0);
  const angles = Array.from({ length: STEPS + 1 }, (_, i) => (2 * Math.PI * (i % STEPS)) / STEPS);
  return {
    lon: angles.map((angle) => lon0 + wideDeg * Math.cos(angle)),
    lat: angles.map((angle) => lat0 + highDeg * Math.sin(angle)),
  };
}

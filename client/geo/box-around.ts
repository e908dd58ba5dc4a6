import type { LonLat } from './lon-lat.ts';
import type { GeoBox } from './rectangles.ts';

/** Without any points, its west is infinite. */
export function boxAround(points: Iterable<LonLat>): GeoBox {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [lon, lat] of points) {
    if (lon < west) west = lon;
    if (lon > east) east = lon;
    if (lat < south) south = lat;
    if (lat > north) north = lat;
  }
  return [west, south, east, north];
}

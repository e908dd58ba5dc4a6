// Asks for what was published around some points, whatever the map shows of it.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { TileFiles } from './tile-files.ts';

/** Degrees from a point to a box, 0 inside; a degree of longitude counts like one of latitude. */
function degreesAway([w, s, e, n]: GeoBox, [lon, lat]: LonLat): number {
  const east = Math.max(w - lon, 0, lon - e);
  const north = Math.max(s - lat, 0, lat - n);
  return Math.hypot(east, north);
}

/**
 * Tells whether a place lies so close to any of the points. A drawn tour has thousands of them, and its tiles
 * thousands of places, most of which lie off the box around them all.
 */
export function closeTo(
  points: readonly LonLat[],
  degrees: number,
): (place: { readonly lon: number; readonly lat: number }) => boolean {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [lon, lat] of points) {
    if (lon < west) west = lon;
    if (lon > east) east = lon;
    if (lat < south) south = lat;
    if (lat > north) north = lat;
  }
  return ({ lon, lat }) =>
    lon >= west - degrees &&
    lon <= east + degrees &&
    lat >= south - degrees &&
    lat <= north + degrees &&
    points.some(([x, y]) => Math.hypot(lon - x, lat - y) <= degrees);
}

/** Without those that could not be had. Never rejects. */
export async function tilesNear<Tile>(
  files: TileFiles<Tile>,
  region: RegionId,
  points: readonly LonLat[],
  degrees: number,
): Promise<Tile[]> {
  const places = points.filter((point) => point.every(Number.isFinite));
  const index = places.length ? await files.loadIndex(region) : null;
  // Another range may have come by now, whose files are not to go for this one's.
  if (!index || index !== files.index) return [];
  const wanted = [...index.boxes]
    .filter(([, box]) => places.some((point) => degreesAway(box, point) <= degrees))
    .map(([key]) => key);
  const asked = new Set(wanted);
  // Tiles that nobody wants make room for new ones: these are wanted until all have come.
  const question = { schedule: () => {}, keeps: (key: string) => asked.has(key) };
  files.readers.add(question);
  await Promise.all(wanted.map((key) => files.loadTile(region, key, index)));
  files.readers.delete(question);
  return wanted.map((key) => files.tiles.get(key)).filter((tile) => tile !== undefined);
}

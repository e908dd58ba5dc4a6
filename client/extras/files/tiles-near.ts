// Asks for what was published around some points, whatever the map shows of it.
import { boxAround } from '../../geo/box-around.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { TileFiles } from './tile-files.ts';

// A drawn tour has thousands of points, and a range thousands of tiles and places. Most of these lie off the box
// around all points.

/** Degrees between two boxes, 0 where they meet; a degree of longitude counts like one of latitude. */
function degreesApart([w, s, e, n]: GeoBox, [west, south, east, north]: GeoBox): number {
  return Math.hypot(Math.max(w - east, 0, west - e), Math.max(s - north, 0, south - n));
}

const boxOf = ([lon, lat]: LonLat): GeoBox => [lon, lat, lon, lat];

/** Tells whether a place lies so close to any of the points. */
export function closeTo(
  points: readonly LonLat[],
  degrees: number,
): (place: { readonly lon: number; readonly lat: number }) => boolean {
  const around = boxAround(points);
  return ({ lon, lat }) =>
    degreesApart(boxOf([lon, lat]), around) <= degrees &&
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
  const around = boxAround(places);
  const wanted = [...index.boxes]
    .filter(([, box]) => degreesApart(box, around) <= degrees)
    .filter(([, box]) => places.some((point) => degreesApart(box, boxOf(point)) <= degrees))
    .map(([key]) => key);
  const asked = new Set(wanted);
  // Tiles that nobody wants make room for new ones: these are wanted until all have come.
  const question = { schedule: () => {}, keeps: (key: string) => asked.has(key) };
  files.readers.add(question);
  await Promise.all(wanted.map((key) => files.loadTile(region, key, index)));
  files.readers.delete(question);
  return wanted.map((key) => files.tiles.get(key)).filter((tile) => tile !== undefined);
}

// Most huts stand in no list of places, only in the files of their own signs.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import { decodeLine, tileKey } from '../../geo/overlay-tiles.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import type { ReadFile } from './range-files.ts';

type Point = Pick<PlaceRow, 'lat' | 'lon'>;

function hutRows(tile: unknown, region: RegionId): PlaceRow[] {
  if (!isRecord(tile)) return [];
  const { lon, lat } = decodeLine(listOf(tile.pts) as number[]);
  // Huts and points are paired by position, so huts beyond the last point are cut off: they would
  // have no coordinates.
  return listOf(tile.huts)
    .slice(0, lon.length)
    .flatMap((hut, i) => {
      // Nameless huts drop out here, not before the pairing, since filtering earlier would shift
      // `i` and give later huts the wrong points.
      if (!isRecord(hut) || !hut.n) return [];
      const at = { lon: lon[i] as number, lat: lat[i] as number };
      return [{ name: asText(hut.n), kind: 'hut', ele: Number(hut.e) || 0, region, ...at }];
    });
}

/** All with a name in the squares of these points. Rejects when a file cannot be read. */
export async function readHuts(
  read: ReadFile,
  root: string,
  points: readonly Point[],
): Promise<PlaceRow[]> {
  const ofRanges = Object.values(REGIONS).map(async ({ id, has }) => {
    // A set, so that several points in one square cost a single read. Longitude alone decides
    // whether a point belongs to a range.
    const keys = new Set(
      points.filter(({ lon }) => has(lon)).map(({ lon, lat }) => tileKey(lon, lat)),
    );
    // A range without points asks for nothing, not even its index.
    if (!keys.size) return [];
    const readFile = (file: string) =>
      read(`${root}/${addressOf('overlay', 'huts', id, file)}`, 'huts');
    const index = await readFile('index');
    const tiles = isRecord(index) && isRecord(index.tiles) ? index.tiles : {};
    // A square that the index doesn't list simply adds no huts; asking for its file could reject
    // the whole answer.
    const there = [...keys].filter((key) => Object.hasOwn(tiles, key));
    const files = await Promise.all(there.map(readFile));
    return files.flatMap((file) => hutRows(file, id));
  });
  return (await Promise.all(ofRanges)).flat();
}

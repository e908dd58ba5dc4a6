// Stretches of the tour network that ask for extra caution, as published: outlines in tiles of the map's own
// pyramid. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { key, tileOf } from '../../geo/mercator.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { DrawnLine } from '../lines/line-feature.ts';

/** The only level that has them. */
const HAZARD_Z = 10;
export const MOST_TILES = 64;

/** An area's outer ring. One that lies in several tiles has the same id in all of them. */
export interface HazardOutline extends DrawnLine {
  /** The hazard's own id, which all its rings share. */
  readonly hid: string;
  readonly name: string;
  readonly kind: string;
  /** The source's own words, and how it wants to be named. */
  readonly quote: string;
  readonly credit: string;
}

/** Column by column from the west; a box too large loses its east. */
export function tilesCovering(
  [west, south, east, north]: GeoBox,
  most: number = MOST_TILES,
): string[] {
  const [firstX, lastY] = tileOf(west, south, HAZARD_Z);
  const [lastX, firstY] = tileOf(east, north, HAZARD_Z);
  const keys: string[] = [];
  for (let x = firstX; x <= lastX; x++) {
    for (let y = firstY; y <= lastY && keys.length < most; y++) keys.push(key(HAZARD_Z, x, y));
  }
  return keys;
}

/** Each polygon is a list of rings, the outer one first. */
export function polygonsOf(geometry: unknown): readonly unknown[] {
  if (!isRecord(geometry)) return [];
  if (geometry.type === 'Polygon') return [geometry.coordinates];
  return geometry.type === 'MultiPolygon' ? listOf(geometry.coordinates) : [];
}

const reaches = (lon: Float64Array, lat: Float64Array, [west, south, east, north]: GeoBox) =>
  Math.max(...lon) >= west &&
  Math.min(...lon) <= east &&
  Math.max(...lat) >= south &&
  Math.min(...lat) <= north;

/** Those that reach the box. */
export function decodeHazards(tile: unknown, box: GeoBox): HazardOutline[] {
  return listOf(isRecord(tile) ? tile.features : null).flatMap((feature) => {
    if (!isRecord(feature)) return [];
    const facts = isRecord(feature.properties) ? feature.properties : {};
    const hid = asText(facts.id);
    return polygonsOf(feature.geometry).flatMap((rings, i) => {
      const ring = listOf(listOf(rings)[0]) as (readonly number[])[];
      if (ring.length < 3) return [];
      const lon = Float64Array.from(ring, ([x]) => Number(x));
      const lat = Float64Array.from(ring, ([, y]) => Number(y));
      if (!reaches(lon, lat, box)) return [];
      return [
        {
          id: `hz${hid}.${i}`,
          hid,
          name: asText(facts.label),
          kind: asText(facts.kind) || 'caution',
          quote: asText(facts.quote),
          credit: asText(facts.credit),
          lon,
          lat,
        },
      ];
    });
  });
}

// The squares that files of places, lines and points are cut into, and how their points are written. Squares
// of half a degree may be split further; roads and toilets have cells of a tenth.
import type { GeoBox } from './rectangles.ts';

const SIDE_DEG = 0.5;
const ROAD_CELL = 0.1;
/** Of a square: a point on an edge belongs to the east or north, whatever rounding made of it. */
const EDGE = 1e-9;
const UNITS_PER_DEG = 1e5;

/** By its south-west corner in tenths of a degree: "E0110_N0470", or "E0110_N0470-2-1-0" for a part. */
const KEY = /^([EW])(\d+)_([NS])(\d+)(?:-(\d+)-(\d+)-(\d+))?$/;

function keyOf(lon: number, lat: number, sideDeg: number): string {
  const corner = (deg: number, signs: string) => {
    const tenths = Math.round(10 * sideDeg * Math.floor(deg / sideDeg + EDGE));
    return signs[tenths < 0 ? 1 : 0] + String(Math.abs(tenths)).padStart(4, '0');
  };
  return `${corner(lon, 'EW')}_${corner(lat, 'NS')}`;
}

export const tileKey = (lon: number, lat: number) => keyOf(lon, lat, SIDE_DEG);
export const roadCellKey = (lon: number, lat: number) => keyOf(lon, lat, ROAD_CELL);

function boxOf(match: RegExpExecArray, sideDeg: number): GeoBox {
  const [, side, columns, half, rows, parts = 1, row = 0, column = 0] = match;
  const size = sideDeg / Number(parts);
  const west = (side === 'W' ? -1 : 1) * (Number(columns) / 10) + Number(column) * size;
  const south = (half === 'S' ? -1 : 1) * (Number(rows) / 10) + Number(row) * size;
  return [west, south, west + size, south + size];
}

/** Null for a key of another form. The numbers of a part are: parts a side, its row, its column. */
export function tileBox(key: string): GeoBox | null {
  const match = KEY.exec(key);
  return match && boxOf(match, SIDE_DEG);
}

/** Cells have no parts: null for the key of one. */
export function roadCellBox(key: string): GeoBox | null {
  const match = KEY.exec(key);
  return match && !match[5] ? boxOf(match, ROAD_CELL) : null;
}

export interface PointLists {
  readonly lon: Float64Array;
  readonly lat: Float64Array;
}

/** Hands out the lists of many lines from one buffer: a buffer of its own costs more than the line in it. */
export function roomFor(points: number): (count: number) => PointLists {
  const buffer = new ArrayBuffer(16 * points);
  let at = 0;
  return (count) => {
    const lon = new Float64Array(buffer, at, count);
    const lat = new Float64Array(buffer, at + 8 * count, count);
    at += 16 * count;
    return { lon, lat };
  };
}

/** Longitude and latitude in turns: the first point, then each point's way from the one before. */
export function decodeLine(
  steps: ArrayLike<number>,
  start = 0,
  count = (steps.length - start) >> 1,
  takeRoom = roomFor(count),
): PointLists {
  const { lon, lat } = takeRoom(count);
  let x = 0;
  let y = 0;
  for (let i = 0; i < count; i++) {
    x += steps[start + 2 * i] as number;
    y += steps[start + 2 * i + 1] as number;
    lon[i] = x / UNITS_PER_DEG;
    lat[i] = y / UNITS_PER_DEG;
  }
  return { lon, lat };
}

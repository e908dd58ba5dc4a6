// The squares of half a degree that files of places, lines and points are cut into. A full square may be
// split further.
import type { GeoBox } from './rectangles.ts';

const SIDE_DEG = 0.5;

/** By its south-west corner in tenths of a degree: "E0110_N0470", or "E0110_N0470-2-1-0" for a part. */
const KEY = /^([EW])(\d+)_([NS])(\d+)(?:-(\d+)-(\d+)-(\d+))?$/;

/** Null for a key of another form. The numbers of a part are: parts a side, its row, its column. */
export function tileBox(key: string): GeoBox | null {
  const match = KEY.exec(key);
  if (!match) return null;
  const [, side, columns, half, rows, parts = 1, row = 0, column = 0] = match;
  const size = SIDE_DEG / Number(parts);
  const west = (side === 'W' ? -1 : 1) * (Number(columns) / 10) + Number(column) * size;
  const south = (half === 'S' ? -1 : 1) * (Number(rows) / 10) + Number(row) * size;
  return [west, south, west + size, south + size];
}

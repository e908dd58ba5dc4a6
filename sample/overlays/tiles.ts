// Cuts lines into the squares in which the page reads them. A line lies whole in every square it touches.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { tileBox, tileKey } from '../../client/geo/overlay-tiles.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { writeJson } from '../files.ts';
import type { World } from '../stage.ts';
import { resample } from '../ways/smooth.ts';

/** Units of the files, about a metre. */
const PER_DEGREE = 1e5;

/** The first point, then the steps from point to point. */
export function asSteps(line: readonly LonLat[]): number[] {
  const steps: number[] = [];
  let [lastX, lastY] = [0, 0];
  for (const [lon, lat] of line) {
    const [x, y] = [Math.round(PER_DEGREE * lon), Math.round(PER_DEGREE * lat)];
    steps.push(x - lastX, y - lastY);
    [lastX, lastY] = [x, y];
  }
  return steps;
}

const LOOK_M = 40;

const extents = new WeakMap<readonly LonLat[], GeoBox>();

function extentOf(line: readonly LonLat[]): GeoBox {
  const known = extents.get(line);
  if (known) return known;
  let [w, s, e, n] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [lon, lat] of line) {
    w = Math.min(w, lon);
    s = Math.min(s, lat);
    e = Math.max(e, lon);
    n = Math.max(n, lat);
  }
  const extent: GeoBox = [w, s, e, n];
  extents.set(line, extent);
  return extent;
}

export function touches(line: readonly LonLat[], [w, s, e, n]: GeoBox): boolean {
  const [west, south, east, north] = extentOf(line);
  if (east < w || west >= e || north < s || south >= n) return false;
  if (west >= w && east < e && south >= s && north < n) return true;
  return resample(line, LOOK_M).some(([lon, lat]) => lon >= w && lon < e && lat >= s && lat < n);
}

function squaresUnder(line: readonly LonLat[]): string[] {
  const [west, south, east, north] = extentOf(line);
  const corner = tileKey(west, south);
  if (corner === tileKey(east, north)) return [corner];
  return resample(line, LOOK_M).map(([lon, lat]) => tileKey(lon, lat));
}

/** The squares that hold any of the lines. */
export function squaresOf(lines: readonly (readonly LonLat[])[]): string[] {
  const squares = new Set<string>();
  for (const line of lines) for (const square of squaresUnder(line)) squares.add(square);
  return [...squares].sort();
}

export interface LineTile {
  readonly ar: readonly unknown[];
  readonly runs: readonly unknown[];
  readonly lifts: readonly unknown[];
}

export interface TileEntry {
  bytes: number;
  counts: { runs: number; lifts: number };
  box?: GeoBox;
}

/** Writes a file for each key, and tells what the index lists. `fill` gives a tile's members beside its key. */
export function writeTiles(
  world: World,
  folder: string,
  keys: readonly string[],
  fill: (box: GeoBox, key: string) => LineTile,
): Record<string, TileEntry> {
  const entry = (key: string): TileEntry => {
    const box = tileBox(key);
    if (!box) throw new Error(`${key} names no square`);
    const members = fill(box, key);
    const counts = { runs: members.runs.length, lifts: members.lifts.length };
    // An empty file is short enough for readers to pass it over.
    const isEmpty = !counts.runs && !counts.lifts;
    const tile = { tile: key, ...(!isEmpty && { counts }), ...members };
    const bytes = writeJson(world, `${folder}/${key}.json`, tile);
    return { bytes, counts, ...(key.includes('-') && { box }) };
  };
  return Object.fromEntries(keys.map((key) => [key, entry(key)]));
}

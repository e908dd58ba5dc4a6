// Where the world's land ends: public outlines, and rasters of what they enclose.
import land from 'world-atlas/land-10m.json?raw';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';

/**
 * Longitude and latitude of each point in turn, in degrees. Outlines run on across the date line, so that
 * longitudes may pass 180.
 */
export type Outline = Float64Array;

/** Counts its texels from the north-west corner. */
export interface LandMask {
  readonly w: number;
  readonly n: number;
  readonly cols: number;
  readonly rows: number;
  readonly perDegree: number;
  /** 1 on land, 0 at sea. */
  readonly values: Uint8Array;
}

const TURN = 360;

/** Stores shared lines once, as steps on a grid; a negative number means one from its end. */
interface LandFile {
  readonly transform: { readonly scale: LonLat; readonly translate: LonLat };
  readonly arcs: readonly (readonly LonLat[])[];
  readonly objects: {
    readonly land: {
      readonly geometries: readonly { readonly arcs: readonly (readonly number[][])[] }[];
    };
  };
}

function readOutline(
  { arcs, transform: { scale, translate } }: LandFile,
  lines: readonly number[],
): Outline {
  const points: number[] = [];
  for (const index of lines) {
    const start = points.length;
    let [x, y] = [0, 0];
    for (const [dx, dy] of arcs[index < 0 ? ~index : index]) {
      x += dx;
      y += dy;
      points.push(x * scale[0] + translate[0], y * scale[1] + translate[1]);
    }
    if (index < 0) reversePoints(points, start);
  }
  unroll(points);
  return Float64Array.from(points);
}

function reversePoints(points: number[], start: number): void {
  for (let a = start, b = points.length - 2; a < b; a += 2, b -= 2) {
    const [lon, lat] = [points[a], points[a + 1]];
    points[a] = points[b];
    points[a + 1] = points[b + 1];
    points[b] = lon;
    points[b + 1] = lat;
  }
}

/** Neighbouring points come to lie on one side of the date line; a ring around the pole takes it in. */
function unroll(points: number[]): void {
  for (let i = 2; i < points.length; i += 2) {
    points[i] -= TURN * Math.round((points[i] - points[i - 2]) / TURN);
  }
  const [first, last] = [points[0], points[points.length - 2]];
  if (Math.abs(last - first) > TURN / 2) points.push(last, -90, first, -90);
}

function boxOf(outline: Outline): GeoBox {
  let [w, s, e, n] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let i = 0; i < outline.length; i += 2) {
    w = Math.min(w, outline[i]);
    e = Math.max(e, outline[i]);
    s = Math.min(s, outline[i + 1]);
    n = Math.max(n, outline[i + 1]);
  }
  return [w, s, e, n];
}

let coasts: readonly { readonly outline: Outline; readonly box: GeoBox }[] | undefined;

/** Parsed when first asked for: the server loads this module too, and never looks at a coast. */
function readCoasts() {
  const file = JSON.parse(land) as LandFile;
  return file.objects.land.geometries
    .flatMap(({ arcs }) => arcs.flat())
    .map((lines) => {
      const outline = readOutline(file, lines);
      return { outline, box: boxOf(outline) };
    });
}

/** The coasts that a box may meet, moved by whole turns to where it looks for them. */
export function coastsIn([w, s, e, n]: GeoBox): Outline[] {
  coasts ??= readCoasts();
  return coasts
    .filter(({ box }) => box[1] <= n && box[3] >= s)
    .flatMap(({ outline, box }) =>
      [-TURN, 0, TURN]
        .filter((turn) => box[0] + turn <= e && box[2] + turn >= w)
        .map((turn) => (turn ? outline.map((deg, i) => (i % 2 ? deg : deg + turn)) : outline)),
    );
}

/** Row by row: an odd number of crossings west of a place means land. */
export function fillLand(box: GeoBox, perDegree: number): LandMask {
  const [w, s, e, n] = box;
  const cols = Math.round((e - w) * perDegree);
  const rows = Math.round((n - s) * perDegree);
  const values = new Uint8Array(cols * rows);
  for (const outline of coastsIn(box)) {
    let [lonA, latA] = outline.subarray(-2);
    for (let i = 0; i < outline.length; i += 2) {
      const [lonB, latB] = [outline[i], outline[i + 1]];
      const top = Math.ceil((n - Math.max(latA, latB)) * perDegree - 0.5);
      const bottom = Math.ceil((n - Math.min(latA, latB)) * perDegree - 0.5);
      for (let row = Math.max(0, top); row < Math.min(rows, bottom); row++) {
        const lat = n - (row + 0.5) / perDegree;
        const lon = lonA + ((lat - latA) / (latB - latA)) * (lonB - lonA);
        const col = Math.max(0, Math.ceil((lon - w) * perDegree - 0.5));
        if (col < cols) values[row * cols + col] ^= 1;
      }
      [lonA, latA] = [lonB, latB];
    }
  }
  for (let row = 0; row < rows; row++) {
    for (let at = row * cols + 1; at < (row + 1) * cols; at++) values[at] ^= values[at - 1];
  }
  return { w, n, cols, rows, perDegree, values };
}

// A mountain range's flat metre frame (x east, z south), and the 0.1 degree cells of the forecast.
import type { WorldRect } from './rectangles.ts';

/** Length of a degree of latitude, the same in every range; of longitude on the equator. */
export const METRES_PER_DEGREE = 111_320;

/** Metres a degree of longitude at that latitude. */
export const metresPerLon = (lat: number): number =>
  METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);

/** Cell borders lie half an arc-second west and south of the tenth-degree lines, in tenths. */
export const HALF_SECOND_TENTHS = 1 / 720;
const ARC_SECOND_DEG = 1 / 3600;

export class Frame {
  /** Degrees; x = 0 and z = 0 there. */
  readonly lon0: number;
  readonly lat0: number;
  /** Metres a degree. `kx` is frozen at the reference latitude, so east-west is true only there. */
  readonly kx: number;
  readonly ky = METRES_PER_DEGREE;

  constructor(origin: { lon0: number; lat0: number; latRef: number }) {
    this.lon0 = origin.lon0;
    this.lat0 = origin.lat0;
    this.kx = metresPerLon(origin.latRef);
  }

  toWorld(lon: number, lat: number): [x: number, z: number] {
    return [(lon - this.lon0) * this.kx, (this.lat0 - lat) * this.ky];
  }

  toGeo(x: number, z: number): [lon: number, lat: number] {
    return [this.lon0 + x / this.kx, this.lat0 - z / this.ky];
  }
}

/** Column or row of a coordinate on the cell lattice. */
export function cellIndex(deg: number): number {
  return Math.floor(10 * deg + HALF_SECOND_TENTHS);
}

/** Whoever follows a line asks for the same one thousands of times. */
const last = { column: Number.NaN, row: Number.NaN, id: '' };

/** Id of the cell whose south-west corner is `column`, `row` tenths of a degree. */
export function cellId(column: number, row: number): string {
  if (column !== last.column || row !== last.row) {
    const side = column < 0 ? 'W' : 'E';
    const id = `${side}${digits(Math.abs(column))}_N${digits(row)}`;
    Object.assign(last, { column, row, id });
  }
  return last.id;
}

function digits(tenths: number): string {
  return String(tenths).padStart(4, '0');
}

export function cellOf(lon: number, lat: number): string {
  return cellId(cellIndex(lon), cellIndex(lat));
}

/** Nominal south-west corner in degrees. */
export function cellSW(id: string): [lon: number, lat: number] {
  const lon = Number(id.slice(1, 5)) / 10;
  return [id.startsWith('W') ? -lon : lon, Number(id.slice(7, 11)) / 10];
}

interface Edges {
  readonly w: number;
  readonly e: number;
  readonly s: number;
  readonly n: number;
}

let lastEdges: readonly [id: string, edges: Edges] | undefined;

/** Outer edges of the cell's raster in degrees; its pixel centres lie on whole arc-seconds. */
export function cellEdges(id: string): Edges {
  if (lastEdges?.[0] !== id) {
    const [lon, lat] = cellSW(id);
    const edges = {
      w: lon - 0.5 * ARC_SECOND_DEG,
      e: lon + 359.5 * ARC_SECOND_DEG,
      s: lat - 0.5 * ARC_SECOND_DEG,
      n: lat + 359.5 * ARC_SECOND_DEG,
    };
    lastEdges = [id, edges];
  }
  return lastEdges[1];
}

export function rectBetween(
  frame: Pick<Frame, 'toWorld'>,
  w: number,
  s: number,
  e: number,
  n: number,
): WorldRect {
  const [x0, z0] = frame.toWorld(w, n);
  const [x1, z1] = frame.toWorld(e, s);
  return [x0, z0, x1 - x0, z1 - z0];
}

/** What the rasters of a single cell cover. */
export function cellRect(frame: Frame, cell: string): WorldRect {
  const { w, e, s, n } = cellEdges(cell);
  return rectBetween(frame, w, s, e, n);
}

/** Column and row in one signed 32-bit number, for maps that are asked thousands of times a frame. */
export function cellKeyAt(column: number, row: number): number {
  return (column << 16) | (row & 0xffff);
}

export function cellKey(id: string): number {
  const column = Number(id.slice(1, 5));
  return cellKeyAt(id.startsWith('W') ? -column : column, Number(id.slice(7)));
}

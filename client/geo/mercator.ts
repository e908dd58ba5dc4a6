// The Web Mercator tile pyramid: tile numbers, their relations and their size on the ground. Pure.
// x grows east and y south from the north-west corner; angles are degrees.

export const SEG = 128;
export const SAMPLES = SEG + 1;
export const MAX_Z = 18;

const EQUATOR_M = 40075016.686;
const PICTURE_PX = 256;
const ROUND_STEPS_M = [0.2, 0.5, 1, 2, 5, 10, 30, 100, 300, 1000];

export type Tile = [z: number, x: number, y: number];

/** Directions across a tile's edge, as every edge walk numbers them. */
export const NORTH = 0;
export const EAST = 1;
export const SOUTH = 2;
export const WEST = 3;

const radians = (deg: number) => (deg * Math.PI) / 180;

export const lon2u = (lon: number) => (lon + 180) / 360;
export const u2lon = (u: number) => 360 * u - 180;
export const lat2v = (lat: number) => (1 - Math.asinh(Math.tan(radians(lat))) / Math.PI) / 2;
export const v2lat = (v: number) => (Math.atan(Math.sinh(Math.PI * (1 - 2 * v))) * 180) / Math.PI;

export const key = (z: number, x: number, y: number) => `${z}/${x}/${y}`;

export function parseKey(text: string): Tile {
  const [z, x, y] = text.split('/').map(Number);
  return [z, x, y];
}

/** One number for each tile of the pyramid; above 32 bits, so never use bit operators on it. */
export const nid = (z: number, x: number, y: number) => z * 2 ** 36 + x * 2 ** 18 + y;

export function tileBounds(z: number, x: number, y: number) {
  const side = 2 ** z;
  return {
    w: (360 * x) / side - 180,
    e: (360 * (x + 1)) / side - 180,
    n: v2lat(y / side),
    s: v2lat((y + 1) / side),
  };
}

export function tileOf(lon: number, lat: number, z: number): [x: number, y: number] {
  const side = 2 ** z;
  const clamp = (index: number) => Math.min(side - 1, Math.max(0, Math.floor(index)));
  return [clamp(lon2u(lon) * side), clamp(lat2v(lat) * side)];
}

/** Sample (i from west, j from north, 0 to 128) of a heights tile; neighbours share their edge samples. */
export function sampleLonLat(
  z: number,
  x: number,
  y: number,
  i: number,
  j: number,
): [lon: number, lat: number] {
  const lattice = SEG * 2 ** z;
  return [u2lon((SEG * x + i) / lattice), v2lat((SEG * y + j) / lattice)];
}

export function parentOf(z: number, x: number, y: number): Tile | null {
  return z === 0 ? null : [z - 1, x >> 1, y >> 1];
}

/** North-west, north-east, south-west, south-east. */
export function childrenOf(z: number, x: number, y: number): [Tile, Tile, Tile, Tile] {
  return [
    [z + 1, 2 * x, 2 * y],
    [z + 1, 2 * x + 1, 2 * y],
    [z + 1, 2 * x, 2 * y + 1],
    [z + 1, 2 * x + 1, 2 * y + 1],
  ];
}

export function ancestorAt(z: number, x: number, y: number, level: number): Tile {
  return [level, x >> (z - level), y >> (z - level)];
}

/** The tile's place in its ancestor's unit square, `top` counted from the north. */
export function subRect(
  z: number,
  x: number,
  y: number,
  level: number,
): [left: number, top: number, width: number, height: number] {
  const parts = 2 ** (z - level);
  return [(x % parts) / parts, (y % parts) / parts, 1 / parts, 1 / parts];
}

const parallelM = (z: number, lat: number) => (EQUATOR_M * Math.cos(radians(lat))) / 2 ** z;

/** Metres a picture pixel. */
export const groundResM = (z: number, lat: number) => parallelM(z, lat) / PICTURE_PX;

/** Metres between two height samples. */
export const gridResM = (z: number, lat: number) => parallelM(z, lat) / SEG;

/**
 * Spacing of the survey behind a height level, never finer than the grid: a 30 m global model up to
 * level 13, 5 m regional models up to 16, laser surveys of 0.5 m below.
 */
export function sourceResM(z: number, gridM: number): number {
  if (!(Number.isFinite(gridM) && gridM > 0)) return Number.NaN;
  if (z >= 17) return gridM;
  return Math.max(gridM, z >= 14 ? 5 : 30);
}

/** The nearest step by ratio; the finer one on a tie. */
export function roundGroundRes(resM: number): number {
  if (!(Number.isFinite(resM) && resM > 0)) return Number.NaN;
  const off = (step: number) => Math.abs(Math.log(resM / step));
  return ROUND_STEPS_M.reduce((best, step) => (off(step) < off(best) ? step : best));
}

// Where there is water beyond the detailed ranges: the sea from public outlines, and large lakes.
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { fillLand, type LandMask } from './coast.ts';
import { FAR_LAKES } from './far-lines.ts';
import { METRES_PER_DEGREE } from './grid.ts';
import { wind } from './skeleton.ts';

const SEA = 0;
const LAND = 1;
/** The first lake; the others follow. */
const LAKE = 2;

function fillLakes({ w, n, cols, rows, perDegree, values }: LandMask): void {
  FAR_LAKES.forEach(({ halfWidthM, line }, lake) => {
    for (const { lon, lat } of wind([line], 0.1, 0, halfWidthM / 4)) {
      const high = (halfWidthM / METRES_PER_DEGREE) * perDegree;
      const wide = high / Math.cos((lat * Math.PI) / 180);
      const x = (lon - w) * perDegree;
      const y = (n - lat) * perDegree;
      for (let row = Math.max(0, Math.ceil(y - high)); row < Math.min(rows, y + high); row++) {
        const half = wide * Math.sqrt(1 - ((row - y) / high) ** 2);
        const start = row * cols;
        values.fill(LAKE + lake, start + Math.ceil(x - half), start + Math.ceil(x + half));
      }
    }
  });
}

/** What lies around a place, in rows from the north-west; the shore runs where half of it is water. */
function readMask({ w, n, cols, rows, perDegree, values }: LandMask, lon: number, lat: number) {
  const x = (lon - w) * perDegree - 0.5;
  const y = (n - lat) * perDegree - 0.5;
  const [col, row] = [Math.floor(x), Math.floor(y)];
  if (col < 0 || row < 0 || col >= cols - 1 || row >= rows - 1) return undefined;
  const at = row * cols + col;
  const [u, v] = [x - col, y - row];
  const northWest = values[at];
  const northEast = values[at + 1];
  const southWest = values[at + cols];
  const southEast = values[at + cols + 1];
  if (northWest === northEast && northWest === southWest && northWest === southEast) {
    return northWest;
  }
  let land = 0;
  let water = LAND;
  if (northWest === LAND) land += (1 - u) * (1 - v);
  else water = northWest;
  if (northEast === LAND) land += u * (1 - v);
  else water = northEast;
  if (southWest === LAND) land += (1 - u) * v;
  else water = southWest;
  if (southEast === LAND) land += u * v;
  else water = southEast;
  return land >= 0.5 ? LAND : water;
}

/** Tells the level of the water at a place, if there is any. Finer over the given box. */
export function createWaterMask(box: GeoBox): (lon: number, lat: number) => number | undefined {
  const near = fillLand(box, 80);
  fillLakes(near);
  const masks = [near, fillLand([-180, -90, 180, 90], 5)];
  return (lon, lat) => {
    for (const mask of masks) {
      const kind = readMask(mask, lon, lat);
      if (kind === undefined) continue;
      if (kind === LAND) return undefined;
      return kind === SEA ? 0 : FAR_LAKES[kind - LAKE].levelM;
    }
    return undefined;
  };
}

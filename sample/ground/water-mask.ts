// Where there is water beyond the detailed ranges: the sea from public outlines, and large lakes.
import land from 'world-atlas/land-50m.json' with { type: 'json' };
import { FAR_LAKES } from './far-lines.ts';
import { METRES_PER_DEGREE } from './grid.ts';
import { wind } from './skeleton.ts';

const SEA = 0;
const LAND = 1;
/** The first lake; the others follow. */
const LAKE = 2;

interface Mask {
  readonly w: number;
  readonly n: number;
  readonly cols: number;
  readonly rows: number;
  readonly perDegree: number;
  readonly values: Uint8Array;
}

type Ring = readonly (readonly [lon: number, lat: number])[];

/** The file stores shared lines once, as steps on a grid. */
function readRings(): Ring[] {
  const { scale, translate } = land.transform;
  const arcs = land.arcs.map((arc) => {
    let [x, y] = [0, 0];
    return arc.map(([dx, dy]): [number, number] => {
      x += dx;
      y += dy;
      return [x * scale[0] + translate[0], y * scale[1] + translate[1]];
    });
  });
  const line = (index: number) => (index < 0 ? arcs[~index].toReversed() : arcs[index]);
  return land.objects.land.geometries.flatMap((geometry) =>
    geometry.arcs.flatMap((polygon) => polygon.map((ring) => ring.flatMap(line))),
  );
}

/** Fills between the outlines, row by row: an odd number of crossings west of a place means land. */
function fillLand(
  rings: readonly Ring[],
  [w, s, e, n]: readonly [number, number, number, number],
  perDegree: number,
): Mask {
  const cols = Math.round((e - w) * perDegree);
  const rows = Math.round((n - s) * perDegree);
  const values = new Uint8Array(cols * rows);
  for (const ring of rings) {
    for (let i = 0; i < ring.length; i++) {
      const [lonA, latA] = ring[i];
      const [lonB, latB] = ring[(i + 1) % ring.length];
      const top = Math.ceil((n - Math.max(latA, latB)) * perDegree - 0.5);
      const bottom = Math.ceil((n - Math.min(latA, latB)) * perDegree - 0.5);
      for (let row = Math.max(0, top); row < Math.min(rows, bottom); row++) {
        const lat = n - (row + 0.5) / perDegree;
        const lon = lonA + ((lat - latA) / (latB - latA)) * (lonB - lonA);
        const col = Math.max(0, Math.ceil((lon - w) * perDegree - 0.5));
        if (col < cols) values[row * cols + col] ^= LAND;
      }
    }
  }
  for (let row = 0; row < rows; row++) {
    for (let at = row * cols + 1; at < (row + 1) * cols; at++) values[at] ^= values[at - 1];
  }
  return { w, n, cols, rows, perDegree, values };
}

function fillLakes({ w, n, cols, rows, perDegree, values }: Mask): void {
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

/** Tells the level of the water at a place, if there is any. Finer over the given box. */
export function createWaterMask(
  box: readonly [number, number, number, number],
): (lon: number, lat: number) => number | undefined {
  const rings = readRings();
  const near = fillLand(rings, box, 80);
  fillLakes(near);
  const masks = [near, fillLand(rings, [-180, -90, 180, 90], 5)];
  return (lon, lat) => {
    for (const { w, n, cols, rows, perDegree, values } of masks) {
      const col = Math.floor((lon - w) * perDegree);
      const row = Math.floor((n - lat) * perDegree);
      if (col < 0 || row < 0 || col >= cols || row >= rows) continue;
      const kind = values[row * cols + col];
      if (kind === LAND) return undefined;
      return kind === SEA ? 0 : FAR_LAKES[kind - LAKE].levelM;
    }
    return undefined;
  };
}

// The ground's shape over a hundred metres and more: what snow, ice and plants go by. A boulder makes
// no ridge.
import { blur, METRES_PER_DEGREE } from './ground/grid.ts';
import type { Ground } from './stage.ts';

export interface Shape {
  heightM: number;
  /** Rise in metres a metre. */
  east: number;
  north: number;
  /** How far the place lies below its near and its wider surroundings; negative on ridges. */
  hollowM: number;
  basinM: number;
}

export interface Area {
  w: number;
  s: number;
  e: number;
  n: number;
}

const ARC_SECOND_M = METRES_PER_DEGREE / 3600;
/** Makes the samples about as wide as high between the Pyrenees and the Alps. */
const LON_STRETCH = 1.5;
const HOLLOW_REACH_M = 190;
const BASIN_REACH_M = 560;
const ROUNDS = 3;

/**
 * Reads an area once and answers for any place in it. `finestM` is the detail asked for. Samples lie
 * at the same places whatever the area, so that neighbouring areas agree at their edges.
 */
export function readShapes(
  ground: Ground,
  { w, s, e, n }: Area,
  finestM = ARC_SECOND_M,
): (lon: number, lat: number) => Shape {
  const seconds = Math.max(1, Math.round(finestM / ARC_SECOND_M));
  const stepLat = seconds / 3600;
  const stepLon = LON_STRETCH * stepLat;
  const stepM = seconds * ARC_SECOND_M;
  const radius = (reachM: number) => Math.round(reachM / ROUNDS / stepM);
  const margin = ROUNDS * radius(BASIN_REACH_M) + 2;
  const left = Math.floor(w / stepLon) - margin;
  const top = Math.ceil(n / stepLat) + margin;
  const cols = Math.ceil(e / stepLon) + margin + 1 - left;
  const rows = top + margin + 1 - Math.floor(s / stepLat);

  const heights = new Float32Array(cols * rows);
  for (let row = 0, at = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++, at++) {
      heights[at] = ground.heightM((left + col) * stepLon, (top - row) * stepLat);
    }
  }
  const blurred = (samples: number, rounds: number) => {
    const values = heights.slice();
    blur({ w, n, stepLon, stepLat, cols, rows, values }, samples, rounds);
    return values;
  };
  const soft = blurred(1, 1);
  const near = blurred(radius(HOLLOW_REACH_M), ROUNDS);
  const wide = blurred(radius(BASIN_REACH_M), ROUNDS);

  return (lon, lat) => {
    const x = lon / stepLon - left;
    const y = top - lat / stepLat;
    const u = x % 1;
    const v = y % 1;
    const at = Math.floor(y) * cols + Math.floor(x);
    const mix = (values: Float32Array, i: number) => {
      const above = values[i] + u * (values[i + 1] - values[i]);
      const below = values[i + cols] + u * (values[i + cols + 1] - values[i + cols]);
      return above + v * (below - above);
    };
    const acrossM = 2 * stepM;
    const widthM = acrossM * LON_STRETCH * Math.cos((lat * Math.PI) / 180);
    const softM = mix(soft, at);
    return {
      heightM: mix(heights, at),
      east: (mix(soft, at + 1) - mix(soft, at - 1)) / widthM,
      north: (mix(soft, at - cols) - mix(soft, at + cols)) / acrossM,
      hollowM: mix(near, at) - softM,
      basinM: mix(wide, at) - softM,
    };
  };
}

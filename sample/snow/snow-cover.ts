// How deep the snow lies at a place: the weather's snow, moved by wind, sun and steepness.

import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { noise } from '../ground/noise.ts';
import type { Ground } from '../stage.ts';
import { baseSnowCm, ridgeFactor, settledSnowCm } from './weather.ts';

const REACH_M = 90;
const TREE_LINE_M = 1950;

export interface Place {
  heightM: number;
  /** Times the weather's snow. */
  factor: number;
  ridge: number;
}

const between = (value: number, low: number, high: number) =>
  Math.min(1, Math.max(0, (value - low) / (high - low)));

/** Null on water, which has no snow depth. */
export function readPlace(ground: Ground, lon: number, lat: number): Place | null {
  if (ground.isWater(lon, lat)) return null;
  const dLat = REACH_M / METRES_PER_DEGREE;
  const dLon = dLat / Math.cos((lat * Math.PI) / 180);
  const heightM = ground.heightM(lon, lat);
  const [n, s] = [ground.heightM(lon, lat + dLat), ground.heightM(lon, lat - dLat)];
  const [e, w] = [ground.heightM(lon + dLon, lat), ground.heightM(lon - dLon, lat)];
  const east = (e - w) / (2 * REACH_M);
  const north = (n - s) / (2 * REACH_M);
  const rise = Math.hypot(east, north);
  const slopeDeg = (Math.atan(rise) * 180) / Math.PI;

  // A slope that falls to the north lies in the shade.
  const shade = rise > 0.05 ? -north / rise : 0;
  const sun = 1 + 0.25 * shade * between(slopeDeg, 5, 25);
  const hold = 1 - 0.8 * between(slopeDeg, 42, 60);
  // Wind strips ridges and fills hollows.
  const hollowM = (n + s + e + w) / 4 - heightM;
  const wind = 1 + 0.55 * Math.tanh(hollowM / 14) * between(heightM, 1800, 2600);
  const x = lon * METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);
  const y = lat * METRES_PER_DEGREE;
  const drifts = 1 + 0.22 * noise(x / 420, y / 420, 91) + 0.16 * noise(x / 130, y / 130, 92);
  const trees = heightM < TREE_LINE_M && slopeDeg > 8 ? 0.75 : 1;
  return { heightM, factor: sun * hold * wind * drifts * trees, ridge: ridgeFactor(lon, lat) };
}

/** Whole centimetres at the end of a day; `ahead` is how many days before it was forecast. */
export function snowDepthCm({ heightM, factor, ridge }: Place, day: number, ahead = 0): number {
  const fresh = settledSnowCm(day, heightM) * ridge * (1 + 0.06 * ahead);
  return Math.max(0, Math.round((baseSnowCm(heightM) + fresh) * factor));
}

// How deep the snow lies at a place: the weather's snow, moved by wind, sun and steepness.
import { metresPerLon } from '../../client/geo/frame.ts';
import { between } from '../between.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { fractal } from '../ground/noise.ts';
import { readShapes, type Shape } from '../ground-shape.ts';
import { coverOf, TREES } from '../land-cover.ts';
import type { Ground } from '../stage.ts';
import { baseSnowCm, ridgeFactor, settledSnowCm } from './weather.ts';

export interface Place {
  heightM: number;
  /** How much of the old and of the last weeks' snow lies here, as a share of the weather's. */
  oldShare: number;
  newShare: number;
}

export function placeOf(shape: Shape, lon: number, lat: number): Place {
  const { heightM, east, north, hollowM, basinM } = shape;
  const rise = Math.hypot(east, north);
  const slopeDeg = (Math.atan(rise) * 180) / Math.PI;
  const isSlope = between(slopeDeg, 5, 25);
  const hold = 1 - 0.8 * between(slopeDeg, 45, 60);
  // A slope that falls to the north lies in the shade.
  const shade = rise > 0 ? (0.25 * isSlope * -north) / rise : 0;
  // West wind strips ridges and windward slopes, and fills hollows, basins and the lee.
  const lee = rise > 0 ? (0.15 * isSlope * -east) / rise : 0;
  const drift = lee + 0.2 * Math.tanh(hollowM / 25) + 0.14 * Math.tanh(basinM / 70);
  const x = (lon * metresPerLon(lat)) / 260;
  const patches = 0.1 * fractal(x, (lat * METRES_PER_DEGREE) / 260, 2, 91);
  const wind = 1 + between(heightM, 1700, 2500) * drift + patches;
  const trees = coverOf(shape, lon, lat) === TREES ? 0.75 : 1;
  const share = hold * (1 + shade) * Math.max(0.25, wind) * trees;
  // All winter the wind fills bowls and glaciers, up to three times as deep. They go by the height of the land
  // around, or each rib in them would stand out as a thread from afar.
  const bowl = between(heightM + basinM, 2650, 3250) ** 1.5 * between(basinM, -250, -20);
  // Fresh snow lies more evenly than old.
  return {
    heightM,
    oldShare: share + 2 * hold * bowl,
    newShare: ((1 + share) / 2) * hold * ridgeFactor(lon, lat),
  };
}

/** Null on water, which has no snow depth. */
export function readPlace(ground: Ground, lon: number, lat: number): Place | null {
  if (ground.isWater(lon, lat)) return null;
  return placeOf(readShapes(ground, { w: lon, s: lat, e: lon, n: lat })(lon, lat), lon, lat);
}

/** Whole centimetres at the end of a day; `ahead` is how many days before it was forecast. */
export function snowDepthCm({ heightM, oldShare, newShare }: Place, day: number, ahead = 0) {
  const recent = settledSnowCm(day, heightM) * (1 + 0.06 * ahead);
  return Math.round(baseSnowCm(heightM) * oldShare + recent * newShare);
}

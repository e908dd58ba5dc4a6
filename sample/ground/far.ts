// The ground beyond the detailed ranges, and the sea.
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { smoothstep } from '../../client/geo/smoothstep.ts';
import type { Ground } from '../stage.ts';
import { bicubic, EAST_M, type Grid, METRES_PER_DEGREE } from './grid.ts';
import { fractal } from './noise.ts';
import { createWaterMask } from './water-mask.ts';
import { createWorldGround } from './world-relief.ts';

/** As far as the ranges' overviews reach, and the sharper picture of the Earth around them. */
const SEEN: GeoBox = [-13, 33, 21, 57];
/** Farther off lies flat land. */
const PLAIN_M = 200;
/** The grid's edge fades into the land around it. */
const FADE_DEG = 0.6;
/** What is smaller than the grid's samples: how high, how long, and from where on. */
const ROUGH_M = 380;
const ROUGH_LENGTH_M = 2400;
const ROUGH_FROM_M = 900;
const ROUGHEST_FROM_M = 1900;

const isIn = ([w, s, e, n]: GeoBox, lon: number, lat: number) =>
  lon > w && lon < e && lat > s && lat < n;

export function createFarGround(grid: Grid): Ground {
  const { w, n, stepLon, stepLat, cols, rows } = grid;
  const [e, s] = [w + (cols - 1) * stepLon, n - (rows - 1) * stepLat];
  const waterM = createWaterMask(SEEN);
  const worldM = createWorldGround(SEEN);

  function rangesM(lon: number, lat: number): number {
    const heightM = bicubic(grid, (lon - w) / stepLon, (n - lat) / stepLat);
    if (heightM <= ROUGH_FROM_M) return heightM;
    const share = Math.min(1, (heightM - ROUGH_FROM_M) / (ROUGHEST_FROM_M - ROUGH_FROM_M));
    const east = (lon * EAST_M) / ROUGH_LENGTH_M;
    const north = (lat * METRES_PER_DEGREE) / ROUGH_LENGTH_M;
    return heightM + ROUGH_M * share * fractal(east, north, 3, 44);
  }

  return {
    isWater: (lon, lat) => waterM(lon, lat) !== undefined,
    heightM(lon, lat) {
      const levelM = waterM(lon, lat);
      if (levelM !== undefined) return levelM;
      if (!isIn(SEEN, lon, lat)) return PLAIN_M;
      const share = smoothstep(Math.min(lon - w, e - lon, lat - s, n - lat), 0, FADE_DEG);
      if (share === 0) return worldM(lon, lat);
      const heightM = rangesM(lon, lat);
      return share === 1 ? heightM : heightM + (1 - share) * (worldM(lon, lat) - heightM);
    },
  };
}

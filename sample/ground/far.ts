// The ground beyond the detailed ranges, and the sea.
import type { Box } from './coast.ts';
import { bicubic, EAST_M, type Grid, METRES_PER_DEGREE } from './grid.ts';
import { fractal } from './noise.ts';
import { createWaterMask } from './water-mask.ts';

/** Shores are fine wherever the ranges' overviews reach. */
const FINE_SHORES: Box = [-6.5, 39.9, 18.5, 51.3];
/** Beyond the grid lies flat land. */
const PLAIN_M = 200;
/** What is smaller than the grid's samples: how high, how long, and from where on. */
const ROUGH_M = 380;
const ROUGH_LENGTH_M = 2400;
const ROUGH_FROM_M = 900;
const ROUGHEST_FROM_M = 1900;

export interface FarGround {
  heightM(lon: number, lat: number): number;
  isWater(lon: number, lat: number): boolean;
}

export function createFarGround(grid: Grid): FarGround {
  const { w, n, stepLon, stepLat, cols, rows } = grid;
  const waterM = createWaterMask(FINE_SHORES);
  return {
    isWater: (lon, lat) => waterM(lon, lat) !== undefined,
    heightM(lon, lat) {
      const levelM = waterM(lon, lat);
      if (levelM !== undefined) return levelM;
      const x = (lon - w) / stepLon;
      const y = (n - lat) / stepLat;
      if (x < 0 || y < 0 || x > cols - 1 || y > rows - 1) return PLAIN_M;
      const heightM = bicubic(grid, x, y);
      if (heightM <= ROUGH_FROM_M) return heightM;
      const share = Math.min(1, (heightM - ROUGH_FROM_M) / (ROUGHEST_FROM_M - ROUGH_FROM_M));
      const east = (lon * EAST_M) / ROUGH_LENGTH_M;
      const north = (lat * METRES_PER_DEGREE) / ROUGH_LENGTH_M;
      return heightM + ROUGH_M * share * fractal(east, north, 3, 44);
    },
  };
}

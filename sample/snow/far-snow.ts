// The snow beyond the forecast's cells, as deep as a kilometre of ground has it on average.
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { between } from '../between.ts';
import type { Ground } from '../stage.ts';
import { stormShares } from './storms.ts';
import { BARE_BELOW_M, baseSnowCm, ridgeFactor, type Side, settledSnowCm } from './weather.ts';

/** Squares that may bear snow, with what decides on it. */
export interface FarPlaces {
  readonly cols: number;
  readonly rows: number;
  /** Where each of them lies among all squares, by rows from the north-west. */
  readonly at: Uint32Array;
  readonly heightM: Float32Array;
  /** How much of the old snow lies here, and of the last weeks' from each side, as a share of the weather's. */
  readonly oldShare: Float32Array;
  readonly newShares: Readonly<Record<Side, Float32Array>>;
}

const SIDES: readonly Side[] = ['north', 'west', 'south'];

/** Wind and steep ground take their part of what falls, and so do trees. */
const OPEN_SHARE = 0.91;
const WOODED_SHARE = 0.8;
const TREE_LINE_M = [1650, 1950] as const;
/** What the wind has left on glaciers in the course of a winter, on a square's average. */
const gatheredShare = (heightM: number) => 1 + 2 * between(heightM, 2650, 3250) ** 1.5;

export function readFarPlaces(
  ground: Ground,
  [w, s, e, n]: GeoBox,
  cols: number,
  rows: number,
): FarPlaces {
  const stepLon = (e - w) / cols;
  const stepLat = (n - s) / rows;
  const at: number[] = [];
  const heights: number[] = [];
  const olds: number[] = [];
  const news: Record<Side, number[]> = { north: [], west: [], south: [] };
  for (let row = 0; row < rows; row++) {
    const lat = n - (row + 0.5) * stepLat;
    for (let col = 0; col < cols; col++) {
      const lon = w + (col + 0.5) * stepLon;
      let heightM = 0;
      for (let corner = 0; corner < 4; corner++) {
        const east = ((corner & 1) - 0.5) * 0.5 * stepLon;
        const north = ((corner >> 1) - 0.5) * 0.5 * stepLat;
        heightM += ground.heightM(lon + east, lat + north) / 4;
      }
      if (heightM < BARE_BELOW_M || ground.isWater(lon, lat)) continue;
      const open = between(heightM, ...TREE_LINE_M);
      const share = WOODED_SHARE + open * (OPEN_SHARE - WOODED_SHARE);
      at.push(row * cols + col);
      heights.push(heightM);
      const { old, ...storms } = stormShares(lon, lat);
      olds.push(share * gatheredShare(heightM) * old);
      for (const side of SIDES) {
        news[side].push(((1 + share) / 2) * ridgeFactor(lon, lat) * storms[side]);
      }
    }
  }
  return {
    cols,
    rows,
    at: Uint32Array.from(at),
    heightM: Float32Array.from(heights),
    oldShare: Float32Array.from(olds),
    newShares: {
      north: Float32Array.from(news.north),
      west: Float32Array.from(news.west),
      south: Float32Array.from(news.south),
    },
  };
}

/** Centimetres by place at the end of a day; `ahead` is how many days before it was forecast. */
export function farDepthsCm(places: FarPlaces, day: number, ahead: number): Float32Array {
  const { heightM, oldShare, newShares } = places;
  return heightM.map((height, i) => {
    let recentCm = 0;
    for (const side of SIDES) recentCm += newShares[side][i] * settledSnowCm(day, height, side);
    return baseSnowCm(height) * oldShare[i] + recentCm * (1 + 0.06 * ahead);
  });
}

// How steep roads, tracks and paths like to be.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { findWay, type Manner, type Terrain } from '../ways/find-way.ts';
import { smooth } from '../ways/smooth.ts';

export interface Way {
  /** A kind and its grade, as the files have it. */
  readonly cls: string;
  readonly name?: string;
  readonly line: readonly LonLat[];
}

/** Metres between the samples of the ground that all of them go by. */
export const STEP_M = 40;

const climbing = (comfortable: number, steepest: number, turnM: number): Manner => ({
  grade(rise) {
    const over = Math.abs(rise) / comfortable - 1;
    return over > 0 ? 2 * over + 5 * over * over : 0;
  },
  slope: (steepness) => 8 * Math.max(0, steepness - steepest),
  turnM,
});

export const ROAD = climbing(0.08, 0.35, 10);
export const TRACK = climbing(0.12, 0.5, 8);
export const PATH = climbing(0.27, 0.75, 3);

export const layWay = (terrain: Terrain, from: LonLat, to: LonLat, manner: Manner) =>
  smooth(findWay(terrain, from, to, manner), STEP_M);

// How steep the ground is on a route, and how near steep ground lies beside it. Pure.

import type { IsLate } from '../../core/slices.ts';
import type { GroundQuestions } from '../../ground/ground-questions.ts';
import { finestResAmong } from '../../ground/readouts/line-of-sight.ts';
import { slopeAspectAt } from '../../ground/readouts/slope-readout.ts';

export interface RouteSlopes {
  /** Points looked at, and the share of them whose slope is known. */
  readonly samples: number;
  readonly coverage: number;
  /** Degrees. Like the two below, NaN where no slope is known. */
  readonly maxSlope: number;
  /** Of the points with a known slope, those at 30° and more. */
  readonly steepShare: number;
  /** Metres to the nearest such slope: 0 on the route, then 40, 80 or 120; infinite beyond. */
  readonly nearest: number;
}

const STEEP_DEG = 30;
const RINGS_M = [40, 80, 120];
const DIRECTIONS = Array.from({ length: 8 }, (_, i) => (i * Math.PI) / 4);
const LEAST_GAP_M = 1;

type Point = readonly [x: number, z: number];

type Ground = Pick<
  GroundQuestions,
  'finestHeightAt' | 'finestResAt' | 'slopeAspectAt' | 'slopeReachAt'
>;

function resample(points: readonly Point[], stepM: number): Point[] {
  const samples: Point[] = points.slice(0, 1);
  for (const [x, z] of points.slice(1)) {
    const [fromX, fromZ] = samples.at(-1) as Point;
    const count = Math.max(1, Math.round(Math.hypot(x - fromX, z - fromZ) / stepM));
    for (let i = 1; i <= count; i++) {
      samples.push([fromX + ((x - fromX) * i) / count, fromZ + ((z - fromZ) * i) / count]);
    }
  }
  return samples;
}

/** Metres of the range's frame. In slices: a long gentle route takes tens of thousands of looks at the ground. */
export function* routeSlopes(
  x: ArrayLike<number>,
  z: ArrayLike<number>,
  ground: Ground,
  isLate: IsLate,
): Generator<void, RouteSlopes> {
  const points: Point[] = [];
  for (let i = 0; i < x.length; i++) {
    const [lastX, lastZ] = points.at(-1) ?? [Infinity, Infinity];
    const point = [x[i] as number, z[i] as number] as const;
    if (Math.hypot(point[0] - lastX, point[1] - lastZ) > LEAST_GAP_M) points.push(point);
  }
  const resM = finestResAmong(ground, points);
  const samples = resample(points, Math.min(30, Math.max(10, 2 * resM || 30)));
  const slopeAt = (px: number, pz: number) =>
    slopeAspectAt(ground, px, pz)?.slope_deg ?? Number.NaN;

  const known: Point[] = [];
  let [steep, maxSlope] = [0, 0];
  for (const point of samples) {
    if (isLate()) yield;
    const slope = slopeAt(...point);
    if (Number.isNaN(slope)) continue;
    known.push(point);
    maxSlope = Math.max(maxSlope, slope);
    if (slope >= STEEP_DEG) steep++;
  }
  if (!known.length) {
    const none = Number.NaN;
    return {
      samples: samples.length,
      coverage: 0,
      maxSlope: none,
      steepShare: none,
      nearest: none,
    };
  }
  const isSteepBeside = ([px, pz]: Point, radiusM: number) =>
    DIRECTIONS.some(
      (angle) =>
        slopeAt(px + radiusM * Math.cos(angle), pz + radiusM * Math.sin(angle)) >= STEEP_DEG,
    );
  let nearest = steep ? 0 : Number.POSITIVE_INFINITY;
  for (const radiusM of RINGS_M) {
    for (let i = 0; i < known.length && radiusM < nearest; i++) {
      if (isLate()) yield;
      if (isSteepBeside(known[i] as Point, radiusM)) nearest = radiusM;
    }
  }
  return {
    samples: samples.length,
    coverage: known.length / samples.length,
    maxSlope,
    steepShare: steep / known.length,
    nearest,
  };
}

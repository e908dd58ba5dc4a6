// How much the terrain leaves to be seen of a point. Pure.
import type { Vector3Like } from 'three';
import { smoothstep } from '../../geo/smoothstep.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import { sightClearance } from '../../ground/readouts/line-of-sight.ts';

/** Radians over which terrain that rises through the line of sight takes a label away. */
const SIGHT_BAND = 0.003;
const MOST_SAMPLES = 48;

/** Two views of an equal key see the same. */
export type SightKey = readonly [revision: unknown, x: number, y: number, z: number, exag: number];

/** Null without a ground revision: nothing seen can be kept. Cells of a near view are 2 m wide. */
export function quantizeSightKey(
  groundRev: unknown,
  cp: Vector3Like,
  viewD = 0,
  exag = 1,
): SightKey | null {
  if (groundRev === undefined || groundRev === null) return null;
  const stepM = Math.max(2, 0.003 * viewD);
  const cell = (m: number) => Math.round(m / stepM);
  return [groundRev, cell(cp.x), cell(cp.y), cell(cp.z), exag];
}

export const isSameKey = (a: SightKey, b: SightKey): boolean =>
  a === b || a.every((part, i) => part === b[i]);

/** 1 for a clear sight, 0 for a point well behind the terrain; `y` is exaggerated. */
export function seenShare(
  eye: Vector3Like,
  x: number,
  y: number,
  z: number,
  exag: number,
  heightAt: HeightFunction,
): { share: number; samples: number } {
  const { ang, samples } = sightClearance(eye, x, y, z, exag, heightAt, MOST_SAMPLES, -SIGHT_BAND);
  return { share: smoothstep(ang, -SIGHT_BAND, 0), samples };
}

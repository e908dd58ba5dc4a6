// The squares around the look point in which mountains cast shadows. Pure. They grow and move in steps, so
// that a moving camera seldom needs others.
import type { Frame } from '../geo/frame.ts';
import { MAX_Z, SEG, type Tile, tileOf } from '../geo/mercator.ts';
import { SHADOW_REACH } from '../shading/cast-shadow.ts';

/** Metres of the range's frame: the north-west corner and the side. */
export interface ShadowWindow {
  readonly x0: number;
  readonly z0: number;
  readonly S: number;
}

const LEAST_M = 12_000;
const MOST_M = 100_000;
/** Sides by the look point's distance. */
const SIDES = 2.5;
/** Steps of the corner, by the side. */
const STEPS = 16;
/** Texels between two heights, at most: a crest between them would stand too low. */
const COARSEST = 3.2;

/** `distM` is the camera's distance to the look point. */
export function wantWindow(
  target: { readonly x: number; readonly z: number },
  distM: number,
): ShadowWindow {
  const leastM = Math.min(MOST_M, Math.max(LEAST_M, SIDES * distM));
  const halfOctaves = Math.ceil(Math.log(leastM / LEAST_M) / Math.log(Math.SQRT2) - 1e-9);
  const S = LEAST_M * Math.SQRT2 ** halfOctaves;
  const step = S / STEPS;
  const corner = (at: number) => step * Math.round(at / step) - S / 2;
  return { x0: corner(target.x), z0: corner(target.z), S };
}

/** The wide window around it: a low sun's shadows come from there, and ground farther away lies in it. */
export function widen({ x0, z0, S }: ShadowWindow): ShadowWindow {
  const marginM = ((SHADOW_REACH - 1) / 2) * S;
  return { x0: x0 - marginM, z0: z0 - marginM, S: SHADOW_REACH * S };
}

/** The tiles whose heights a window of N x N texels needs, wherever the camera looks. */
export function tilesUnder({ x0, z0, S }: ShadowWindow, N: number, frame: Frame): Tile[] {
  const worldM = 360 * frame.kx;
  const level = Math.ceil(Math.log2((worldM * N) / (SEG * COARSEST * S)));
  const z = Math.min(MAX_Z, Math.max(0, level));
  const [west, north] = tileOf(...frame.toGeo(x0, z0), z);
  const [east, south] = tileOf(...frame.toGeo(x0 + S, z0 + S), z);
  const tiles: Tile[] = [];
  for (let y = north; y <= south; y++) for (let x = west; x <= east; x++) tiles.push([z, x, y]);
  return tiles;
}

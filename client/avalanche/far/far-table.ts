// The colour of each region at each height, as far ground shows its bulletin's danger level.

import { levelAtZ } from '../../bulletins/conditions/vector.ts';
import type { ConditionsVector } from '../../bulletins/conditions-document.ts';
import { DANGER_COLORS, TREELINE } from '../../bulletins/danger/danger-scale.ts';
import { FAR_ALPHA, LUT_ROWS, LUT_STEP_M } from '../../shading/avy-far.ts';

type Rgb = readonly [r: number, g: number, b: number];

const hexRGB = (hex: string): Rgb =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Rgb;

/** By danger level. */
export const LEVEL_RGB: readonly Rgb[] = DANGER_COLORS.map(hexRGB);
/** Rated by no bulletin, or not yet. */
export const NO_BULLETIN: Rgb = [128, 134, 142];

const ALPHA = Math.round(255 * FAR_ALPHA);

export interface FarTable {
  /** A column a region, from 1, after that of ground outside of all; a row a step of height. */
  readonly rgba: Uint8Array;
  readonly w: number;
  readonly h: number;
}

type RegionConditions = Pick<ConditionsVector, 'max' | 'danger'> | null | undefined;

/** `vectorOfRegion` answers what the bulletin says of region k of `nReg`. */
export function buildLut(
  nReg: number,
  vectorOfRegion: (k: number) => RegionConditions,
  treeline = TREELINE,
): FarTable {
  const w = nReg + 1;
  const rgba = new Uint8Array(w * LUT_ROWS * 4);
  for (let k = -1; k < nReg; k++) {
    const conditions = k < 0 ? null : vectorOfRegion(k);
    for (let row = 0; row < LUT_ROWS; row++) {
      const level = levelIn(conditions, (row + 0.5) * LUT_STEP_M, treeline);
      const colour = level > 0 ? LEVEL_RGB[Math.min(5, level)] : NO_BULLETIN;
      rgba.set([...colour, ALPHA], (row * w + k + 1) * 4);
    }
  }
  return { rgba, w, h: LUT_ROWS };
}

function levelIn(conditions: RegionConditions, heightM: number, treeline: number): number {
  if (!conditions || !(conditions.max > 0)) return 0;
  return levelAtZ(conditions, heightM, treeline) ?? conditions.max;
}

// The colour of each region at each height, as far ground shows its bulletin's danger level.

import { levelAtZ } from '../../bulletins/conditions/vector.ts';
import type { ConditionsVector } from '../../bulletins/conditions-document.ts';
import { DANGER_COLORS, TREELINE } from '../../bulletins/danger/danger-scale.ts';
import { edgesOf } from '../../bulletins/elevation-range.ts';
import { LUT_ROWS, LUT_STEP_M } from '../../shading/avy-far.ts';
import { NOT_KNOWN, NOT_KNOWN_ALPHA } from '../../shading/not-known.ts';

type Rgb = readonly [r: number, g: number, b: number];

const hexRGB = (hex: string): Rgb =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Rgb;

/** By danger level. */
export const LEVEL_RGB: readonly Rgb[] = DANGER_COLORS.map(hexRGB);
export const NO_BULLETIN = [...hexRGB(NOT_KNOWN), Math.round(255 * NOT_KNOWN_ALPHA)] as const;

/** Whole texels, by danger level; nobody's is the first. */
const TEXELS = new Uint32Array(
  Uint8Array.from([...NO_BULLETIN, ...LEVEL_RGB.slice(1).flatMap((rgb) => [...rgb, 255])]).buffer,
);

export interface FarTable {
  /** A column a region, from 1, after that of ground outside of all; a row a step of height. */
  readonly rgba: Uint8Array;
  readonly w: number;
  readonly h: number;
}

type RegionConditions = Pick<ConditionsVector, 'max' | 'danger' | 'problems'> | null | undefined;

/** From a row on, a region wears a texel. */
type Step = readonly [row: number, texel: number];

/** `vectorOfRegion` answers what the bulletin says of region k of `nReg`, `treelineOf` where its forest ends. */
export function buildLut(
  nReg: number,
  vectorOfRegion: (k: number) => RegionConditions,
  treelineOf: (k: number) => number = () => TREELINE,
): FarTable {
  const w = nReg + 1;
  /** By row, each with its column. Most rows are like the one before. */
  const news = Array.from({ length: LUT_ROWS }, (): [column: number, texel: number][] => []);
  // Many regions share a bulletin, and their forests mostly end at the same height.
  const known = new Map<RegionConditions, Map<number, readonly Step[]>>();
  for (let k = 0; k < nReg; k++) {
    const conditions = vectorOfRegion(k);
    const treeline = treelineOf(k);
    const ofBulletin = known.get(conditions) ?? new Map<number, readonly Step[]>();
    const steps = ofBulletin.get(treeline) ?? stepsOf(conditions, treeline);
    known.set(conditions, ofBulletin.set(treeline, steps));
    for (const [row, texel] of steps) news[row]?.push([k + 1, texel]);
  }
  const texels = new Uint32Array(w * LUT_ROWS);
  const line = new Uint32Array(w).fill(TEXELS[0]);
  news.forEach((changes, row) => {
    for (const [column, texel] of changes) line[column] = texel;
    texels.set(line, row * w);
  });
  return { rgba: new Uint8Array(texels.buffer), w, h: LUT_ROWS };
}

/** From the valley up. */
const stepsOf = (conditions: RegionConditions, treeline: number): readonly Step[] =>
  edgeRows(conditions, treeline).map((row) => [
    row,
    TEXELS[Math.min(5, levelIn(conditions, row, treeline))],
  ]);

/** Where the level may change: there are far more rows than bands. */
function edgeRows(conditions: RegionConditions, treeline: number): readonly number[] {
  const ranges = [...(conditions?.danger ?? []), ...(conditions?.problems ?? [])];
  const rows = edgesOf(ranges, treeline).map((metres) => Math.floor(metres / LUT_STEP_M));
  return [...new Set(rows.flatMap((row) => [row, row + 1]))].sort((a, b) => a - b);
}

/** The higher one, where it changes within a row. */
function levelIn(conditions: RegionConditions, row: number, treeline: number): number {
  const levels = [0, 0.99].map(
    (share) => levelAtZ(conditions, (row + share) * LUT_STEP_M, treeline) ?? 0,
  );
  return Math.max(...levels);
}

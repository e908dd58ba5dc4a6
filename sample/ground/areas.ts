// The rasters that hold the relief: which part of the ground each covers, how finely, and the strips in
// which they are baked.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { layOut } from './grid.ts';
import { RANGES, type Range } from './lines.ts';

export interface Area {
  readonly name: string;
  /** None for the far ground. */
  readonly range?: Range;
  /** West, south, east, north. */
  readonly bounds: readonly [w: number, s: number, e: number, n: number];
  readonly stepM: number;
  /** How far other ground reaches in at its border, in degrees: a straight one shows from far out. */
  readonly bayDeg?: number;
}

const [ALPS, PYRENEES] = RANGES;

/** The coarse ones first: a fine one lies over them. */
export const AREAS: readonly Area[] = [
  // As far as both ranges' overviews reach.
  { name: 'far', bounds: [-6.5, 39.9, 18.5, 51.3], stepM: 850 },
  { name: 'alps', range: ALPS, bounds: ALPS.bounds, stepM: 60, bayDeg: 0.1 },
  { name: 'alps-fine', range: ALPS, bounds: [10.74, 46.74, 11.46, 47.16], stepM: 30 },
  { name: 'pyrenees', range: PYRENEES, bounds: PYRENEES.bounds, stepM: 30, bayDeg: 0.05 },
];

export interface Strip {
  readonly area: Area;
  /** Rows from `first` to before `last`. */
  readonly first: number;
  readonly last: number;
}

const STRIP_ROWS = 240;

export function stripsOf(area: Area): Strip[] {
  const { rows } = layOut(area.bounds, area.stepM);
  const count = area.range ? Math.ceil(rows / STRIP_ROWS) : 1;
  const edge = (i: number) => Math.round((i * rows) / count);
  return Array.from({ length: count }, (_, i) => ({ area, first: edge(i), last: edge(i + 1) }));
}

export const fileOf = ({ area, first }: Strip) => `${area.name}-${first}.f32`;

/** The strips that are still missing. */
export const unbakedStrips = (folder: string): Strip[] =>
  AREAS.flatMap(stripsOf).filter((strip) => !existsSync(join(folder, fileOf(strip))));

// What the satellites' land-cover class says about a place.
import { LANDCOVER } from '../../shading/ramps.ts';

/** Trees alone: the dwarf pines above the treeline count as shrubs, and would lift it by far. */
export const FOREST_CODES: ReadonlySet<number> = new Set([10]);

export interface LandCoverFacts {
  /** -1 for none. */
  readonly code: number;
  readonly name: string;
  readonly forest: boolean;
  readonly bare: boolean;
  readonly grass: boolean;
  readonly snow: boolean;
  readonly water: boolean;
  readonly known: boolean;
}

export function landcoverInfo(landcover: number | null | undefined): LandCoverFacts {
  const code = Number.isFinite(landcover) ? Number(landcover) : -1;
  return {
    code,
    name: LANDCOVER[code]?.name ?? 'unknown',
    forest: FOREST_CODES.has(code),
    bare: code === 60,
    grass: code === 30 || code === 20,
    snow: code === 70,
    water: code === 80,
    known: code > 0,
  };
}

// Whether steep ground lies in the sun at a time of day, going by what it faces, not by shadows.
import { aspectsOfMask, aspMaskOf } from '../aspects.ts';
import type { PeriodKey } from '../day-file.ts';
import { periodKey } from '../issue/period.ts';
import type { SunSide } from '../statement.ts';

/** Octants that are in neither list do not count. */
const SIDES: Readonly<Record<PeriodKey, Readonly<Record<SunSide, readonly string[]>>>> = {
  earlier: { sunny: ['E', 'SE', 'S'], shady: ['W', 'NW', 'N'] },
  later: { sunny: ['S', 'SW', 'W'], shady: ['N', 'NE', 'E'] },
  all_day: { sunny: ['SE', 'S', 'SW'], shady: ['NW', 'N', 'NE'] },
};

/** What the services list beside "on sunny slopes" and "on shady slopes", at any hour: east and west are both. */
export const SIDE_ASPECTS: Readonly<Record<SunSide, number>> = {
  sunny: aspMaskOf(['E', 'SE', 'S', 'SW', 'W']),
  shady: aspMaskOf(['W', 'NW', 'N', 'NE', 'E']),
};

export interface SunReading {
  /** Null where the ground faces both sides, or neither. */
  readonly value: SunSide | null;
  readonly basis: 'aspect';
  /** Octants on each side. */
  readonly shares: { readonly sunny: number; readonly shady: number; readonly off: number };
  readonly note: string;
}

export function sunFromAspect(mask: number | null | undefined, period?: string | null): SunReading {
  const sides = SIDES[periodKey(period) ?? 'all_day'];
  const octants = aspectsOfMask(mask ?? 0);
  const sunny = octants.filter((name) => sides.sunny.includes(name)).length;
  const shady = octants.filter((name) => sides.shady.includes(name)).length;
  const value = sunny === shady ? null : sunny > shady ? 'sunny' : 'shady';
  const shares = { sunny, shady, off: octants.length - sunny - shady };
  return { value, basis: 'aspect', shares, note: noteOf(sunny + shady, value) };
}

function noteOf(octants: number, value: SunSide | null): string {
  if (!octants) return 'no steep ground here to read a sun side from';
  return value
    ? 'from the slope’s aspect, not from a shadow model'
    : 'the steep ground here faces both sides of the sky';
}

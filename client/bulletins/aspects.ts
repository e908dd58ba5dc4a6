// The eight octants that a slope can face, and sets of them: bit i stands for `ASPECTS[i]`.
import { compass8, POINTS } from '../geo/compass.ts';

/** Clockwise from north. */
export const ASPECTS = POINTS;

export const ALL_ASPECTS = 255;

export interface Octant {
  readonly i: number;
  readonly name: (typeof ASPECTS)[number];
  readonly bit: number;
}

/** `deg` is the way the slope faces, clockwise from north; null where that is not known. */
export function octantOf(deg: number | null | undefined): Octant | null {
  if (typeof deg !== 'number' || !Number.isFinite(deg)) return null;
  const name = compass8(deg);
  const i = ASPECTS.indexOf(name);
  return { i, name, bit: 1 << i };
}

export const maskOfBearings = (bearings: readonly (number | null | undefined)[] | null = []) =>
  (bearings ?? []).reduce<number>((mask, deg) => mask | (octantOf(deg)?.bit ?? 0), 0);

export const aspectsOfMask = (mask: number) => ASPECTS.filter((_, i) => mask & (1 << i));

/** Of a bulletin's list of names. One that names no aspect speaks of all of them. */
export function aspMaskOf(names: readonly string[] | null | undefined): number {
  const mask = ASPECTS.reduce(
    (bits, name, i) => (names?.includes(name) ? bits | (1 << i) : bits),
    0,
  );
  return mask || ALL_ASPECTS;
}

export function popcount8(mask: number): number {
  let count = 0;
  for (let rest = mask & ALL_ASPECTS; rest; rest &= rest - 1) count++;
  return count;
}

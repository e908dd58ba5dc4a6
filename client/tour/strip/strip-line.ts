// The sections of a line, laid end to end.
import { isRide } from '../../route/stats/pace.ts';
import type { ProfileSection } from './strip-options.ts';

/** A value a point, NaN where unknown. */
export interface StripLine {
  /** Metres along the strip. */
  readonly S: Float64Array;
  readonly H: Float64Array;
  /** Section, and sample in it. */
  readonly LEG: Int32Array;
  readonly LOC: Int32Array;
  readonly LON: Float64Array;
  readonly LAT: Float64Array;
  readonly SL: Float64Array;
  /** Metres of snow, today and before. */
  readonly DP: Float64Array;
  readonly TH: Float64Array;
  readonly AS: Float64Array;
  readonly LC: Float64Array;
  /** Danger: of the slope, from above, metres to it, cliff below, and the steepest ground around. */
  readonly AV: Float64Array;
  readonly AU: Float64Array;
  readonly AD: Float64Array;
  readonly AB: Float64Array;
  readonly AM: Float64Array;
  /** Where each section starts. */
  readonly bounds: readonly number[];
  readonly legs: readonly ProfileSection[];
  readonly L: number;
  /** Some danger is an estimate; some was read at all. */
  readonly AEST: boolean;
  readonly AREAD: boolean;
}

const lengthOf = ({ s }: ProfileSection): number => s[s.length - 1] ?? 0;

/** Null for a line of fewer than two points. */
export function stripLine(sections: readonly ProfileSection[]): StripLine | null {
  const places: { readonly leg: number; readonly i: number; readonly s: number }[] = [];
  const bounds: number[] = [];
  let start = 0;
  for (const [leg, section] of sections.entries()) {
    bounds.push(start);
    const length = lengthOf(section);
    for (let i = 0; i < section.s.length; i++) places.push({ leg, i, s: start + section.s[i]! });
    for (let i = section.s.length - 2; section.back && i >= 0; i--) {
      places.push({ leg, i, s: start + 2 * length - section.s[i]! });
    }
    start += length * (section.back ? 2 : 1);
  }
  if (places.length < 2) return null;

  const read = (value: (section: ProfileSection, i: number) => number | undefined) =>
    Float64Array.from(places, ({ leg, i }) => value(sections[leg]!, i) ?? Number.NaN);
  return {
    S: Float64Array.from(places, ({ s }) => s),
    LEG: Int32Array.from(places, ({ leg }) => leg),
    LOC: Int32Array.from(places, ({ i }) => i),
    H: read(({ h }, i) => h[i]),
    LON: read(({ lon }, i) => lon[i]),
    LAT: read(({ lat }, i) => lat[i]),
    SL: read(({ slope }, i) => slope[i]),
    DP: read(({ depth }, i) => depth[i]),
    TH: read(({ depth, powder }, i) => depth[i]! - powder[i]!),
    AS: read(({ aspect }, i) => aspect?.[i]),
    LC: read(({ lc }, i) => lc?.[i] ?? -1),
    AV: read(({ avy }, i) => avy?.on[i]),
    AU: read(({ avy }, i) => avy?.under[i]),
    AD: read(({ avy }, i) => avy?.underDist[i]),
    AB: read(({ avy }, i) => avy?.below[i] ?? 0),
    AM: read(({ avy }, i) => avy?.msa[i]),
    bounds,
    legs: sections,
    L: start,
    AEST: sections.some(({ avyEstimated }) => avyEstimated),
    AREAD: sections.some(({ avy }) => avy),
  };
}

/** The point nearest to so many metres along the line; the earlier of two as near. */
export function pointAt({ S }: Pick<StripLine, 'S'>, s: number): number {
  let [from, to] = [0, S.length - 1];
  while (to - from > 1) {
    const middle = (from + to) >> 1;
    if (S[middle]! <= s) from = middle;
    else to = middle;
  }
  return s - S[from]! <= S[to]! - s ? from : to;
}

export const isOnFoot = ({ legs, LEG }: StripLine, i: number): boolean => !isRide(legs[LEG[i]!]!);

/** Where a section ends, or turns back. */
export const endOf = ({ bounds, legs }: StripLine, leg: number): number =>
  bounds[leg]! + lengthOf(legs[leg]!);
/** With the way back. */
export const extentOf = ({ bounds, L }: StripLine, leg: number): readonly [number, number] => [
  bounds[leg]!,
  bounds[leg + 1] ?? L,
];

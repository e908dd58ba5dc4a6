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

const CHANNELS = ['S', 'H', 'LON', 'LAT', 'SL', 'DP', 'TH', 'AS', 'AV', 'AU', 'AD', 'AM'] as const;

/** Null for a line of fewer than two points. */
export function stripLine(sections: readonly ProfileSection[]): StripLine | null {
  const countOf = ({ s, back }: ProfileSection) =>
    back ? Math.max(0, 2 * s.length - 1) : s.length;
  const n = sections.reduce((sum, section) => sum + countOf(section), 0);
  if (n < 2) return null;
  const channels = Object.fromEntries(
    CHANNELS.map((name) => [name, new Float64Array(n).fill(Number.NaN)]),
  ) as Record<(typeof CHANNELS)[number], Float64Array>;
  const { S, H, LON, LAT, SL, DP, TH, AS, AV, AU, AD, AM } = channels;
  const LEG = new Int32Array(n);
  const LOC = new Int32Array(n);
  const LC = new Float64Array(n).fill(-1);
  const AB = new Float64Array(n);
  const bounds: number[] = [];
  let start = 0;
  let to = 0;

  function add(leg: number, i: number, s: number): void {
    const { lon, lat, h, slope, depth, powder, aspect, lc, avy } = sections[leg]!;
    const at = to++;
    LEG[at] = leg;
    LOC[at] = i;
    S[at] = s;
    LON[at] = lon[i]!;
    LAT[at] = lat[i]!;
    H[at] = h[i]!;
    SL[at] = slope[i]!;
    DP[at] = depth[i]!;
    TH[at] = depth[i]! - powder[i]!;
    if (aspect) AS[at] = aspect[i]!;
    if (lc) LC[at] = lc[i]!;
    if (!avy) return;
    AV[at] = avy.on[i]!;
    AU[at] = avy.under[i]!;
    AD[at] = avy.underDist[i]!;
    AB[at] = avy.below[i]!;
    AM[at] = avy.msa[i]!;
  }

  for (const [leg, section] of sections.entries()) {
    const { s, back } = section;
    const length = lengthOf(section);
    bounds.push(start);
    for (let i = 0; i < s.length; i++) add(leg, i, start + s[i]!);
    for (let i = s.length - 2; back && i >= 0; i--) add(leg, i, start + 2 * length - s[i]!);
    start += length * (back ? 2 : 1);
  }
  return {
    ...channels,
    ...{ LEG, LOC, LC, AB, bounds },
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

// The sections of a line, laid end to end.
import { isRide } from '../../route/document/modes.ts';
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
  /** Stays the same object while the line leads the same way at the same times, whatever else is new. */
  readonly way: object;
  /** Some danger is an estimate. */
  readonly AEST: boolean;
}

const lengthOf = ({ s }: ProfileSection): number => s[s.length - 1] ?? 0;

const CHANNELS = ['S', 'H', 'LON', 'LAT', 'SL', 'DP', 'TH', 'AS', 'AV', 'AU', 'AD', 'AM'] as const;

type Way = Pick<StripLine, 'S' | 'LON' | 'LAT' | 'legs'>;

const timesOf = ({ legs }: Way): string =>
  JSON.stringify(legs.map(({ at, seconds, descent }) => [at, seconds, descent]));

function isSameWay(a: Way, b: Way): boolean {
  const isSame = (x: Float64Array, y: Float64Array) =>
    x.length === y.length && x.every((value, i) => value === y[i]);
  return (
    isSame(a.S, b.S) && isSame(a.LON, b.LON) && isSame(a.LAT, b.LAT) && timesOf(a) === timesOf(b)
  );
}

/** Null for a line of fewer than two points. `before` is the one that it replaces. */
export function stripLine(
  sections: readonly ProfileSection[],
  before: StripLine | null = null,
): StripLine | null {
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
  for (const [leg, section] of sections.entries()) {
    const { s, back, avy } = section;
    const count = countOf(section);
    const length = lengthOf(section);
    /** There, and back without the point of the turn. */
    const lay = (channel: Float64Array | Int32Array, values: ArrayLike<number> | undefined) => {
      if (!values) return;
      channel.set(values, to);
      for (let i = s.length; i < count; i++) channel[to + i] = values[2 * s.length - 2 - i]!;
    };
    lay(S, s);
    for (let i = 0; i < s.length; i++) LOC[to + i] = i;
    for (let i = s.length; i < count; i++) {
      LOC[to + i] = 2 * s.length - 2 - i;
      S[to + i] = 2 * length - S[to + i]!;
    }
    for (let i = to; i < to + count; i++) S[i]! += start;
    LEG.fill(leg, to, to + count);
    lay(LON, section.lon);
    lay(LAT, section.lat);
    lay(H, section.h);
    lay(SL, section.slope);
    lay(DP, section.depth);
    lay(TH, section.powder);
    for (let i = to; i < to + count; i++) TH[i] = DP[i]! - TH[i]!;
    lay(AS, section.aspect);
    lay(LC, section.lc);
    lay(AV, avy?.on);
    lay(AU, avy?.under);
    lay(AD, avy?.underDist);
    lay(AB, avy?.below);
    lay(AM, avy?.msa);
    bounds.push(start);
    start += length * (back ? 2 : 1);
    to += count;
  }
  return {
    ...channels,
    LEG,
    LOC,
    LC,
    AB,
    bounds,
    legs: sections,
    L: start,
    way: before && isSameWay(before, { ...channels, legs: sections }) ? before.way : {},
    AEST: sections.some(({ avyEstimated }) => avyEstimated),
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

/** Nothing is read of the ground under a lift. */
export const isAllRidden = ({ legs }: Pick<StripLine, 'legs'>): boolean => legs.every(isRide);

export const lacksSnowData = (line: StripLine, i: number): boolean =>
  isOnFoot(line, i) && !Number.isFinite(line.DP[i]);

/** Where a section ends, or turns back. */
export const endOf = ({ bounds, legs }: StripLine, leg: number): number =>
  bounds[leg]! + lengthOf(legs[leg]!);
/** With the way back. */
export const extentOf = ({ bounds, L }: StripLine, leg: number): readonly [number, number] => [
  bounds[leg]!,
  bounds[leg + 1] ?? L,
];

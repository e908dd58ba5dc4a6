// Climb, descent and steepest pitch of a profile, and the sum of several.
import { isRide } from '../document/modes.ts';
import type { Mode } from '../document/types.ts';

export interface StatsOptions {
  /** Shortest stretch whose pitch counts, in metres: shorter ones show the noise of the heights. */
  readonly winM?: number;
  /** Changes of height up to this many metres are noise. */
  readonly thr?: number;
}

export interface ProfileStatsRecord {
  readonly n: number;
  /** Samples with a height, and their share. */
  readonly valid: number;
  readonly coverage: number;
  readonly minH: number;
  readonly maxH: number;
  readonly up: number;
  readonly down: number;
  /** Steepest pitch of the line itself, in degrees, and the sample where it begins (-1: none). */
  readonly maxSlope: number;
  readonly maxAt: number;
}

export interface LineSummaryRecord {
  /** Metres. */
  readonly L: number;
  readonly n: number;
  readonly coverage: number;
  readonly up: number;
  readonly down: number;
  readonly minH: number;
  readonly maxH: number;
  /** Steepest pitch of the line, and the steepness of the ground beside it, in degrees. */
  readonly lineMax: number;
  readonly terrainMax: number;
  readonly terrainMean: number;
  readonly depthMax: number;
  readonly depthMean: number;
  readonly snowCoverage: number;
  readonly powderMax: number;
}

/** Metres climbed and descended. What changes across a gap in the heights is not counted. */
export function gainLoss(h: ArrayLike<number>, thr: number): { up: number; down: number } {
  let up = 0;
  let down = 0;
  let reference = Number.NaN;
  for (let i = 0; i < h.length; i++) {
    const height = h[i]!;
    const change = height - reference;
    if (!Number.isFinite(height)) reference = Number.NaN;
    else if (Number.isNaN(change)) reference = height;
    else if (Math.abs(change) > thr) {
      if (change > 0) up += change;
      else down -= change;
      reference = height;
    }
  }
  return { up, down };
}

function pitch(h: ArrayLike<number>, s: ArrayLike<number>, i: number, j: number): number {
  const run = s[j]! - s[i]!;
  return run > 0 ? (Math.atan(Math.abs(h[j]! - h[i]!) / run) * 180) / Math.PI : Number.NaN;
}

/** A window never reaches across a gap in the heights, where a step would pass for a cliff. */
function steepest(h: ArrayLike<number>, s: ArrayLike<number>, winM: number) {
  let maxSlope = Number.NaN;
  let maxAt = -1;
  let end = 0;
  for (let i = 0; i < h.length; i++) {
    if (!Number.isFinite(h[i])) continue;
    end = Math.max(end, i);
    while (end < h.length && Number.isFinite(h[end]) && s[end]! - s[i]! < winM) end++;
    if (end >= h.length) break;
    if (!Number.isFinite(h[end])) {
      i = end;
      continue;
    }
    const slope = pitch(h, s, i, end);
    if (slope > maxSlope || (Number.isNaN(maxSlope) && !Number.isNaN(slope))) {
      maxSlope = slope;
      maxAt = i;
    }
  }
  return { maxSlope, maxAt };
}

export function profileStats(
  h: ArrayLike<number>,
  s: ArrayLike<number>,
  { winM = 20, thr = 1.5 }: StatsOptions = {},
): ProfileStatsRecord {
  const n = h.length;
  let valid = 0;
  let minH = Number.POSITIVE_INFINITY;
  let maxH = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < n; i++) {
    const height = h[i]!;
    if (!Number.isFinite(height)) continue;
    valid++;
    minH = Math.min(minH, height);
    maxH = Math.max(maxH, height);
  }
  if (valid === 0) minH = maxH = Number.NaN;
  const seen = { n, valid, coverage: n ? valid / n : 0, minH, maxH };
  if (valid < 2) {
    return { ...seen, up: Number.NaN, down: Number.NaN, maxSlope: Number.NaN, maxAt: -1 };
  }
  const isShort = valid === n && s[n - 1]! - s[0]! < winM;
  const whole = isShort ? pitch(h, s, 0, n - 1) : Number.NaN;
  const most = isShort
    ? { maxSlope: whole, maxAt: Number.isNaN(whole) ? -1 : 0 }
    : steepest(h, s, winM);
  return { ...seen, ...gainLoss(h, thr), ...most };
}

/** What `lineSummary` reads of a section. */
export interface SummedSection {
  readonly h: ArrayLike<number>;
  readonly s: ArrayLike<number>;
  readonly slope: ArrayLike<number>;
  readonly depth: ArrayLike<number>;
  readonly powder: ArrayLike<number>;
  readonly L?: number;
  /** Nobody climbs where a lift or a bus takes them. */
  readonly mode?: Mode;
}

/** The greatest, the mean and the count of the numbers among `lists`; NaN without any. */
function spread(lists: readonly ArrayLike<number>[]) {
  let max = Number.NaN;
  let sum = 0;
  let count = 0;
  for (const list of lists) {
    for (let i = 0; i < list.length; i++) {
      const value = list[i]!;
      if (!Number.isFinite(value)) continue;
      if (!(value <= max)) max = value;
      sum += value;
      count++;
    }
  }
  return { max, mean: count ? sum / count : Number.NaN, count };
}

export function lineSummary(
  parts: readonly SummedSection[],
  options: StatsOptions = {},
): LineSummaryRecord {
  const stats = parts.map(({ h, s }) => profileStats(h, s, options));
  const own = stats.filter((_, i) => !isRide(parts[i]!));
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
  const finite = (values: readonly number[]) => values.filter(Number.isFinite);
  const n = sum(stats.map((part) => part.n));
  const valid = sum(stats.map((part) => part.valid));
  const climb = (values: readonly number[]) => (valid > 1 ? sum(finite(values)) : Number.NaN);
  const terrain = spread(parts.map(({ slope }) => slope));
  const snow = spread(parts.map(({ depth }) => depth));
  const lows = finite(stats.map(({ minH }) => minH));
  return {
    L: sum(parts.map(({ L, s }) => L ?? s[s.length - 1] ?? 0)),
    n,
    coverage: n ? valid / n : 0,
    up: climb(own.map(({ up }) => up)),
    down: climb(own.map(({ down }) => down)),
    minH: lows.length ? Math.min(...lows) : Number.NaN,
    maxH: spread([stats.map(({ maxH }) => maxH)]).max,
    lineMax: spread([own.map(({ maxSlope }) => maxSlope)]).max,
    terrainMax: terrain.max,
    terrainMean: terrain.mean,
    depthMax: snow.max,
    depthMean: snow.mean,
    snowCoverage: n ? snow.count / n : 0,
    powderMax: spread(parts.map(({ powder }) => powder)).max,
  };
}

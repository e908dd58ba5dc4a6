// Stretches of paint that run along a mapped lift, run or road.
import type { MapId } from '../document/types.ts';
import type { SampleRange } from './corridor.ts';

/** What the rules read of a mapped line. */
export interface LineFeature {
  readonly type: 'lift' | 'run' | 'road';
  readonly id: MapId;
}

/** The caller's entry for a mapped line, with what it keeps for itself. */
export interface ClaimedLine {
  readonly f: LineFeature;
}

export interface LineFit extends SampleRange {
  /** Total and number of the distances to the line that count, in metres. */
  readonly sum: number;
  readonly cnt: number;
  /** Metres of bridged gaps; only lifts have any. */
  readonly missM?: number;
}

export interface ClaimRun<Line extends ClaimedLine = ClaimedLine> extends LineFit {
  readonly ft: Line;
}

/** People paint beside a cable where it crosses what they can't ride through. */
export const MISS = {
  /** A long gap is bridged while it stays within this many brush radii of the cable … */
  SLACK: 1.35,
  /** … and no farther than this from the last sample under the brush, in metres. */
  MAX_M: 400,
  /** Of a claim's length, the most that bridged gaps may make up. */
  MAX_FRAC: 0.3,
} as const;

/** Metres for each sample: to the cable, of the brush's radius and along the corridor. */
export function liftRuns(
  d: ArrayLike<number>,
  r: ArrayLike<number>,
  s: ArrayLike<number>,
  { slack = MISS.SLACK, maxM = MISS.MAX_M, gapN = 3 } = {},
): Required<LineFit>[] {
  const runs: Required<LineFit>[] = [];
  const noGap = { sum: 0, cnt: 0, isNear: true };
  let gap = { ...noGap };
  let open: { -readonly [Key in keyof LineFit]-?: LineFit[Key] } | null = null;
  for (let i = 0; i < d.length; i++) {
    if (d[i]! <= r[i]!) {
      open ??= { i0: i, i1: i, sum: 0, cnt: 0, missM: 0 };
      if (gap.cnt > gapN) {
        open.missM += s[i]! - s[open.i1]!;
        open.sum += gap.sum;
        open.cnt += gap.cnt;
      }
      gap = { ...noGap };
      open.i1 = i;
      open.sum += d[i]!;
      open.cnt++;
    } else if (open) {
      gap.sum += d[i]!;
      gap.cnt++;
      gap.isNear &&= d[i]! <= slack * r[i]!;
      if (gap.cnt <= gapN || (gap.isNear && s[i]! - s[open.i1]! <= maxM)) continue;
      runs.push(open);
      gap = { ...noGap };
      open = null;
    }
  }
  if (open) runs.push(open);
  return runs.filter(({ i0, i1 }) => i1 > i0);
}

/** Unites the runs of a line that only a pause between two strokes parts; `ok` may forbid it. */
export function mergeSeamClaims<Line extends ClaimedLine>(
  runs: readonly ClaimRun<Line>[],
  paint: Uint8Array,
  ok: (a: ClaimRun<Line>, b: ClaimRun<Line>) => boolean = () => true,
): ClaimRun<Line>[] {
  const byLine = new Map<string, ClaimRun<Line>[]>();
  for (const run of runs) {
    const key = `${run.ft.f.type} ${run.ft.f.id}`;
    byLine.set(key, [...(byLine.get(key) ?? []), run]);
  }
  const merged: ClaimRun<Line>[] = [];
  for (const ofLine of byLine.values()) {
    const [first, ...rest] = ofLine.sort(inOrder);
    let current = first!;
    for (const next of rest) {
      const isSeam = !paint.subarray(current.i1 + 1, next.i0).includes(1);
      if (isSeam && ok(current, next)) current = united(current, next);
      else {
        merged.push(current);
        current = next;
      }
    }
    merged.push(current);
  }
  return merged.sort(inOrder);
}

const inOrder = (a: SampleRange, b: SampleRange) => a.i0 - b.i0;

const united = <Run extends LineFit>(a: Run, b: Run): Run => ({
  ...a,
  i1: Math.max(a.i1, b.i1),
  sum: a.sum + b.sum,
  cnt: a.cnt + b.cnt,
  missM: (a.missM ?? 0) + (b.missM ?? 0),
});

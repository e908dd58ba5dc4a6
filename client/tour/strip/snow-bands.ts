// What the snow gained and lost along the line, as shapes between two days' depths.

/** Metres of change that are none. */
const SAME_M = 0.001;

export interface BandPoint {
  /** Metres along the line, and of snow. */
  readonly s: number;
  readonly low: number;
  readonly high: number;
}

export interface SnowBand {
  readonly isGain: boolean;
  readonly points: readonly BandPoint[];
}

/** Of the points `from` to `to`, all with a depth of today. */
export function snowBands(
  { S, DP, TH }: { readonly S: Float64Array; readonly DP: Float64Array; readonly TH: Float64Array },
  from: number,
  to: number,
): SnowBand[] {
  const bands: SnowBand[] = [];
  let points: BandPoint[] = [];
  let isGain: boolean | null = null;

  function close(): void {
    if (isGain !== null && points.length > 1) bands.push({ isGain, points });
    points = [];
    isGain = null;
  }
  function add(kind: boolean, a: BandPoint, b: BandPoint): void {
    if (kind !== isGain) close();
    if (!points.length) points.push(a);
    isGain = kind;
    points.push(b);
  }
  const pointAt = (i: number): BandPoint => ({
    s: S[i]!,
    low: Math.min(DP[i]!, TH[i]!),
    high: Math.max(DP[i]!, TH[i]!),
  });

  for (let i = from + 1; i <= to; i++) {
    const [before, now] = [DP[i - 1]! - TH[i - 1]!, DP[i]! - TH[i]!];
    const isSame = Math.abs(before) <= SAME_M && Math.abs(now) <= SAME_M;
    if (!Number.isFinite(before + now) || isSame) {
      close();
      continue;
    }
    const [a, b] = [pointAt(i - 1), pointAt(i)];
    if (before * now < -1e-9) {
      const share = before / (before - now);
      const depth = DP[i - 1]! + share * (DP[i]! - DP[i - 1]!);
      const cross = { s: a.s + share * (b.s - a.s), low: depth, high: depth };
      add(before > 0, a, cross);
      add(now > 0, cross, b);
    } else add(before + now >= 0, a, b);
  }
  close();
  return bands;
}

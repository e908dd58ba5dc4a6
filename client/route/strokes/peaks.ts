// Whether a route that is painted past a peak goes to its top.

/** Metres where not said otherwise. */
const PEAK = {
  /** The paint passes over the top. */
  ON_M: 25,
  /** The route has come down this far: it hardly climbs again for a peak. */
  DOWN_MIN_M: 40,
  /** On the way up: points to begin with, and off for a metre of climb and a brush radius of detour. */
  UP: 100,
  UP_PER_M: 0.3,
  UP_OFF: 40,
  /** The same on the way down. */
  DOWN: 40,
  DOWN_PER_M: 2,
  DOWN_OFF: 120,
  /** Points for a metre of prominence, and the most of them. */
  PROM_PER_M: 0.2,
  PROM_MAX: 40,
} as const;

type PeakNumbers = { readonly [Key in keyof typeof PEAK]: number };

/** Metres; heights may be missing or NaN. */
export interface PeakQuery {
  /** From the peak to its sample of the corridor, and the brush's radius there. */
  readonly d?: number;
  readonly r?: number;
  /** Heights of the peak, of that sample, and the greatest since the stop before. */
  readonly hPeak?: number;
  readonly hLine?: number;
  readonly hTop?: number;
  readonly prom?: number;
}

export interface PeakPoints {
  /** Above 0 the route goes to the top. */
  readonly score: number;
  /** Reached on the way down. */
  readonly down: boolean;
  /** The paint passes over the top: the route goes there whatever the score. */
  readonly on: boolean;
}

export function peakPoints(
  {
    d = Infinity,
    r = 0,
    hPeak = Number.NaN,
    hLine = Number.NaN,
    hTop = Number.NaN,
    prom = 0,
  }: PeakQuery,
  changes: Partial<PeakNumbers> = {},
): PeakPoints {
  const rules: PeakNumbers = { ...PEAK, ...changes };
  const down = hTop - hLine >= rules.DOWN_MIN_M;
  const climb = Math.max(0, hPeak - hLine) || 0;
  const offset = r > 0 ? d / r : Infinity;
  const cost = down
    ? rules.DOWN_PER_M * climb + rules.DOWN_OFF * offset
    : rules.UP_PER_M * climb + rules.UP_OFF * offset;
  const bonus = Math.min(rules.PROM_MAX, rules.PROM_PER_M * Math.max(0, prom)) || 0;
  return {
    score: (down ? rules.DOWN : rules.UP) - cost + bonus,
    down,
    on: d <= rules.ON_M,
  };
}

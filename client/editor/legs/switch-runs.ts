// Where a climb is so steep that skis go up in turns.
import type { SampledLeg } from '../../route/stats/leg-stats.ts';

/** Degrees, over `WINDOW_M`. */
export const SWITCH_DEG = 20;
const WINDOW_M = 30;
/** A shorter stretch goes with the one before. */
const LEAST_M = 45;

export interface SwitchRun {
  /** Samples; neighbours share theirs. */
  readonly a: number;
  readonly b: number;
  readonly sw: boolean;
}

export function switchRuns({ s, h }: Pick<SampledLeg, 's' | 'h'>): readonly SwitchRun[] {
  const last = s.length - 1;
  if (last < 3 || !Number.isFinite(h[0]) || !Number.isFinite(h[last])) return [];
  const steep = Math.tan((SWITCH_DEG * Math.PI) / 180);
  const runs: { a: number; b: number; sw: boolean }[] = [];
  for (let i = 0, j = 0; i < last; i = j) {
    while (j < last && (j === i || s[j] - s[i] < WINDOW_M)) j++;
    const sw = (h[j] - h[i]) / (s[j] - s[i]) > steep;
    const run = runs.at(-1);
    if (run?.sw === sw) run.b = j;
    else runs.push({ a: i, b: j, sw });
  }
  for (let k = 1; k < runs.length - 1; k++) {
    if (s[runs[k].b] - s[runs[k].a] < LEAST_M) runs[k].sw = runs[k - 1].sw;
  }
  return runs;
}

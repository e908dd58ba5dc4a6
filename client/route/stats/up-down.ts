// Cuts a profile of heights into climbs and descents.

export interface UpDownPiece {
  /** First and last sample; each piece begins where the one before ends. */
  readonly i0: number;
  readonly i1: number;
  /** 0 where the heights never moved by the threshold. */
  readonly dir: -1 | 0 | 1;
  /** Metres from the first to the last sample. */
  readonly dh: number;
  /** The biggest reversal within the piece, in metres. */
  readonly counter: number;
}

/**
 * A climb ends once it has lost `thr` metres, a descent once it has regained `riseThr`: a dip along a
 * ridge stays part of the way up, while a short bank on the way down has to be walked.
 */
export function segmentUpDown(
  h: ArrayLike<number>,
  thr = 25,
  { riseThr = thr }: { riseThr?: number } = {},
): UpDownPiece[] {
  const samples: number[] = [];
  for (let i = 0; i < h.length; i++) if (Number.isFinite(h[i])) samples.push(i);
  if (samples.length < 2) return [];

  const pieces: UpDownPiece[] = [];
  const at = (i: number) => h[i]!;
  let start = samples[0]!;
  let dir: -1 | 0 | 1 = 0;
  let extreme = start;
  let counter = 0;
  let pending = 0;

  function close(end: number): void {
    pieces.push({ i0: start, i1: end, dir, dh: at(end) - at(start), counter });
    start = end;
    counter = 0;
  }

  function step(i: number): void {
    const progress = (at(i) - at(extreme)) * dir;
    if (progress >= 0) {
      extreme = i;
      counter = Math.max(counter, pending);
      pending = 0;
    } else if (-progress >= (dir < 0 ? riseThr : thr)) {
      close(extreme);
      dir = dir < 0 ? 1 : -1;
      extreme = i;
      pending = 0;
    } else pending = Math.max(pending, -progress);
  }

  let low = start;
  let high = start;
  /** The lowest sample when `high` was last raised. */
  let lowBeforeHigh = start;
  for (const [position, i] of samples.entries()) {
    if (dir !== 0) {
      step(i);
      continue;
    }
    if (at(i) < at(low)) low = i;
    if (at(i) > at(high)) {
      high = i;
      lowBeforeHigh = low;
    }
    if (at(high) - at(low) < thr) continue;
    if (high > low) {
      dir = 1;
      extreme = high;
      counter = Math.abs(at(low) - at(start));
      continue;
    }
    const rise = at(high) - at(lowBeforeHigh);
    if (rise >= riseThr) {
      dir = 1;
      counter = at(start) - at(lowBeforeHigh);
      close(high);
    }
    dir = -1;
    extreme = start;
    // The small band for rises holds for this first stretch too.
    for (const again of samples.slice(0, position + 1)) if (again > start) step(again);
  }
  counter = Math.max(counter, pending);
  close(samples.at(-1)!);
  return pieces;
}

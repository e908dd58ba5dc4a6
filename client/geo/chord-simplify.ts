// Finds where the ground leaves the straight line between two points, with as few points as it takes.

export interface ChordOptions {
  /** Metres that the ground may leave the line by. */
  tol?: number;
  /** Metres between two looks at the ground. */
  step?: number;
  /** No piece gets shorter than this many metres. */
  minPiece?: number;
  maxSamples?: number;
}

// Shared by all calls, and only ever growing: this runs for thousands of segments in a row.
let heights = new Float64Array(513);
let isKept = new Uint8Array(513);
const spans: number[] = [];

/**
 * Appends x, z and height of every point needed between `a` and `b`, in their order, to `out`.
 * `probe` may answer NaN: nothing is known there.
 */
export function chordSimplify(
  ax: number,
  az: number,
  ha: number,
  bx: number,
  bz: number,
  hb: number,
  probe: (x: number, z: number) => number,
  out: number[],
  { tol = 1, step = 12, minPiece = 8, maxSamples = 512 }: ChordOptions = {},
): void {
  const lengthM = Math.hypot(bx - ax, bz - az);
  if (!(lengthM > minPiece)) return;
  const n = Math.min(maxSamples, Math.max(2, Math.ceil(lengthM / Math.max(0.5, step))));
  if (heights.length <= n) {
    heights = new Float64Array(n + 1);
    isKept = new Uint8Array(n + 1);
  }
  heights[0] = ha;
  heights[n] = hb;
  for (let i = 1; i < n; i++) {
    heights[i] = probe(ax + ((bx - ax) * i) / n, az + ((bz - az) * i) / n);
  }
  isKept.fill(0, 0, n + 1);
  const margin = Math.max(1, Math.ceil(minPiece / (lengthM / n)));
  spans.push(0, n);
  while (spans.length) {
    const to = spans.pop() as number;
    const from = spans.pop() as number;
    const split = farthestFromChord(from, to, margin, tol);
    if (split < 0) continue;
    isKept[split] = 1;
    spans.push(from, split, split, to);
  }
  for (let i = 1; i < n; i++) {
    if (isKept[i]) {
      out.push(ax + ((bx - ax) * i) / n, az + ((bz - az) * i) / n, heights[i] as number);
    }
  }
}

/** The sample that lies farthest above or below the line from one sample to another, or -1. */
function farthestFromChord(from: number, to: number, margin: number, tol: number): number {
  const start = heights[from] as number;
  const rise = ((heights[to] as number) - start) / (to - from);
  let farthest = -1;
  let most = tol;
  for (let i = from + margin; i <= to - margin; i++) {
    const off = Math.abs((heights[i] as number) - start - rise * (i - from));
    if (off > most) {
      most = off;
      farthest = i;
    }
  }
  return farthest;
}

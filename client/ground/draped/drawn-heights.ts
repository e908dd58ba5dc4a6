// From the heights that the ground gave to those that a line is drawn at.
import type { DrapedPolyState } from '../draped-line.ts';

/** Less than this many metres nobody sees, and nothing is drawn anew for it. */
const SEEN_M = 0.3;

/** Whether a height newly read is worth storing. What is stored stays until then, so small steps add up. */
export function hasMoved(storedM: number, readM: number): boolean {
  return Number.isFinite(readM) && !(Math.abs(readM - storedM) <= SEEN_M);
}

type Read = Pick<DrapedPolyState, 'h' | 'hd' | 'ele' | 'chord' | 'x' | 'z'>;

/** Null while nothing is known of the ground under the line. Writes over the line's last ones. */
export function drawnHeights({ h, hd, ele, chord, x, z }: Read): Float32Array | null {
  if (!x || !z) return null;
  const drawn = hd?.length === h.length ? hd : new Float32Array(h.length);
  const first = h.findIndex(Number.isFinite);
  if (first < 0) {
    // A line without a single point hides no other one.
    if (!ele && h.length) return null;
    for (let i = 0; i < h.length; i++) drawn[i] = Number.isFinite(ele?.[i]) ? Number(ele?.[i]) : 0;
  } else {
    let last = h[first] as number;
    for (let i = 0; i < h.length; i++) {
      if (Number.isFinite(h[i])) last = h[i] as number;
      drawn[i] = last;
    }
  }
  if (chord) straighten(drawn, x, z);
  return drawn;
}

function straighten(heights: Float32Array, x: Float32Array, z: Float32Array): void {
  let lengthM = 0;
  for (let i = 1; i < x.length; i++) lengthM += stepM(x, z, i);
  const from = heights[0] as number;
  const rise = lengthM > 0 ? ((heights.at(-1) as number) - from) / lengthM : 0;
  let alongM = 0;
  for (let i = 0; i < heights.length; i++) {
    alongM += stepM(x, z, i);
    heights[i] = from + rise * alongM;
  }
}

/** Level metres from the point before; 0 at the first. */
export function stepM(x: ArrayLike<number>, z: ArrayLike<number>, i: number): number {
  if (i === 0) return 0;
  const dx = (x[i] as number) - (x[i - 1] as number);
  const dz = (z[i] as number) - (z[i - 1] as number);
  return Math.sqrt(dx * dx + dz * dz);
}

// The lattice on which the avalanche model looks at the ground: never finer than some metres, so that
// a face counts and not each rock in it. Finer heights are thinned out by halves.

/** Radius of the ground around a sample that decides on it, in metres. */
export const RADIUS_M = 40;

/** The finer axis is thinned out until its samples stand this far apart. */
const MODEL_MIN_M = 7;

const MAX_STEPS = 6;

/** How many halvings lead from samples this many metres apart to the model's lattice. */
export function modelSteps(dx: number, dz: number): number {
  const finer = Math.min(dx, dz);
  if (!(finer > 0)) return 0;
  let steps = 0;
  while (steps < MAX_STEPS && finer * 2 ** steps < MODEL_MIN_M) steps++;
  return steps;
}

/** Samples around a grid that its disc and its slopes need. */
export const padFor = (dx: number, dz: number, R = RADIUS_M) => Math.ceil(R / Math.min(dx, dz)) + 2;

/** The same for a tile's own samples, whatever lattice its model runs on. */
export function neighbourPad(mode: string, dx: number, dz: number): number {
  if (mode === 'coarse') return 2;
  const steps = modelSteps(dx, dz);
  if (steps === 0) return padFor(dx, dz);
  const m = 2 ** steps;
  // One sample more on the model's lattice: thinning out reaches half a sample to each side.
  return m * (padFor(m * dx, m * dz) + 1);
}

/** Half as many samples on each side, each the weighted mean of those around it. */
export function decimate2(
  H: Float32Array,
  w: number,
  h: number,
): { H: Float32Array; w: number; h: number } {
  const w2 = (w + 1) >> 1;
  const h2 = (h + 1) >> 1;
  const out = new Float32Array(w2 * h2);
  for (let y = 0; y < h2; y++) {
    for (let x = 0; x < w2; x++) out[y * w2 + x] = meanAround(H, w, h, 2 * x, 2 * y);
  }
  return { H: out, w: w2, h: h2 };
}

function meanAround(H: Float32Array, w: number, h: number, x: number, y: number): number {
  if (Number.isNaN(H[y * w + x])) return Number.NaN;
  let sum = 0;
  let weights = 0;
  for (let j = Math.max(0, y - 1); j <= Math.min(h - 1, y + 1); j++) {
    for (let i = Math.max(0, x - 1); i <= Math.min(w - 1, x + 1); i++) {
      const height = H[j * w + i];
      if (Number.isNaN(height)) continue;
      const weight = (i === x ? 2 : 1) * (j === y ? 2 : 1);
      sum += weight * height;
      weights += weight;
    }
  }
  return weights < 8 ? Number.NaN : sum / weights;
}

// Smooth noise that is the same on every machine and at every start.

function hash(x: number, y: number, seed: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(seed, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

/** 0 to 1, without any relation between neighbours. */
export const grain = hash;

const GRADIENTS = Float64Array.from({ length: 128 }, (_, i) => {
  const turn = ((i >> 1) / 64) * 2 * Math.PI;
  return i % 2 ? Math.sin(turn) : Math.cos(turn);
});

const corner = (x: number, y: number, seed: number, dx: number, dy: number) => {
  const g = (hash(x, y, seed) * 64) << 1;
  return GRADIENTS[g] * dx + GRADIENTS[g + 1] * dy;
};

const ease = (t: number) => t * t * t * (t * (t * 6 - 15) + 10);

/** Gradient noise with a wavelength of 1, about -0.7 to 0.7. */
export function noise(x: number, y: number, seed: number): number {
  const x0 = Math.floor(x);
  const y0 = Math.floor(y);
  const dx = x - x0;
  const dy = y - y0;
  const u = ease(dx);
  const a = corner(x0, y0, seed, dx, dy);
  const b = corner(x0 + 1, y0, seed, dx - 1, dy);
  const c = corner(x0, y0 + 1, seed, dx, dy - 1);
  const d = corner(x0 + 1, y0 + 1, seed, dx - 1, dy - 1);
  const north = a + u * (b - a);
  return north + ease(dy) * (c + u * (d - c) - north);
}

/** Sum of octaves, each half as long and about half as high as the one before. */
export function fractal(x: number, y: number, octaves: number, seed: number): number {
  let sum = 0;
  let height = 1;
  for (let octave = 0; octave < octaves; octave++) {
    sum += height * noise(x, y, seed + octave);
    x = x * 2.03 + 17.1;
    y = y * 2.03 - 9.7;
    height *= 0.5;
  }
  return sum;
}

/** Pairs of random values from 0 to 1 for the cells of a lattice: a table is quicker than `grain`. */
export const scatter = {
  values: Float64Array.from({ length: 4096 }, (_, i) => grain(i, 0, 7)),
  at: (x: number, y: number) => ((Math.imul(x, 0x9e3779b1) ^ Math.imul(y, 0x85ebca6b)) >>> 21) << 1,
};

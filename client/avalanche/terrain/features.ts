// What makes a slope dangerous, from heights alone: how steep the ground around is, which way its
// steep parts face, where rock is too steep to hold snow, and where a ridge can be walked.
import { hornSlope, NO_OCTANT } from './horn.ts';
import { RADIUS_M } from './lattice.ts';

/** The share of the slopes around that are less steep than the value that counts. */
const PCT = 0.85;

/** Only ground steeper than this gives its aspect. */
const STEEP_DEG = 25;

/** Width of a bin in degrees, and bins from 0 to 90. */
const BIN = 0.5;
const NBIN = 181;

/** On both sides of a crest the ground drops by this angle from one sample to the next. */
const CREST_DROP_DEG = 8;
const CREST_DROP = Math.tan((CREST_DROP_DEG * Math.PI) / 180);

/** Steeper ground is no crest, however sharp. */
const CREST_MAX_DEG = 30;

/** Rock walls, which are not coloured, and ground that cannot release a slab: two rules. */
export const WALL_DEG = 60;
export const SLAB_MAX_DEG = 60;

/** In place of a steepness: a rock wall, and where a route's check knows of no slab. */
export const WALL = -1;
export const NO_SLAB_MSA = -1;

export const FINE_WALL = 1;
export const FINE_CREST = 2;

export interface FeatureGrid {
  /** Degrees; NaN for no data, `WALL` on rock walls, its own slope on a crest. */
  readonly msa: Float32Array;
  /** Octants that steep ground around faces, a bit each from north over east. */
  readonly mask: Uint8Array;
  /** The sample's own slope in degrees. */
  readonly own: Float32Array;
  readonly w: number;
  readonly h: number;
  readonly walls: number;
  readonly slabless: number;
}

export interface FineGrid {
  readonly flags: Uint8Array;
  readonly slope: Uint8Array;
  readonly w: number;
  readonly h: number;
  readonly walls: number;
  readonly crests: number;
}

/** Samples in a disc: rows to either side of its middle, and half the width of each from the north. */
interface Disc {
  readonly ry: number;
  readonly kx: readonly number[];
}

function discShape(dx: number, dz: number, R = RADIUS_M): Disc {
  const ry = Math.floor(R / dz);
  const kx: number[] = [];
  for (let j = -ry; j <= ry; j++) {
    kx.push(Math.floor(Math.sqrt(Math.max(0, R * R - (j * dz) ** 2)) / dx));
  }
  return { ry, kx };
}

/** Degrees in the steps of a byte, 1 for 0; 255 stays free. */
const slopeByte = (degrees: number) => 1 + Math.min(253, Math.floor(degrees * 4 + 0.5));

/** One byte a value: 0 no data, 255 a wall, else quarters of a degree from 1. */
export function encodeMsa(msa: ArrayLike<number>): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(msa.length);
  for (let i = 0; i < msa.length; i++) {
    const degrees = msa[i];
    if (degrees < 0) bytes[i] = 255;
    else if (degrees >= 0) bytes[i] = slopeByte(degrees);
  }
  return bytes;
}

export function decodeMsa(byte: number): number {
  if (byte === 0) return Number.NaN;
  return byte === 255 ? WALL : (byte - 1) / 4;
}

/** `H` has `pad` samples more than the answer on each side. */
export function msaGrid(
  H: Float32Array,
  W: number,
  Hh: number,
  pad: number,
  dx: number,
  dz: number,
  R = RADIUS_M,
  K?: Float32Array | null,
): FeatureGrid & { readonly crests: number } {
  const { S, O } = hornSlope(H, W, Hh, dx, dz, K);
  const slopes = slopeBins(S, O);
  const around = new SlopesAround(slopes, W, Hh, discShape(dx, dz, R));
  const isCrest = crestTest(H, W, dx, dz);
  const grid = emptyGrid(W - 2 * pad, Hh - 2 * pad);
  let [walls, slabless, crests] = [0, 0, 0];
  for (let y = 0, to = 0; y < grid.h; y++) {
    around.startRow(y + pad, pad);
    for (let x = 0; x < grid.w; x++, to++) {
      around.slideTo(x + pad);
      const at = (y + pad) * W + x + pad;
      if (Number.isNaN(H[at]) || around.count === 0) continue;
      const own = S[at];
      grid.own[to] = own;
      grid.mask[to] = around.mask();
      if (own >= SLAB_MAX_DEG) slabless++;
      if (own >= WALL_DEG) {
        grid.msa[to] = WALL;
        walls++;
        continue;
      }
      const msa = around.percentile();
      const crest = msa > own && own < CREST_MAX_DEG && isCrest(at);
      grid.msa[to] = crest ? own : msa;
      if (crest) crests++;
    }
  }
  return { ...grid, walls, slabless, crests };
}

/** For heights some 30 m apart, among which no disc fits: the steepest of the nine samples around. */
export function coarseGrid(
  H: Float32Array,
  W: number,
  Hh: number,
  pad: number,
  dx: number,
  dz: number,
  K?: Float32Array | null,
): FeatureGrid {
  const { S, O } = hornSlope(H, W, Hh, dx, dz, K);
  const grid = emptyGrid(W - 2 * pad, Hh - 2 * pad);
  let [walls, slabless] = [0, 0];
  for (let y = 0, to = 0; y < grid.h; y++) {
    for (let x = 0; x < grid.w; x++, to++) {
      const at = (y + pad) * W + x + pad;
      let steepest = -1;
      for (const row of [at - W, at, at + W]) {
        for (let i = row - 1; i <= row + 1; i++) {
          if (S[i] > steepest) steepest = S[i];
          if (S[i] > STEEP_DEG && O[i] !== NO_OCTANT) grid.mask[to] |= 1 << O[i];
        }
      }
      if (Number.isNaN(H[at])) continue;
      const own = S[at];
      grid.own[to] = own;
      if (own >= SLAB_MAX_DEG) slabless++;
      if (own >= WALL_DEG) walls++;
      if (own >= WALL_DEG) grid.msa[to] = WALL;
      else if (steepest >= 0) grid.msa[to] = steepest;
    }
  }
  return { ...grid, walls, slabless };
}

/** Walls and crests at the heights' own detail. */
export function fineGrid(
  H: Float32Array,
  W: number,
  Hh: number,
  pad: number,
  dx: number,
  dz: number,
  K?: Float32Array | null,
): FineGrid {
  const { S } = hornSlope(H, W, Hh, dx, dz, K);
  const isCrest = crestTest(H, W, dx, dz);
  const w = W - 2 * pad;
  const h = Hh - 2 * pad;
  const flags = new Uint8Array(w * h);
  const slope = new Uint8Array(w * h);
  let [walls, crests] = [0, 0];
  for (let y = 0, to = 0; y < h; y++) {
    for (let x = 0; x < w; x++, to++) {
      const at = (y + pad) * W + x + pad;
      const own = S[at];
      if (Number.isNaN(own)) continue;
      slope[to] = slopeByte(own);
      if (own >= WALL_DEG) {
        flags[to] = FINE_WALL;
        walls++;
      } else if (own <= CREST_MAX_DEG && isCrest(at)) {
        flags[to] = FINE_CREST;
        crests++;
      }
    }
  }
  return { flags, slope, w, h, walls, crests };
}

const emptyGrid = (w: number, h: number) => ({
  msa: new Float32Array(w * h).fill(Number.NaN),
  mask: new Uint8Array(w * h),
  own: new Float32Array(w * h).fill(Number.NaN),
  w,
  h,
});

/** Whether the ground drops to both sides along an axis. A neighbour without height drops nowhere. */
function crestTest(H: Float32Array, W: number, dx: number, dz: number): (at: number) => boolean {
  const [east, south, across] = [dx, dz, Math.hypot(dx, dz)].map((metres) => metres * CREST_DROP);
  return (at) => {
    const z = H[at];
    const drops = (step: number, drop: number) =>
      z - H[at - step] >= drop && z - H[at + step] >= drop;
    return drops(1, east) || drops(W, south) || drops(W + 1, across) || drops(W - 1, across);
  };
}

const NO_BIN = 255;

/** The bin of each slope, and its octant where it is steep: bytes, for the window to count. */
interface SlopeBins {
  readonly bins: Uint8Array;
  readonly steep: Uint8Array;
  /** The highest bin in use. */
  readonly top: number;
}

function slopeBins(S: Float32Array, O: Uint8Array): SlopeBins {
  const bins = new Uint8Array(S.length).fill(NO_BIN);
  const steep = new Uint8Array(S.length).fill(NO_OCTANT);
  let top = 0;
  for (let i = 0; i < S.length; i++) {
    if (Number.isNaN(S[i])) continue;
    const bin = Math.min(NBIN - 1, Math.floor(S[i] / BIN + 0.5));
    bins[i] = bin;
    if (bin > top) top = bin;
    if (S[i] > STEEP_DEG) steep[i] = O[i];
  }
  return { bins, steep, top };
}

/** The slopes in the disc around a sample, kept up to date while the disc slides along a row. */
class SlopesAround {
  /** Slopes in the disc. */
  count = 0;
  readonly #slopes: SlopeBins;
  readonly #W: number;
  readonly #Hh: number;
  readonly #disc: Disc;
  readonly #counts = new Uint16Array(NBIN);
  readonly #octants = new Uint16Array(8);
  #row = 0;

  constructor(slopes: SlopeBins, W: number, Hh: number, disc: Disc) {
    this.#slopes = slopes;
    this.#W = W;
    this.#Hh = Hh;
    this.#disc = disc;
  }

  /** Stands one column west of the row's first sample. */
  startRow(row: number, first: number): void {
    this.#row = row;
    this.count = 0;
    this.#counts.fill(0);
    this.#octants.fill(0);
    const { ry, kx } = this.#disc;
    for (let j = -ry; j <= ry; j++) {
      if (row + j < 0 || row + j >= this.#Hh) continue;
      const start = (row + j) * this.#W;
      const to = Math.min(this.#W - 1, first - 1 + kx[j + ry]);
      for (let x = Math.max(0, first - 1 - kx[j + ry]); x <= to; x++) this.#add(start + x, 1);
    }
  }

  slideTo(column: number): void {
    const { ry, kx } = this.#disc;
    for (let j = -ry; j <= ry; j++) {
      const y = this.#row + j;
      if (y < 0 || y >= this.#Hh) continue;
      const [leaves, enters] = [column - 1 - kx[j + ry], column + kx[j + ry]];
      if (leaves >= 0) this.#add(y * this.#W + leaves, -1);
      if (enters < this.#W) this.#add(y * this.#W + enters, 1);
    }
  }

  percentile(): number {
    const above = (1 - PCT) * this.count;
    let steeper = 0;
    for (let bin = this.#slopes.top; bin >= 1; bin--) {
      steeper += this.#counts[bin];
      if (steeper > above) return BIN * bin;
    }
    return 0;
  }

  mask(): number {
    let mask = 0;
    for (let octant = 0; octant < 8; octant++) if (this.#octants[octant] > 0) mask |= 1 << octant;
    return mask;
  }

  #add(at: number, change: 1 | -1): void {
    const bin = this.#slopes.bins[at];
    if (bin === NO_BIN) return;
    this.#counts[bin] += change;
    this.count += change;
    const octant = this.#slopes.steep[at];
    if (octant !== NO_OCTANT) this.#octants[octant] += change;
  }
}

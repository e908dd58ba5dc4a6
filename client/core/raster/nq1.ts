// The raster format of heights and snow fields. Pure: bytes in, frames out.
//
// A header of 32 bytes, then frame after frame. A code is predicted from its neighbours and stored as
// a zigzag residual; 16-bit codes lie in two planes, all low bytes before all high ones. Code 0 is no
// data, any other stands for (code - 1) * scale + offset. Rows run as their reader has it.
import type { HeightGrid } from './height-grid.ts';
import { toHalf } from './to-half.ts';

export const HEADER_BYTES = 32;
export const SIZE_BYTES = 12;
/** Ten times the largest raster published. */
export const LARGEST_BYTES = 2 ** 25;
/** Each costs its own pass and array, however small: thousands of tiny ones would hold a worker for seconds. */
const MOST_FRAMES = 64;

/** Half floats of the values with -1 for no data, codes as stored, or code - 1 as bytes. */
export type NqOut = 'half' | 'codes' | 'bytes';

type Bytes = Uint8Array<ArrayBuffer>;
type Codes = Uint16Array<ArrayBuffer>;

/** Over the pixels with data; metres where the raster holds snow depths. */
export interface FieldStats {
  n: number;
  mean: number;
  p50: number;
  p90: number;
  max: number;
}

export interface NqDecodeResult {
  w: number;
  h: number;
  /** Samples along the side that the file has, where another number was asked for. */
  filedW?: number;
  bits: number;
  scale: number;
  offset: number;
  frames: (Bytes | Codes)[];
  /** Of frame 0, for half floats only. */
  stats: FieldStats | null;
  decodeMs: number;
  /** The device's copy, maybe of an earlier run: the network did not bring it. */
  standsIn?: true;
  /** The address of that copy where it is of another file. */
  file?: string;
  /** Length of the inflated file. */
  bytes: number;
  /** Only where it was asked for. */
  grid?: HeightGrid;
}

interface Header {
  w: number;
  h: number;
  frames: number;
  bits: 8 | 16;
  /** 0 none, 1 left, 2 gradient. */
  spatial: number;
  /** Frames after the first are predicted from the one before. */
  temporal: boolean;
  scale: number;
  offset: number;
}

const isNq1 = (data: Uint8Array) =>
  data[0] === 0x4e && data[1] === 0x51 && data[2] === 0x31 && data[3] === 0;

/** What the first `SIZE_BYTES` of a file tell; none for a file of another kind. */
export function readSize(data: Uint8Array) {
  if (!isNq1(data) || data.length < SIZE_BYTES) return undefined;
  const view = new DataView(data.buffer, data.byteOffset, SIZE_BYTES);
  const w = view.getUint16(4, true);
  const h = view.getUint16(6, true);
  const frames = view.getUint16(8, true);
  const bits = view.getUint8(10);
  return { w, h, frames, bits, needed: HEADER_BYTES + w * h * frames * (bits / 8) };
}

/** Throws for anything that this format does not write, before memory is taken for it. */
function readHeader(data: Uint8Array): Header {
  if (!isNq1(data)) throw new Error('not an NQ1 file');
  const size = readSize(data);
  if (!size || data.length < HEADER_BYTES) throw new Error('NQ1 file cut off');
  const { w, h, frames, bits, needed } = size;
  if (bits !== 8 && bits !== 16) throw new Error(`NQ1 file of ${bits} bits`);
  if (needed === HEADER_BYTES || needed > LARGEST_BYTES || frames > MOST_FRAMES) {
    throw new Error(`NQ1 file of impossible size: ${w} x ${h} x ${frames}`);
  }
  if (data.length < needed) throw new Error('NQ1 file cut off');
  const view = new DataView(data.buffer, data.byteOffset, HEADER_BYTES);
  return {
    w,
    h,
    frames,
    bits,
    spatial: view.getUint8(11),
    temporal: view.getUint8(12) !== 0,
    scale: view.getFloat64(16, true),
    offset: view.getFloat64(24, true),
  };
}

export function decodeNq1(data: Uint8Array, out: NqOut): Omit<NqDecodeResult, 'decodeMs'> {
  const header = readHeader(data);
  if (out === 'half' && !(Number.isFinite(header.scale) && Number.isFinite(header.offset))) {
    throw new Error(`NQ1 file of impossible values: ${header.scale}, ${header.offset}`);
  }
  const frames: Codes[] = [];
  for (let f = 0; f < header.frames; f++) {
    frames.push(readFrame(data, header, f, header.temporal ? frames.at(-1) : undefined));
  }
  const { w, h, bits, scale, offset } = header;
  const stats = out === 'half' ? statistics(frames[0], header) : null;
  return {
    w,
    h,
    bits,
    scale,
    offset,
    frames: frames.map((codes) => inForm(codes, header, out)),
    stats,
    bytes: data.length,
  };
}

/**
 * One pass a frame. Codes of 8 bits are summed up in 16 as well, and whoever reads them cuts them: a
 * loop is twice as fast when it meets one type of array only.
 */
function readFrame(data: Uint8Array, header: Header, frame: number, before?: Codes): Codes {
  const { w, h, bits, spatial } = header;
  const n = w * h;
  const low = HEADER_BYTES + frame * n * (bits / 8);
  const [high, highMask] = bits === 8 ? [low, 0] : [low + n, 255];
  const residual = (k: number) => {
    const zigzag = data[low + k] | ((data[high + k] & highMask) << 8);
    return (zigzag >>> 1) ^ -(zigzag & 1);
  };
  const codes = new Uint16Array(n);
  if (before || spatial === 0) {
    for (let k = 0; k < n; k++) codes[k] = residual(k) + (before ? before[k] : 0);
    return codes;
  }
  for (let row = 0; row < n; row += w) {
    // Left, above and above-left cancel out along a row: what is left is the code above, and all
    // residuals so far.
    const isGradient = spatial !== 1 && row > 0;
    let sum = spatial === 1 && row > 0 ? codes[row - w] : 0;
    for (let k = row; k < row + w; k++) {
      sum += residual(k);
      codes[k] = isGradient ? codes[k - w] + sum : sum;
    }
  }
  return codes;
}

/** Halves take the place of their codes, so the codes are of no further use. */
function inForm(codes: Codes, { bits, scale, offset }: Header, out: NqOut): Codes | Bytes {
  if (out === 'bytes') return new Uint8Array(codes).map((code) => code - 1);
  if (out !== 'half') return bits === 8 ? new Uint8Array(codes) : codes;
  const { halves, areFinite } = halfTable(bits, scale, offset);
  const mask = halves.length - 1;
  for (let k = 0; k < codes.length; k++) codes[k] = halves[codes[k] & mask];
  // One infinite depth would spoil the scale of the whole map.
  if (!areFinite && codes.some(isInfinite))
    throw new Error('NQ1 file of values beyond half floats');
  return codes;
}

const isInfinite = (half: number) => (half & 0x7fff) === 0x7c00;

interface HalfTable {
  readonly key: string;
  readonly halves: Uint16Array;
  /** Whether every code has a finite value, also those that no field uses. */
  readonly areFinite: boolean;
}

let lastTable: HalfTable | undefined;

/** All fields of a product share one quantisation, so one table serves them in a row. */
function halfTable(bits: number, scale: number, offset: number): HalfTable {
  const key = `${bits} ${scale} ${offset}`;
  if (lastTable?.key !== key) {
    const halves = new Uint16Array(2 ** bits).map((_, code) =>
      toHalf(code === 0 ? -1 : (code - 1) * scale + offset),
    );
    lastTable = { key, halves, areFinite: !halves.some(isInfinite) };
  }
  return lastTable;
}

const counts = new Uint32Array(65536);

/** All of it is read off a count by code: one pass over the field, and no sorting. */
function statistics(codes: Codes, { bits, scale, offset }: Header): FieldStats {
  counts.fill(0);
  const mask = 2 ** bits - 1;
  for (let k = 0; k < codes.length; k++) counts[codes[k] & mask]++;
  let top = counts.length - 1;
  while (top > 0 && counts[top] === 0) top--;
  if (top === 0) return { n: 0, mean: 0, p50: 0, p90: 0, max: 0 };
  let n = 0;
  let sum = 0;
  for (let code = 1; code <= top; code++) {
    n += counts[code];
    sum += counts[code] * code;
  }
  const toValue = (code: number) => (code - 1) * scale + offset;
  const percentile = (share: number) => {
    const rank = Math.ceil(share * n);
    let code = 0;
    for (let seen = 0; seen < rank; ) seen += counts[++code];
    return toValue(code);
  };
  return {
    n,
    mean: (scale * (sum - n) + offset * n) / n,
    p50: percentile(0.5),
    p90: percentile(0.9),
    max: toValue(top),
  };
}

// The raster format of heights and snow fields. Pure: bytes in, frames out.
//
// A header of 32 bytes, then frame after frame. A code is predicted from its neighbours and stored as
// a zigzag residual; 16-bit codes lie in two planes, all low bytes before all high ones. Code 0 is no
// data, any other stands for (code - 1) * scale + offset. Rows run as their reader has it.
import type { FieldStats } from '../forecast-data.ts';
import { toHalf } from './half-float.ts';

export const HEADER_BYTES = 32;
/** Ten times the largest raster published. */
const LARGEST_BYTES = 2 ** 25;

/** Half floats of the values with -1 for no data, codes as stored, or code - 1 as bytes. */
export type NqOut = 'half' | 'codes' | 'bytes';

export interface NqDecodeResult {
  w: number;
  h: number;
  bits: number;
  scale: number;
  offset: number;
  frames: (Uint8Array<ArrayBuffer> | Uint16Array<ArrayBuffer>)[];
  /** Of frame 0, for half floats only. */
  stats: FieldStats | null;
  decodeMs: number;
  /** Length of the inflated file. */
  bytes: number;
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
  /** Length that the file must have. */
  needed: number;
}

/** Throws for anything that this format does not write, before memory is taken for it. */
export function readHeader(data: Uint8Array): Header {
  const isNq1 = data[0] === 0x4e && data[1] === 0x51 && data[2] === 0x31 && data[3] === 0;
  if (!isNq1) throw new Error('not an NQ1 file');
  if (data.length < HEADER_BYTES) throw new Error('NQ1 file cut off');
  const view = new DataView(data.buffer, data.byteOffset, HEADER_BYTES);
  const w = view.getUint16(4, true);
  const h = view.getUint16(6, true);
  const frames = view.getUint16(8, true);
  const bits = view.getUint8(10);
  if (bits !== 8 && bits !== 16) throw new Error(`NQ1 file of ${bits} bits`);
  const needed = HEADER_BYTES + w * h * frames * (bits / 8);
  if (needed === HEADER_BYTES || needed > LARGEST_BYTES) {
    throw new Error(`NQ1 file of impossible size: ${w} x ${h} x ${frames}`);
  }
  return {
    w,
    h,
    frames,
    bits,
    spatial: view.getUint8(11),
    temporal: view.getUint8(12) !== 0,
    scale: view.getFloat64(16, true),
    offset: view.getFloat64(24, true),
    needed,
  };
}

type Codes = Uint8Array<ArrayBuffer> | Uint16Array<ArrayBuffer>;

export function decodeNq1(data: Uint8Array, out: NqOut): Omit<NqDecodeResult, 'decodeMs'> {
  const header = readHeader(data);
  if (data.length < header.needed) throw new Error('NQ1 file cut off');
  const frames: Codes[] = [];
  for (let f = 0; f < header.frames; f++) {
    const codes = readResiduals(data, header, f);
    const before = header.temporal ? frames.at(-1) : undefined;
    if (before) addFrame(codes, before);
    else if (header.spatial === 1) predictLeft(codes, header.w);
    else if (header.spatial) predictGradient(codes, header.w);
    frames.push(codes);
  }
  const { w, h, bits, scale, offset } = header;
  const stats = out === 'half' ? statistics(frames[0], scale, offset) : null;
  return {
    w,
    h,
    bits,
    scale,
    offset,
    frames: inForm(frames, header, out),
    stats,
    bytes: data.length,
  };
}

/** Stored differences; typed arrays keep them, and all sums after, within the code's width. */
function readResiduals(data: Uint8Array, { w, h, bits }: Header, frame: number): Codes {
  const n = w * h;
  const start = HEADER_BYTES + frame * n * (bits / 8);
  if (bits === 8) {
    const codes = new Uint8Array(n);
    for (let k = 0; k < n; k++) {
      const zigzag = data[start + k];
      codes[k] = (zigzag >>> 1) ^ -(zigzag & 1);
    }
    return codes;
  }
  const codes = new Uint16Array(n);
  const high = start + n;
  for (let k = 0; k < n; k++) {
    const zigzag = data[start + k] | (data[high + k] << 8);
    codes[k] = (zigzag >>> 1) ^ -(zigzag & 1);
  }
  return codes;
}

function addFrame(codes: Codes, before: Codes): void {
  for (let k = 0; k < codes.length; k++) codes[k] += before[k];
}

function predictLeft(codes: Codes, w: number): void {
  for (let k = 1; k < codes.length; k++) codes[k] += codes[k % w === 0 ? k - w : k - 1];
}

function predictGradient(codes: Codes, w: number): void {
  for (let k = 1; k < w; k++) codes[k] += codes[k - 1];
  for (let row = w; row < codes.length; row += w) {
    let above = codes[row - w];
    let left = (codes[row] += above);
    for (let k = row + 1; k < row + w; k++) {
      const next = codes[k - w];
      codes[k] += left + next - above;
      left = codes[k];
      above = next;
    }
  }
}

function inForm(frames: Codes[], { bits, scale, offset }: Header, out: NqOut): Codes[] {
  if (out === 'codes') return frames;
  if (out === 'bytes') return frames.map((codes) => Uint8Array.from(codes, (code) => code - 1));
  const halves = halfTable(bits, scale, offset);
  return frames.map((codes) => {
    const values = new Uint16Array(codes.length);
    for (let k = 0; k < codes.length; k++) values[k] = halves[codes[k]];
    return values;
  });
}

let lastTable: { key: string; halves: Uint16Array } | undefined;

/** All fields of a product share one quantisation, so one table serves them in a row. */
function halfTable(bits: number, scale: number, offset: number): Uint16Array {
  const key = `${bits} ${scale} ${offset}`;
  if (lastTable?.key !== key) {
    const halves = Uint16Array.from({ length: 2 ** bits }, (_, code) =>
      toHalf(code === 0 ? -1 : (code - 1) * scale + offset),
    );
    lastTable = { key, halves };
  }
  return lastTable.halves;
}

let counts = new Uint32Array(0);

/** Percentiles are read off a count by code: two passes, and no sorting. */
function statistics(codes: Codes, scale: number, offset: number): FieldStats {
  let n = 0;
  let sum = 0;
  let top = 0;
  for (let k = 0; k < codes.length; k++) {
    const code = codes[k];
    if (code === 0) continue;
    n++;
    sum += code;
    if (code > top) top = code;
  }
  if (n === 0) return { n: 0, mean: 0, p50: 0, p90: 0, max: 0 };
  if (counts.length <= top) counts = new Uint32Array(top + 1);
  else counts.fill(0, 0, top + 1);
  for (let k = 0; k < codes.length; k++) counts[codes[k]]++;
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

// The picture encoder, compiled to WebAssembly: pixels to the block formats that GPUs sample.
// Pixels are RGBA, a byte each, rows from the top.
import { decodeAstc, encodeAstc } from './astc.ts';
import { decodeBc1, encodeBc1 } from './bc1.ts';
import { readBlock } from './block.ts';
import { decodeAlpha, encodeAlpha } from './eac.ts';
import { decodeEtc, encodeEtc } from './etc.ts';
import { halve } from './halve.ts';

// The format codes of `FMT_CODE`.
const BC1: i32 = 0;
const ETC2_RGB: i32 = 1;
const ETC2_RGBA: i32 = 2;
const ASTC: i32 = 3;

const PAGE_BYTES: u64 = 65536;

let arenaEnd: usize = __heap_base;

export function gpuenc_reset(): void {
  arenaEnd = __heap_base;
}

/** 0 when there is no room. */
export function gpuenc_alloc(bytes: u32): usize {
  const start = (arenaEnd + 15) & ~15;
  const end = u64(start) + u64(bytes);
  const missingPages = i64((end + PAGE_BYTES - 1) / PAGE_BYTES) - i64(memory.size());
  if (missingPages > 0 && memory.grow(i32(missingPages)) < 0) return 0;
  arenaEnd = usize(end);
  return start;
}

/** Answers the bytes written: 0 for an unknown format. */
export function gpuenc_encode(format: i32, pixels: usize, w: i32, h: i32, out: usize): u32 {
  const blockBytes = bytesPerBlock(format);
  if (blockBytes === 0) return 0;
  const isOpaque = format === BC1 || format === ETC2_RGB;
  let at = out;
  for (let y = 0; y < h; y += 4) {
    for (let x = 0; x < w; x += 4) {
      readBlock(pixels, w, h, x, y, isOpaque);
      if (format === BC1) encodeBc1(at);
      else if (format === ASTC) encodeAstc(at);
      else if (format === ETC2_RGB) encodeEtc(at);
      else {
        encodeAlpha(at);
        encodeEtc(at + 8);
      }
      at += blockBytes;
    }
  }
  return u32(at - out);
}

/** All levels down to 1 x 1, one behind the other. The smaller ones overwrite the pixels. */
export function gpuenc_encode_tile_mips(
  format: i32,
  pixels: usize,
  w: i32,
  h: i32,
  out: usize,
): u32 {
  let written = gpuenc_encode(format, pixels, w, h, out);
  while (w > 1 || h > 1) {
    halve(pixels, w, h);
    w = max(w >> 1, 1);
    h = max(h >> 1, 1);
    written += gpuenc_encode(format, pixels, w, h, out + written);
  }
  return written;
}

export function gpuenc_tile_mips_bytes(w: i32, h: i32, format: i32): u32 {
  const blockBytes = bytesPerBlock(format);
  let total = levelBytes(w, h, blockBytes);
  while (w > 1 || h > 1) {
    w = max(w >> 1, 1);
    h = max(h >> 1, 1);
    total += levelBytes(w, h, blockBytes);
  }
  return total;
}

function levelBytes(w: i32, h: i32, blockBytes: u32): u32 {
  return u32((w + 3) >> 2) * u32((h + 3) >> 2) * blockBytes;
}

/** Reads back what this encoder writes, sides in whole blocks. 1 on success, 0 for anything else. */
export function gpuenc_decode(format: i32, blocks: usize, w: i32, h: i32, out: usize): i32 {
  const blockBytes = bytesPerBlock(format);
  if (blockBytes === 0 || ((w | h) & 3) !== 0) return 0;
  const rowBytes = usize(w) << 2;
  let at = blocks;
  for (let y = 0; y < h; y += 4) {
    for (let x = 0; x < w; x += 4) {
      const corner = out + usize(y) * rowBytes + (usize(x) << 2);
      let isKnown: bool = true;
      if (format === BC1) decodeBc1(at, corner, rowBytes);
      else if (format === ASTC) isKnown = decodeAstc(at, corner, rowBytes);
      else if (format === ETC2_RGB) isKnown = decodeEtc(at, corner, rowBytes);
      else {
        isKnown = decodeEtc(at + 8, corner, rowBytes);
        decodeAlpha(at, corner, rowBytes);
      }
      if (!isKnown) return 0;
      at += blockBytes;
    }
  }
  return 1;
}

function bytesPerBlock(format: i32): u32 {
  if (format === BC1 || format === ETC2_RGB) return 8;
  return format === ETC2_RGBA || format === ASTC ? 16 : 0;
}

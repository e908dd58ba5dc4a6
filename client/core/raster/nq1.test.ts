/*
 * Checks the NQ1 decoder and the half-float conversion it rests on. The file tests build a tiny
 * raster with the sample encoder, patch its bytes where damage is wanted, and compare what
 * `decodeNq1` gives with the codes put in or with values worked out by hand. A round trip alone
 * would pass if encoder and decoder shared a wrong layout, so one test pins the stored bytes.
 */
import { describe, expect, test } from 'vitest';
import { encodeNq1 } from '../../../sample/formats/nq1.ts';
import { halfAt } from './half-float.ts';
import { decodeNq1 } from './nq1.ts';
import { toHalf } from './to-half.ts';

/** Noise that wraps around at both ends of the code range. */
function noise(n: number, most: number): number[] {
  // Starts over with each call, so equal arguments give equal numbers.
  let state = 1;
  return Array.from({ length: n }, () => {
    state = (state * 48271) % 2147483647;
    // 0 beside `most` is a step as wide as the range, so sums have to wrap.
    return [0, most, state % (most + 1)][state % 3];
  });
}

describe.each([8, 16] as const)('%d-bit codes', (bits) => {
  // With temporal on, predictor 2 serves frame 0 only; later frames add to the one before.
  test.each([
    [0, false],
    [1, false],
    [2, false],
    [2, true],
  ] as const)('come back through predictor %d, in time: %s', (spatial, temporal) => {
    const Codes = bits === 8 ? Uint8Array : Uint16Array;
    const frames = [0, 1, 2].map(() => Codes.from(noise(7 * 5, 2 ** bits - 1)));
    const file = encodeNq1({ w: 7, h: 5, frames, bits, spatial, temporal, scale: 1, offset: 0 });
    expect(decodeNq1(file, 'codes').frames).toEqual(frames);
  });
});

test('the stored layout is the published one', () => {
  const frames = [Uint16Array.of(1, 3, 2, 500)];
  const file = encodeNq1({ w: 2, h: 2, frames, spatial: 1, scale: 0.5, offset: 2 });
  const header = [0x4e, 0x51, 0x31, 0, 2, 0, 2, 0, 1, 0, 16, 1, 0, 0, 0, 0];
  expect([...file.subarray(0, 16)]).toEqual(header);
  // Differences 1, 2, 1 (from above) and 498, zigzag, all low bytes first.
  expect([...file.subarray(32)]).toEqual([2, 4, 2, 996 & 255, 0, 0, 0, 996 >> 8]);
});

test.each([8, 16] as const)('a field of %d bits reads as metres, with its statistics', (bits) => {
  const frames = [Uint16Array.of(3, 0, 1, 1)];
  const file = encodeNq1({ w: 2, h: 2, frames, bits, scale: 1, offset: 0 });
  const {
    frames: [field],
    stats,
  } = decodeNq1(file, 'half');
  expect([0, 1, 2, 3].map((i) => halfAt(field, i))).toEqual([2, -1, 0, 0]);
  // Code 0 is not counted. Among 0, 0, 2 the ranks are ceil(0.5 * 3) = 2 and ceil(0.9 * 3) = 3.
  expect(stats).toEqual({ n: 3, mean: 2 / 3, p50: 0, p90: 2, max: 2 });
  expect([...decodeNq1(file, 'bytes').frames[0]]).toEqual([2, 255, 0, 0]);
  const empty = encodeNq1({ w: 2, h: 1, frames: [Uint16Array.of(0, 0)], scale: 1, offset: 0 });
  expect(decodeNq1(empty, 'half').stats).toEqual({ n: 0, mean: 0, p50: 0, p90: 0, max: 0 });
});

test.each([
  [-1, 0xbc00],
  [7.999, 0x4800], // just below a power of two: becomes it
  [2 ** -24, 1],
  [2 ** -26, 0],
  [65520, 0x7c00],
  [Number.NaN, 0x7e00],
  [-0, 0x8000],
])('%d as a half float', (value, half) => {
  expect(toHalf(value)).toBe(half);
});

test('every half float survives the way to a number and back', () => {
  for (let half = 0; half < 0x10000; half++) {
    const isNumber = (half & 0x7fff) <= 0x7c00; // up to infinity
    if (isNumber && toHalf(halfAt([half], 0)) !== half) throw new Error(`half ${half} is lost`);
  }
  // The loop would miss an error that both conversions share; fixed values catch it.
  expect([0xbc00, 1, 0x7c00, 0x7c01].map((half) => halfAt([half], 0))).toEqual([
    -1,
    2 ** -24,
    Infinity,
    Number.NaN,
  ]);
});

// Keys are byte offsets into a file of 40 bytes. Width 3 needs 32 + 3 * 2 * 2 = 44, so it is cut
// off; 65 frames fail by their count, before the length is checked.
test.each([
  ['of another kind', { 0: 0x50 }, 'not an NQ1 file'],
  ['without a frame', { 8: 0 }, 'impossible size'],
  ['without a width', { 4: 0 }, 'impossible size'],
  ['65,535 x 65,535', { 4: 255, 5: 255, 6: 255, 7: 255 }, 'impossible size'],
  ['longer than it is', { 4: 3 }, 'cut off'],
  ['of 65 frames', { 4: 1, 6: 1, 8: 65 }, 'impossible size'],
  ['of 32 bits', { 10: 32 }, '32 bits'],
])('a file %s is refused', (_, change, reason) => {
  const file = encodeNq1({ w: 2, h: 2, frames: [new Uint16Array(4)], scale: 1, offset: 0 });
  Object.assign(file, change);
  expect(() => decodeNq1(file, 'half')).toThrow(reason);
});

test.each([
  [Number.NaN, 0],
  [Infinity, 0],
  [1, -Infinity],
  [1e308, 0],
  [65520, 0], // the least value that rounds to infinity
])('a field of scale %d and offset %d is refused, its codes are not', (scale, offset) => {
  // Code 2 stands for scale + offset; code 1 would give the offset alone.
  const file = encodeNq1({ w: 2, h: 1, frames: [Uint16Array.of(0, 2)], scale, offset });
  expect(() => decodeNq1(file, 'half')).toThrow('values');
  expect(decodeNq1(file, 'codes').frames).toEqual([Uint16Array.of(0, 2)]);
});

/*
 * Runs the real compiled module behind the encoder's wrapper, from pixels to blocks and back. The
 * module is built and instantiated once, and each encoder made here shares that instance and its
 * memory. Tests of refusals replace single exports, so the wrapper's own checks are met without
 * breaking the module.
 */
import { readFile } from 'node:fs/promises';
import { beforeAll, expect, test } from 'vitest';
import { compileModules } from '../../scripts/wasm.mjs';
import { createEncoder, type EncoderModule } from './encoder.ts';
import { type BlockFormat, boxDown } from './formats.ts';

let compiled: EncoderModule;
beforeAll(async () => {
  await compileModules();
  // The path is relative to the working directory, so the tests have to start at the root of the
  // repository.
  const file = await readFile('client/gpuenc/gpuenc.wasm');
  const { instance } = await WebAssembly.instantiate(file, { env: {} });
  compiled = instance.exports as unknown as EncoderModule;
});

/**
 * Exports of a WebAssembly instance are frozen, hence the copy. It is made when the encoder first
 * loads, by which time beforeAll has set the module.
 */
const encoderOf = (changes: Partial<EncoderModule> = {}) =>
  createEncoder(async () => ({ ...compiled, ...changes }));

/** Snow beside woods, with a slope of light over both. */
function hills(w: number, h: number): Uint8Array<ArrayBuffer> {
  const rgba = new Uint8Array(w * h * 4);
  for (let at = 0; at < w * h; at++) {
    const light = Math.round((at % w) / 2 + Math.sin(at / w) * 5);
    // The edge runs along the diagonal, so blocks on it hold both colours. At 64 x 64 the light
    // stays between -5 and 37, which keeps every sum within a byte.
    const [r, g, b] = at % w > at / w ? [190, 200, 215] : [50, 70, 45];
    rgba.set([r + light, g + light, b + light, 255], at * 4);
  }
  return rgba;
}

const FORMATS: BlockFormat[] = ['bc1', 'etc2-rgb', 'etc2-rgba', 'astc-4x4'];

test.each(FORMATS)('%s: one call writes the levels that come out one by one', async (format) => {
  const encoder = encoderOf();
  const [w, h] = [36, 20];
  // One colour throughout, because the two ways average differently: the module mixes colours as
  // light, boxDown takes plain means of the bytes. The sides 36 x 20 pass through 9 x 5 and end
  // below the size of a block.
  const meadow = new Uint8Array(new Uint32Array(w * h).fill(0xff407090).buffer);
  const chain = await encoder.encodeTileMips(meadow, w, h, format);
  const { levels } = await encoder.encodeForDevice(meadow, w, h, format);
  expect(chain.layout.map(({ width, height }) => [width, height])).toEqual(
    levels.map((level) => [level.w, level.h]),
  );
  const packed = levels.flatMap(({ data }) => [...data]);
  expect([...new Uint8Array(chain.buffer)]).toEqual(packed);
});

test('black and white mix as light does', async () => {
  const encoder = encoderOf();
  const chequers = new Uint8Array(8 * 8 * 4);
  for (let at = 0; at < 64; at++) chequers.fill((at ^ (at >> 3)) & 1 ? 255 : 0, at * 4, at * 4 + 4);
  const { buffer, layout } = await encoder.encodeTileMips(chequers, 8, 8, 'astc-4x4');
  // The 4 x 4 level, a single block behind the 64 bytes of the first level.
  const { byteOffset, byteLength } = layout[1];
  const block = new Uint8Array(buffer, byteOffset, byteLength);
  const [r, g, b, a] = await encoder.decodeForTest('astc-4x4', block, 4, 4);
  // Colours come out as the root of the mean square, √(255² / 2) ≈ 180, while alpha is the plain
  // mean, 127.5 rounded up.
  expect([r, g, b, a]).toEqual([180, 180, 180, 128]);
});

test.each(FORMATS)('%s: a picture comes back as it was, nearly', async (format) => {
  const encoder = encoderOf();
  const source = hills(64, 64);
  const { levels } = await encoder.encodeForDevice(source, 64, 64, format, { mips: false });
  expect(levels).toHaveLength(1);
  const back = await encoder.decodeForTest(format, levels[0].data, 64, 64);
  const squares = back.reduce((sum, value, at) => sum + (value - source[at]) ** 2, 0);
  expect(Math.sqrt(squares / back.length)).toBeLessThan(5);
});

test('raw levels are the pixels', async () => {
  const source = hills(4, 4);
  const { levels, bytes } = await encoderOf().encodeForDevice(source, 4, 4, 'raw');
  expect(levels[1].data).toEqual(boxDown(source, 4, 4).rgba);
  // 64 + 16 + 4 bytes for sides of 4, 2 and 1.
  expect([levels[0].data, levels.length, bytes]).toEqual([source, 3, 84]);
});

test('what does not fit is refused', async () => {
  const source = hills(16, 16);
  const encode = (changes: Partial<EncoderModule>, rgba = source, format = 'bc1') =>
    encoderOf(changes).encodeTileMips(rgba, 16, 16, format);
  await expect(encode({}, source, 'raw')).rejects.toThrow('gpuenc: unsupported mip format raw');
  await expect(encode({}, source.slice(0, 1000))).rejects.toThrow('gpuenc: invalid tile pixels');
  await expect(encoderOf().encodeForDevice(source, 16, 17, 'bc1')).rejects.toThrow(
    'gpuenc: invalid tile pixels',
  );
  await expect(encode({ gpuenc_tile_mips_bytes: () => 7 })).rejects.toThrow(
    'gpuenc: mip size mismatch for bc1 16x16',
  );
  await expect(encode({ gpuenc_alloc: () => 0 })).rejects.toThrow('gpuenc: arena exhausted');
  // 184 is 128 + 32 + 8 + 8 + 8, since levels below 4 x 4 still take a whole block.
  await expect(encode({ gpuenc_encode_tile_mips: () => 8 })).rejects.toThrow(
    'gpuenc: mip encode wrote 8, expected 184',
  );
});

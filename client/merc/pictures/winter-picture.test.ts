/*
 * Feeds hand-made file headers to the opacity check, with just the bytes it looks at filled in.
 * The declared type matters only where no signature is recognised.
 */
import { expect, test } from 'vitest';
import { isOpaqueImage } from './winter-picture.ts';

/**
 * The four spaces fill the place of the RIFF size, so that "WEBP" starts at byte 8 and the chunk
 * name at byte 12.
 */
const riff = (chunk: string, flagsAt: number, flags: number) => {
  const bytes = new Uint8Array(32);
  bytes.set(new TextEncoder().encode(`RIFF    WEBP${chunk}`));
  bytes[flagsAt] = flags;
  return bytes;
};
const png = (colourType: number) => {
  const bytes = new Uint8Array(32);
  bytes.set([0x89, 0x50]);
  bytes[25] = colourType;
  return bytes;
};

// The lossy case sets the alpha bit too, yet counts as opaque: for "VP8 " the flags are not read.
test.each<[string, Uint8Array<ArrayBuffer>, string, boolean]>([
  ['a JPEG, whatever it is called', new Uint8Array([0xff, 0xd8]), 'image/png', true],
  ['a lossy WebP', riff('VP8 ', 20, 0x10), '', true],
  ['an extended WebP with alpha', riff('VP8X', 20, 0x10), '', false],
  ['an extended WebP without', riff('VP8X', 20, 0), '', true],
  ['a lossless WebP with alpha', riff('VP8L', 24, 0x10), '', false],
  ['a PNG in true colour', png(2), '', true],
  ['a PNG with a palette, which may hold clear colours', png(3), '', false],
  ['a PNG with alpha', png(6), '', false],
  ['something else', new Uint8Array(32), 'image/avif', false],
])('%s', async (_, bytes, type, isOpaque) => {
  expect(await isOpaqueImage(new Blob([bytes]), type)).toBe(isOpaque);
});

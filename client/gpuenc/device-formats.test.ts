/*
 * Checks the format choice on plain capability records, so neither a GL context nor a trial upload
 * takes part. The table asks for sRGB pictures without and then with alpha, and the second test
 * takes the choice that leaves sRGB support aside.
 */
import { expect, test } from 'vitest';
import { pickFormat, pickSRGBFormat, type TextureCaps } from './device-formats.ts';

const NONE = { astc: false, etc: false, s3tc: false, s3tcSrgb: false, bptc: false };
const caps = (some: Partial<TextureCaps>): TextureCaps => ({
  ...NONE,
  softRenderer: false,
  ...some,
});

// S3TC without its sRGB extension gives raw even for opaque pictures, and BC1 is no candidate once
// alpha is needed.
test.each<[Partial<TextureCaps>, opaque: string, alpha: string]>([
  [{ astc: true, etc: true, s3tc: true, s3tcSrgb: true }, 'bc1', 'astc-4x4'],
  [{ astc: true, etc: true }, 'etc2-rgb', 'astc-4x4'],
  [{ etc: true }, 'etc2-rgb', 'etc2-rgba'],
  [{ astc: true }, 'astc-4x4', 'astc-4x4'],
  [{ s3tc: true }, 'raw', 'raw'],
  [{ s3tc: true, s3tcSrgb: true }, 'bc1', 'raw'],
  [{ bptc: true }, 'raw', 'raw'],
  [{ astc: true, etc: true, s3tcSrgb: true, softRenderer: true }, 'raw', 'raw'],
])('%o takes sRGB pictures as %s, with alpha as %s', (some, opaque, alpha) => {
  expect([pickSRGBFormat(caps(some)), pickSRGBFormat(caps(some), true)]).toEqual([opaque, alpha]);
});

test('any picture goes as ASTC, then ETC2, then S3TC', () => {
  const devices = [{ astc: true, etc: true }, { etc: true, s3tc: true }, { s3tc: true }, {}];
  expect(devices.map((some) => pickFormat(caps(some)))).toEqual([
    'astc-4x4',
    'etc2-rgb',
    'bc1',
    'raw',
  ]);
  // A null device has no extensions, which leaves raw.
  expect([pickFormat(caps({ etc: true }), true), pickFormat(null)]).toEqual(['etc2-rgba', 'raw']);
});

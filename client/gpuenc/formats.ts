// The picture formats that GPUs sample, and how much room a picture takes in each.

export interface Format {
  /** Absent for uncompressed pixels. */
  readonly glFormat?: number;
  readonly glFormatSRGB?: number;
  readonly blockW: number;
  readonly blockH: number;
  /** Of a block; a raw one is a pixel. */
  readonly bytes: number;
  readonly hasAlpha: boolean;
}

const BLOCK = { blockW: 4, blockH: 4 };

export const FORMATS = {
  bc1: { ...BLOCK, glFormat: 0x83f0, glFormatSRGB: 0x8c4c, bytes: 8, hasAlpha: false },
  'etc2-rgb': { ...BLOCK, glFormat: 0x9274, glFormatSRGB: 0x9275, bytes: 8, hasAlpha: false },
  'etc2-rgba': { ...BLOCK, glFormat: 0x9278, glFormatSRGB: 0x9279, bytes: 16, hasAlpha: true },
  'astc-4x4': { ...BLOCK, glFormat: 0x93b0, glFormatSRGB: 0x93d0, bytes: 16, hasAlpha: true },
  raw: { blockW: 1, blockH: 1, bytes: 4, hasAlpha: true },
} as const satisfies Record<string, Format>;

export type FormatName = keyof typeof FORMATS;
export type BlockFormat = Exclude<FormatName, 'raw'>;

export const isFormat = (name: unknown): name is FormatName =>
  typeof name === 'string' && Object.hasOwn(FORMATS, name);

export const isBlockFormat = (name: unknown): name is BlockFormat =>
  isFormat(name) && name !== 'raw';

/** One level; one smaller than a block takes a whole one. */
export function encBytes(w: number, h: number, format: FormatName): number {
  const { blockW, blockH, bytes } = FORMATS[format];
  return Math.ceil(w / blockW) * Math.ceil(h / blockH) * bytes;
}

export interface MipLayoutLevel {
  readonly width: number;
  readonly height: number;
  readonly byteOffset: number;
  readonly byteLength: number;
}

/** The levels down to 1 x 1, packed in one buffer. Empty for raw pixels and for no picture. */
export function tileMipLayout(w: number, h: number, format: string): MipLayoutLevel[] {
  if (!isBlockFormat(format) || !(w >= 1 && h >= 1)) return [];
  const levels: MipLayoutLevel[] = [];
  let byteOffset = 0;
  for (let [width, height] = [w, h]; ; [width, height] = [half(width), half(height)]) {
    const byteLength = encBytes(width, height, format);
    levels.push({ width, height, byteOffset, byteLength });
    if (width === 1 && height === 1) return levels;
    byteOffset += byteLength;
  }
}

const half = (side: number) => Math.max(1, side >> 1);

export interface Pixels {
  readonly rgba: Uint8Array<ArrayBuffer>;
  readonly w: number;
  readonly h: number;
}

/** The next smaller level: rounded means of 2 x 2 pixels. An odd last row or column is dropped. */
export function boxDown(rgba: Uint8Array, w: number, h: number): Pixels {
  const small = { rgba: new Uint8Array(half(w) * half(h) * 4), w: half(w), h: half(h) };
  const right = w > 1 ? 4 : 0;
  const below = h > 1 ? 4 * w : 0;
  let out = 0;
  for (let y = 0; y < small.h; y++) {
    for (let x = 0; x < small.w; x++) {
      const corner = 4 * (2 * y * w + 2 * x);
      for (let at = corner; at < corner + 4; at++) {
        const sum = rgba[at] + rgba[at + right] + rgba[at + below] + rgba[at + below + right];
        small.rgba[out++] = (sum + 2) >> 2;
      }
    }
  }
  return small;
}

// Which tiles have winter pictures, as the imagery's index packs it.

/** Where winter pictures exist, a bit a tile by rows from the north-west, the highest bit first. */
export interface CoverageBits {
  readonly nx: number;
  readonly ny: number;
  /** In base64. */
  readonly bits: string;
}

export function coverageMask(
  tiles: Partial<CoverageBits> | null | undefined,
): { w: number; h: number; mask: Uint8Array<ArrayBuffer> } | null {
  const { nx: w = 0, ny: h = 0, bits } = tiles ?? {};
  if (typeof bits !== 'string' || !(w > 0) || !(h > 0)) return null;
  let bytes: Uint8Array;
  try {
    bytes = Uint8Array.from(atob(bits), (letter) => letter.charCodeAt(0));
  } catch {
    return null;
  }
  const mask = Uint8Array.from({ length: w * h }, (_, i) =>
    (bytes[i >> 3] ?? 0) & (0x80 >> (i & 7)) ? 255 : 0,
  );
  return { w, h, mask };
}

// Moves pictures into the compiled encoder and blocks out of it, and holds it to its word on every size.
import { pickFormat, type TextureCaps } from './device-formats.ts';
import {
  type BlockFormat,
  boxDown,
  encBytes,
  FORMATS,
  type FormatName,
  isBlockFormat,
  isFormat,
  type MipLayoutLevel,
  type Pixels,
  tileMipLayout,
} from './formats.ts';

/** What the compiled module offers. Places are byte offsets in its memory. */
export interface EncoderModule {
  /** May grow with each allocation, which leaves older views empty. */
  readonly memory: { readonly buffer: ArrayBuffer };
  gpuenc_reset(): void;
  /** 0 when there is no room. Valid until the next allocation. */
  gpuenc_alloc(bytes: number): number;
  gpuenc_encode(code: number, pixels: number, w: number, h: number, out: number): number;
  gpuenc_encode_tile_mips(code: number, pixels: number, w: number, h: number, out: number): number;
  gpuenc_tile_mips_bytes?(w: number, h: number, code: number): number;
  gpuenc_decode(code: number, blocks: number, w: number, h: number, out: number): number;
}

const FMT_CODE: Readonly<Record<BlockFormat, number>> = {
  bc1: 0,
  'etc2-rgb': 1,
  'etc2-rgba': 2,
  'astc-4x4': 3,
};

/** RGBA, a byte each, rows from the top, straight alpha, colours in sRGB. */
export type PixelSource =
  Uint8Array | Uint8ClampedArray | ArrayBuffer | { data: Uint8ClampedArray };

interface Encoded {
  readonly format: FormatName;
  /** Absent for raw pixels. */
  readonly glFormat?: number;
  readonly glFormatSRGB?: number;
  /** All levels together. */
  readonly bytes: number;
}

export interface EncodedMipChain extends Encoded {
  readonly layout: readonly MipLayoutLevel[];
  readonly buffer: ArrayBuffer;
}

export interface EncodedLevels extends Encoded {
  readonly levels: readonly { w: number; h: number; data: Uint8Array<ArrayBuffer> }[];
}

export interface Encoder {
  /** Loads the module once. A failed load stays failed. */
  init(): Promise<EncoderModule>;
  /** The picture and all smaller levels, in one call of the module. */
  encodeTileMips(rgba: PixelSource, w: number, h: number, format: string): Promise<EncodedMipChain>;
  /** Level by level. For a device the format is the best one with alpha. */
  encodeForDevice(
    rgba: PixelSource,
    w: number,
    h: number,
    formatOrCaps: FormatName | TextureCaps | WebGL2RenderingContext,
    options?: { mips?: boolean },
  ): Promise<EncodedLevels>;
  /** One level back to pixels; sides are multiples of 4. */
  decodeForTest(
    format: FormatName,
    data: PixelSource,
    w: number,
    h: number,
  ): Promise<Uint8Array<ArrayBuffer>>;
}

export function createEncoder(load: () => Promise<EncoderModule>): Encoder {
  let loading: Promise<EncoderModule> | undefined;
  const init = () => (loading ??= load());

  return {
    init,

    async encodeTileMips(source, w, h, format) {
      if (!isBlockFormat(format)) throw new Error(`gpuenc: unsupported mip format ${format}`);
      const module = await init();
      const rgba = bytesOf(source);
      const layout = tileMipLayout(w, h, format);
      if (!layout.length || rgba.length !== w * h * 4) {
        throw new Error('gpuenc: invalid tile pixels');
      }
      const code = FMT_CODE[format];
      const bytes = layout.reduce((sum, { byteLength }) => sum + byteLength, 0);
      if ((module.gpuenc_tile_mips_bytes?.(w, h, code) ?? bytes) !== bytes) {
        throw new Error(`gpuenc: mip size mismatch for ${format} ${w}x${h}`);
      }
      module.gpuenc_reset();
      const { result, wrote } = run(module, rgba, bytes, (pixels, out) =>
        module.gpuenc_encode_tile_mips(code, pixels, w, h, out),
      );
      if (wrote !== bytes) throw new Error(`gpuenc: mip encode wrote ${wrote}, expected ${bytes}`);
      const { glFormat, glFormatSRGB } = FORMATS[format];
      return { format, glFormat, glFormatSRGB, bytes, layout, buffer: result.buffer };
    },

    async encodeForDevice(source, w, h, formatOrCaps, { mips = true } = {}) {
      const format = isFormat(formatOrCaps)
        ? formatOrCaps
        : pickFormat(formatOrCaps as TextureCaps | WebGL2RenderingContext, true);
      const module = await init();
      const chain = [{ rgba: bytesOf(source), w, h }];
      if (chain[0].rgba.length !== w * h * 4) throw new Error('gpuenc: invalid tile pixels');
      for (let last: Pixels = chain[0]; mips && (last.w > 1 || last.h > 1); ) {
        chain.push((last = boxDown(last.rgba, last.w, last.h)));
      }
      const isRaw = format === 'raw';
      if (!isRaw) module.gpuenc_reset();
      const levels = chain.map((level) => ({
        w: level.w,
        h: level.h,
        data: isRaw ? level.rgba : encodeLevel(module, format, level),
      }));
      const bytes = levels.reduce((sum, { data }) => sum + data.length, 0);
      const { glFormat, glFormatSRGB } = FORMATS[format] as Partial<(typeof FORMATS)['bc1']>;
      return { format, glFormat, glFormatSRGB, bytes, levels };
    },

    async decodeForTest(format, data, w, h) {
      const module = await init();
      if (format === 'raw') return bytesOf(data).slice();
      module.gpuenc_reset();
      const { result, wrote } = run(module, bytesOf(data), w * h * 4, (blocks, out) =>
        module.gpuenc_decode(FMT_CODE[format], blocks, w, h, out),
      );
      if (wrote !== 1) throw new Error('gpuenc: decode refused');
      return result;
    },
  };
}

function encodeLevel(module: EncoderModule, format: BlockFormat, { rgba, w, h }: Pixels) {
  const bytes = encBytes(w, h, format);
  const { result, wrote } = run(module, rgba, bytes, (pixels, out) =>
    module.gpuenc_encode(FMT_CODE[format], pixels, w, h, out),
  );
  if (wrote !== bytes) throw new Error(`gpuenc: encode wrote ${wrote}, expected ${bytes}`);
  return result;
}

/** One allocation holds input and output, since the next one may end it. */
function run(
  module: EncoderModule,
  input: Uint8Array,
  outBytes: number,
  work: (input: number, out: number) => number,
) {
  const at = module.gpuenc_alloc(input.length + outBytes);
  if (!at) throw new Error('gpuenc: arena exhausted');
  new Uint8Array(module.memory.buffer).set(input, at);
  const out = at + input.length;
  const wrote = work(at, out);
  return { wrote, result: new Uint8Array(module.memory.buffer).slice(out, out + outBytes) };
}

function bytesOf(source: PixelSource): Uint8Array<ArrayBuffer> {
  if (source instanceof ArrayBuffer) return new Uint8Array(source);
  const { buffer, byteOffset, byteLength } = ArrayBuffer.isView(source) ? source : source.data;
  return new Uint8Array(buffer as ArrayBuffer, byteOffset, byteLength);
}

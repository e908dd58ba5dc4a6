// What the page and a worker that compresses pictures say to each other. Pictures and buffers are handed
// over, not copied.
import type { BlockFormat, FormatName, MipLayoutLevel } from '../../gpuenc/formats.ts';

export interface PictureRequest {
  readonly id: number;
  readonly bmp: ImageBitmap;
  /** The size to read it at, 0 for its own. */
  readonly w: number;
  readonly h: number;
  readonly format: BlockFormat;
}

export interface Tile {
  /** Absolute. */
  readonly url: string;
  /** Its top left corner on the canvas. */
  readonly dx: number;
  readonly dy: number;
  /** The size it is drawn at, 0 or absent for its own. */
  readonly dw?: number;
  readonly dh?: number;
}

/** Asks for one picture made of several tiles. */
export interface TileListRequest {
  readonly id: number;
  readonly tiles: readonly Tile[];
  readonly w: number;
  readonly h: number;
  readonly format: FormatName;
  /** All levels down to 1 x 1 (true), or the picture alone. */
  readonly mips?: boolean;
  /** For each attempt at each tile. */
  readonly timeoutMs?: number;
}

interface Compressed {
  readonly id: number;
  readonly ok: true;
  readonly format: FormatName;
  readonly glFormat?: number;
  readonly glFormatSRGB?: number;
  /** All levels together. */
  readonly bytes: number;
}

export interface PictureAnswer extends Compressed {
  readonly layout: readonly MipLayoutLevel[];
  readonly buffer: ArrayBuffer;
  readonly ms: { readonly draw: number; readonly encode: number; readonly total: number };
}

/** The picture has alpha and the format has none: it stays as it is. */
export interface RawAnswer {
  readonly id: number;
  readonly raw: true;
}

export interface TileListAnswer extends Compressed {
  readonly levels: readonly { w: number; h: number; data: Uint8Array<ArrayBuffer> }[];
  readonly tilesFailed: readonly { url: string; error: string }[];
  readonly ms: {
    readonly fetch: number;
    readonly draw: number;
    readonly encode: number;
    readonly total: number;
  };
}

export interface FailureAnswer {
  readonly id: number;
  readonly ok: false;
  readonly error: string;
  readonly ms: { readonly total: number };
}

export type ImageryAnswer = PictureAnswer | RawAnswer | TileListAnswer | FailureAnswer;

// What the page and an avalanche worker say to each other. Rasters travel by transfer.

import type { AvyMode } from '../../ground/avy-layer.ts';
import type { FarRaster } from '../far/far-raster.ts';
import type { TileRaster } from '../terrain/raster.ts';

/** Reads and prepares the outlines of the warning regions. */
export interface RegionsRequest {
  readonly op: 'regions';
  readonly url: string;
}

/** Rows `row0` up to, but not, `row1` of a cell's region raster; edges are degrees. */
export interface CellRequest {
  readonly op: 'cell';
  readonly w: number;
  readonly s: number;
  readonly e: number;
  readonly n: number;
  readonly size: number;
  /** Where the forecasts of mobile coverage lie, ending in a slash; null for none. */
  readonly cov: string | null;
  readonly row0?: number;
  readonly row1?: number;
}

/** Heights in decimetres, 0 for no data, with `pn` samples of the neighbours on each side. */
export interface TerrainRequest {
  readonly op: 'terrain';
  readonly u16: Uint16Array<ArrayBuffer>;
  /** Intervals on a side of the tile. */
  readonly N: number;
  /** Metres a sample; `rs` multiplies `dz` by row. */
  readonly dx: number;
  readonly dz: number;
  readonly mode: AvyMode;
  readonly pn?: number;
  readonly rs?: Float32Array<ArrayBuffer> | null;
}

export interface AssembleRequest {
  readonly op: 'assemble';
  readonly tiles: readonly (Uint8Array | null)[];
  readonly m: number;
  readonly outSize: number;
}

/** Where each region lies over both ranges, packed for a texture of at most `maxW` texels across. */
export interface FarRequest {
  readonly op: 'far';
  readonly maxW: number;
}

export type AvyWork = RegionsRequest | CellRequest | TerrainRequest | AssembleRequest | FarRequest;

/** Ids run from 1. `low` work runs while the page has nothing else to do. */
export type AvyWorkerRequest = AvyWork & { readonly id: number; readonly low?: boolean };

export type ToAvyWorker = AvyWorkerRequest | { readonly cancel: number };

export interface RegionsAnswer {
  /** Region ids by region number, with nothing at 0. */
  readonly ids: readonly (string | null)[];
  /** Their names by language. */
  readonly names: readonly Readonly<Record<string, string>>[];
  /** How high their forests reach, metres. */
  readonly treelines: readonly number[];
}

export interface CellAnswer {
  readonly reg: Uint8Array<ArrayBuffer>;
  readonly size: number;
  readonly row0: number;
  readonly row1: number;
  readonly ms: number;
}

/** What the page needs of a tile's raster; the rest stays with the worker. */
export interface TerrainAnswer
  extends Pick<
    TileRaster,
    'ter' | 'w' | 'h' | 'fineY' | 'n' | 'fn' | 'steps' | 'walls' | 'fineWalls'
  > {
  readonly ms: number;
}

export interface AssembleAnswer {
  readonly ter: Uint8Array<ArrayBuffer>;
  readonly any: boolean;
  readonly w: number;
  readonly h: number;
  readonly ms: number;
}

export interface Answers {
  readonly regions: RegionsAnswer;
  readonly cell: CellAnswer;
  readonly terrain: TerrainAnswer;
  readonly assemble: AssembleAnswer;
  readonly far: FarRaster;
}

export interface NoAnswer {
  readonly cancelled?: true;
  readonly error?: string;
  /** Of a failed read, for people; English. */
  readonly words?: string;
}

export type AvyWorkerReply = { readonly id: number } & (Answers[keyof Answers] | NoAnswer);

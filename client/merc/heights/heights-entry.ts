// A tile of heights: 129 x 129 samples by rows from the north, the first and last on the tile's edges,
// which its neighbours share.
import type { Texture } from 'three';
import type { Tile } from '../../geo/mercator.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { AvyTerrainEntry } from '../../ground/avy-layer.ts';

export interface DecodedHeights {
  /** Intervals a side: 128. */
  readonly N: number;
  /** Metres, NaN for no data. */
  readonly h: Float32Array;
  /** 1 where there is water. */
  readonly water: Uint8Array;
  /** As stored: 0 for no data, else metres are (code - 1) * `scale` + `offset`. */
  readonly codes: Uint16Array;
  /** Each code, followed by its water. */
  readonly pairs: Uint16Array<ArrayBuffer>;
  readonly scale: number;
  readonly offset: number;
  /** Metres; both 0 where nothing has data. */
  readonly zmin: number;
  readonly zmax: number;
  /** Of the file. */
  readonly bytes: number;
}

/** A tile that the scene holds. Nodes at or below it may draw it, each its own part. */
export interface HeightsEntry
  extends Omit<DecodedHeights, 'codes' | 'pairs'>,
    Partial<AvyTileState> {
  /** "z/x/y". */
  readonly key: string;
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** Codes and water, as two channels of unsigned integers, with `pad` codes of the neighbours on each side. */
  readonly tex: Texture;
  readonly pad: number;
  /** The level that these are from in each direction, from north clockwise; -1 for none. */
  readonly besideZ: number[];
  readonly rect: WorldRect;
  /** Metres between samples. */
  readonly texelM: readonly [eastWest: number, northSouth: number];
  /** Set by `dispose`. A dead tile is neither drawn nor read. */
  dead: boolean;
  dispose(): void;
}

/** What the avalanche layer keeps on a tile, from when it first looked at it. */
export interface AvyTileState {
  avyTer: AvyTerrainEntry | null;
  /** Of the terrain held or being computed. */
  avyTerKey: string | null;
  /** Which neighbours it was computed with, and whether one of them was missing. */
  avyTerSig: string | null;
  avyTerProv: boolean;
  /** There is nothing left to compute here. */
  avyTerDone: boolean;
  /** When the newest computation began, on the clock's `ticksMs`. */
  avyTerT: number;
  /** Cancels the computation that was put off until more neighbours have come. */
  avyTerWait: (() => void) | null;
  /** The tile that the release has in each direction, from north clockwise. */
  avyNbIdeal: readonly (Tile | null)[];
  _avyTerGen: number;
  _avyTerP: Promise<boolean> | null;
  /** The computation under way, and the terrain held, are idle work. */
  _avyTerLow: boolean;
  _avyIdleLow: boolean;
  /** `h` in decimetres, 0 for no data. */
  _u16: Uint16Array;
}

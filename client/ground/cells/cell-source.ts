// The cell store as the terrain scene reads it: the forecast and the rasters that lie on 0.1 degree
// cells, which the scene resamples onto its nodes.
import type { FieldEntry } from '../../forecast/records.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { AvyLayer, AvyTerrainEntry } from '../avy-layer.ts';
import type { GroundQuestions } from '../ground-questions.ts';
import type { AvyRegionEntry, LandcoverGrid } from './cell-rasters.ts';
import type { SnowPair } from './snow-change.ts';
import type { TerrainIndex } from './terrain-index.ts';

/** One cell, or one fill block that stands in for many. */
export interface SourceCell {
  /** A cell id such as "E0111_N0469"; of a block, that of its south-west cell. */
  readonly cell: string;
  readonly rect: WorldRect;
  readonly disposed: boolean;
  /** The shown day's snow, and that of the day a change is counted from. */
  readonly fieldA: FieldEntry | null;
  readonly fieldB: FieldEntry | null;
  /** With both days: as they may be subtracted from each other. */
  readonly change: SnowPair | null;
  /** Each held only while its layer is on. */
  readonly lc: LandcoverGrid | null;
  readonly avyReg: AvyRegionEntry | null;
  /** The read of `avyReg` that is under way. */
  readonly _avyRegP: Promise<boolean> | null;
  /** Wants or drops `avyReg`; answers whether it is held. `quiet` draws no frame for it. */
  setAvalanche(
    want: boolean,
    options?: { low?: boolean; quiet?: boolean; alive?: () => boolean },
  ): Promise<boolean> | boolean;
}

/** A day of the forecast, as far as its ready-made pictures go by it. */
export interface PicturedDay {
  readonly date: string;
  readonly fine: { readonly run: string; readonly root?: string } | undefined;
}

/** Ready-made snow pictures, which may stand in for a node's resampled cells. */
export interface SnowPictures {
  /** Moves whenever an answer of `nodeField` may have changed. */
  readonly rev: number;
  readonly days: { readonly A: SnowDay | null; readonly B: SnowDay | null };
  /** The shown day, and the one that a change is counted from. */
  showDays(dataRoot: string | null, day: PicturedDay | null, base: PicturedDay | null): void;
  /** 128 x 128 half floats of metres (-1 no data) with their identity; null leaves it to the cells. */
  nodeField(
    which: 'A' | 'B',
    z: number,
    x: number,
    y: number,
  ): { readonly sig: string; readonly u16: Uint16Array<ArrayBuffer> } | null;
}

export interface SnowDay {
  readonly key: string;
}

export interface CellSource extends Pick<GroundQuestions, 'landcoverAt' | 'landcoverAtAny'> {
  readonly tiles: ReadonlyMap<string, SourceCell>;
  /** By `cellKey`; a fill block under the key of each cell that it covers. */
  readonly tilesByInt: ReadonlyMap<number, SourceCell>;
  /** Moves when anything that a cell holds has changed. */
  readonly fieldsRev: number;
  /** Moves when a cell's snow was cleared for another day: what nodes still draw of it is out of date. */
  readonly fieldEpoch: number;
  readonly snowTiles: SnowPictures | null;
  readonly avy: AvyLayer;
  /** The index is null until it has loaded. */
  readonly terrain: { readonly index: TerrainIndex | null };
  /** Set by the scene while it lives: whether a node still draws a raster. */
  avyTerInUse: ((raster: AvyTerrainEntry) => boolean) | null;
  tileAt(x: number, z: number): SourceCell | null;
  /** The region raster under a point, also with the layer off; else null, and `ready` once it has come. */
  ensureSpotRegion(x: number, z: number, ready: () => void): AvyRegionEntry | null;
}

// The avalanche layer as the ground and the terrain scene see it. Its code is loaded when somebody
// first wants it; until then `NO_AVY_LAYER` stands in.
import type { Texture } from 'three';
import { LRU } from '../core/net/lru.ts';
import type { GeoBox, WorldRect } from '../geo/rectangles.ts';
import type { AvyRegionEntry } from './cells/cell-rasters.ts';
import type { HeightFunction } from './ground-questions.ts';
import { EMPTY_RGBA } from './placeholders.ts';

/** What makes a slope dangerous, computed from one heights tile. */
export interface AvyTerrainEntry {
  /**
   * Two bytes a texel, by rows from the north: a block of `n` x `n`, then a fine one of `fn` x `fn`.
   * The first holds slope (0 no data, 255 rock wall, else 1 + 4 x degrees) and the octants that steep
   * ground faces, a bit each from north over east; the fine one flags (1 wall, 2 crest) and slope.
   */
  readonly u8: Uint8Array;
  readonly tex: Texture;
  /** Texels of the whole. */
  readonly w: number;
  readonly h: number;
  /** Texel i of a block's side lies at i / (n - 1) of the tile. */
  readonly n: number;
  /** 0 for no fine block. */
  readonly fn: number;
  /** The fine block's first row, -1 for none. */
  readonly fineY: number;
  /** Computed on 30 m heights, whose slopes come out too flat. */
  readonly coarse: boolean;
  dead: boolean;
  dispose(): void;
}

/** Height tiers that the layer can be computed on, the finest first. */
export type AvyTier = 'detail' | 'd10' | 'd15' | 'fine';

/** The first thins the heights out and adds the fine block; the last is for 30 m heights. */
export type AvyMode = 'decimate' | 'native' | 'coarse';

/** A tile's heights with a margin from its neighbours, so that no seam shows between tiles. */
export interface HeightMargin {
  /** Decimetres (0 for no data) with `pn` samples more on each side. */
  block(pn: number): Uint16Array<ArrayBuffer>;
  /** Metres between samples, east-west and north-south. */
  readonly dx: number;
  readonly dz: number;
  /** What to multiply `dz` by in each row of that block. */
  rows?(pn: number): Float32Array<ArrayBuffer>;
}

export interface AvyWork {
  /** Waits until the page has nothing else to do. */
  readonly low?: boolean;
}

/** How the place of a readout is looked at. */
export interface AvySpot {
  readonly x: number;
  readonly z: number;
  readonly heightAt: HeightFunction;
  landcoverAt(x: number, z: number): number;
}

/** What the layer says of a place. Ground and scene only hand it on; the layer's own type has more. */
export interface AvyReadout {
  /** Id of the warning region. */
  readonly region: string;
}

type Alive = () => boolean;

/** What of the two a reading needs. */
export type AvyTerrainRaster = Omit<AvyTerrainEntry, 'tex' | 'h' | 'dead' | 'dispose'>;

/** Around one place, which lies at (u, v) in it. */
export interface SpotTerrain extends AvyTerrainRaster {
  readonly u: number;
  readonly v: number;
  /** Metres above the sea. */
  readonly heightM: number;
}

export type AvyRegionRaster = Pick<AvyRegionEntry, 'u8' | 'n'>;

export interface AvyLayer {
  /** Region ids by region number, with nothing at 0; null until they have loaded. */
  readonly ids: readonly (string | null)[] | null;
  /** By cell id, and by the key that `terrain` is given. Whoever draws the entries sets `inUse`. */
  readonly reg: LRU<AvyRegionEntry>;
  readonly ter: LRU<AvyTerrainEntry>;
  /** The day's danger by region; the layer writes each new table into whatever object stands here. */
  uniform: { value: Texture };
  readonly bulTex: Texture;
  /** Called when something that a readout shows has come. */
  readonly onData: (() => void) | null;

  supports(tier: string): boolean;

  /** Null when it failed or nobody wants it any more; never rejects, like all that follow. */
  region(cell: string, edges: GeoBox, alive: Alive, work?: AvyWork): Promise<AvyRegionEntry | null>;

  /** Null at once where the tier is not supported. `key` tells all that makes two rasters differ. */
  terrain(
    key: string,
    tier: AvyTier,
    heights: { readonly u16: Uint16Array; readonly N: number },
    rect: WorldRect,
    alive: Alive,
    margin?: HeightMargin | null,
    work?: AvyWork,
  ): Promise<AvyTerrainEntry | null> | null;

  /** The same computation without texture or cache. Takes the buffer of `u16`; low unless told. */
  terrainRaw(
    u16: Uint16Array<ArrayBuffer>,
    N: number,
    dx: number,
    dz: number,
    mode: AvyMode,
    pn?: number,
    rows?: Float32Array<ArrayBuffer> | null,
    work?: AvyWork & { readonly alive?: Alive },
  ): Promise<{ ter: Uint8Array<ArrayBuffer>; w: number; h: number; n: number; ms: number } | null>;

  /** Puts m x m raw rasters, by rows from the north-west, into one of `outSize` x `outSize`. */
  assembleTerrain(
    tiles: readonly (Uint8Array | null)[],
    m: number,
    outSize: number,
    work?: AvyWork & { readonly alive?: Alive },
  ): Promise<{
    ter: Uint8Array<ArrayBuffer>;
    w: number;
    h: number;
    any: boolean;
    ms: number;
  } | null>;

  /** (u, v) lies in the terrain's raster, (cu, cv) in the regions', from the north-west; `z` is metres. */
  at(
    terrain: AvyTerrainRaster | null,
    region: AvyRegionRaster | null,
    u: number,
    v: number,
    cu: number,
    cv: number,
    z: number,
    spot?: AvySpot,
  ): AvyReadout | null;
}

export const NO_AVY_LAYER: AvyLayer = {
  ids: null,
  reg: new LRU<AvyRegionEntry>(0),
  ter: new LRU<AvyTerrainEntry>(0),
  uniform: { value: EMPTY_RGBA },
  bulTex: EMPTY_RGBA,
  onData: null,
  supports: () => false,
  region: async () => null,
  terrain: () => null,
  terrainRaw: async () => null,
  assembleTerrain: async () => null,
  at: () => null,
};

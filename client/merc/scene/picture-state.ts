// What the scene keeps of the imagery on its nodes.
import type { Texture } from 'three';
import type { FormatName } from '../../gpuenc/formats.ts';
import type { Kept, MercLRU } from '../merc-lru.ts';
import type { MercNode } from '../node/node.ts';
import type { WinterCoverage } from '../pictures/winter-coverage.ts';

/** A picture on the GPU. */
export interface PictureEntry extends Kept {
  /** Of its tile and of the sources that it was made from. */
  readonly key: string;
  readonly z: number;
  readonly x: number;
  readonly y: number;
  readonly tail: string;
  readonly tex: Texture;
  /** Id of the source that drew it. */
  readonly prov: string;
  dead: boolean;
}

export interface PictureRead {
  readonly controller: AbortController;
  /** From then on it is brought to the GPU, though the view has turned away: often it turns back. */
  hasCome: boolean;
}

export interface PictureState {
  readonly cache: MercLRU<PictureEntry>;
  /** Under way, by picture key. */
  readonly reads: Map<string, PictureRead>;
  /** Nodes at and below a tile, by its key: all that may show its picture. */
  readonly users: Map<string, Set<MercNode>>;
  winter: boolean;
  winterCov: WinterCoverage | null;
  /** How new pictures are held; once compressing failed, raw. */
  format: FormatName;
  provRev: number;
  /** Tells the scenes of a page apart in the download queue. */
  readonly owner: number;
}

let owners = 0;

export const makePictureState = (
  cache: PictureState['cache'],
  format: FormatName,
  provRev: number,
): PictureState => ({
  cache,
  reads: new Map(),
  users: new Map(),
  winter: false,
  winterCov: null,
  format,
  provRev,
  owner: ++owners,
});

// The data textures that nodes wear, as the scene's caches hold them.
import type { DataTexture } from 'three';

/** A node's snow, land cover or avalanche regions. */
export interface NodeTexEntry {
  /** Node key, kind and identity of the data, joined by "|". */
  readonly key: string;
  /** Node and kind, which only one texture at a time is made for. */
  readonly place: string;
  /** The day that was shown when it was made; empty for what only a memory may bring back. */
  readonly epoch: string;
  /** Keeps its array, from which merges are composed. */
  readonly tex: DataTexture;
  dead: boolean;
  /** On its way to the GPU: not to be bound or dropped yet. */
  uploading: boolean;
  dispose(): void;
}

export function makeNodeTexture(key: string, tex: DataTexture, epoch = ''): NodeTexEntry {
  const entry: NodeTexEntry = {
    key,
    place: key.slice(0, key.indexOf('|', key.indexOf('|') + 1)),
    epoch,
    tex,
    dead: false,
    uploading: false,
    dispose() {
      entry.dead = true;
      tex.userData.dead = true;
      tex.dispose();
    },
  };
  return entry;
}

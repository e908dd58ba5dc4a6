// The pictures and data textures that nodes wear, as the scene's caches hold them.
import type { DataTexture, Texture } from 'three';

export interface PictureEntry {
  /** "z/x/y" and `tail`. */
  readonly key: string;
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** "|" and the source's id unless it is the primary one, then "|w" with winter pictures on top. */
  readonly tail: string;
  readonly tex: Texture;
  /** Behind an uncompressed texture; closed by `dispose`. */
  readonly bmp: ImageBitmap | null;
  /** Id of the source that drew it, which may have stood in for that of `tail`. */
  readonly prov: string;
  dead: boolean;
  dispose(): void;
}

/** A node's snow, land cover or avalanche regions, 128 texels a side. */
export interface NodeTexEntry {
  /** Node key, kind and identity of the data, joined by "|". */
  readonly key: string;
  /** Keeps its array, from which merges are composed. */
  readonly tex: DataTexture;
  dead: boolean;
  /** On its way to the GPU: not to be bound or dropped yet. */
  uploading: boolean;
  dispose(): void;
}

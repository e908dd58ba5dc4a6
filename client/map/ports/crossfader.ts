// Fades between data layers and between backgrounds, which otherwise jump.
import type { Texture, Vector2 } from 'three';

/** A data layer as the shared uniforms show it. */
export interface LayerSnapshot {
  readonly mode: number;
  readonly cmap: Texture;
  /** A copy. */
  readonly vrange: Vector2;
  readonly opacity: number;
}

export interface LayerFx {
  /** How much of the Topo look and of the imagery-alone look is wanted; `snap` takes it at once. */
  target(topo: 0 | 1, photo: 0 | 1, snap?: boolean): void;
  /** The uniforms have just been given another layer than the one that leaves. */
  cross(leaving: LayerSnapshot): void;
  /** True while something fades. */
  tick(now: number): boolean;
}

// Markers that stand in the scene: the snow stations.
import type { BufferAttribute, Camera, Scene } from 'three';
import type { StationMark } from './stations.ts';

export interface PointLayer {
  /**
   * Replaces all points: x, y (exaggerated) and z in metres of the range's frame, CSS pixels, red to
   * alpha, 0 for a disc or 1 for a diamond, and 1 for a ring around it.
   */
  set(
    positions: ArrayLike<number>,
    sizes: ArrayLike<number>,
    colors: ArrayLike<number>,
    shapes: ArrayLike<number>,
    meta: readonly StationMark[],
    rings?: ArrayLike<number>,
  ): void;
  /** To be written in place; null before the first `set`. */
  positions(): BufferAttribute | null;
  colors(): BufferAttribute | null;
  setSize(i: number, sizePx: number): void;
  setRing(i: number, on: 0 | 1): void;
  /** The renderer's, not the device's. */
  setPixelRatio(ratio: number): void;
  setVisible(on: boolean): void;
  /** Opacity from afar, 0 to 1. */
  setFade(opacity: number): void;
  /** Metres from the camera to where the ground is lost in the haze. */
  setHaze(reachM: number): void;
  /** The marker nearest to (x, y) in a window of w x h, all in CSS pixels. */
  pick(
    camera: Camera,
    x: number,
    y: number,
    w: number,
    h: number,
    radius: number,
  ): StationMark | null;
  dispose(): void;
}

export type MakePointLayer = (scene: Scene) => PointLayer;

// Canvases and tiles that name the ground beside the label engine.
import type { PerspectiveCamera, Vector3 } from 'three';
import type { AppState } from '../app-state.ts';
import type { CurveName, LabelEngine } from './labels.ts';

/** Heights on the contour lines. */
export interface TopoLabels {
  /** Chooses their places anew where the ground has changed. */
  refresh(): void;
  draw(w: number, h: number, exag: number): void;
}

export interface TopoLabelsOptions {
  readonly canvas: HTMLCanvasElement;
  readonly labels: LabelEngine;
  readonly camera: PerspectiveCamera;
  /** The look point itself, not a copy. */
  getTarget(): Vector3;
  getScene(): AppState;
  isOn(): boolean;
  /** CSS pixels. */
  size(): readonly [w: number, h: number];
  pixelRatio(): number;
}

export const NO_TOPO_LABELS: TopoLabels = { refresh: () => {}, draw: () => {} };

/** Names outside the range's own list, read in tiles around the view. */
export interface RegionPlaces {
  /** Nothing is read before. */
  start(): void;
  update(): void;
  /** The range has changed. */
  relocate(): void;
}

/** What else stands on their canvas: the names that the last update placed upright. */
export type UprightNames = Pick<LabelEngine, 'drawn' | 'stalkPx' | 'hov' | 'poke'>;

/** Names of ranges and valleys along their crests. */
export interface RangePainter {
  draw(
    curves: readonly CurveName[],
    w: number,
    h: number,
    dark: boolean,
    upright?: UprightNames,
  ): void;
  advances(text: string, px: number): ArrayLike<number>;
}

/** Borders on the flat map; `d` is metres to the look point. */
export interface BorderLayer {
  draw(w: number, h: number, on: boolean, d: number): void;
}

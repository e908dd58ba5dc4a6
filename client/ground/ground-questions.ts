// What the rest of the map may ask of the ground under a point of the range's frame (x east, z south,
// metres). Heights are metres above the sea, never exaggerated. Nothing loaded or nothing drawn is
// NaN or null, never 0, and no question throws.
import type { Vector3Like } from 'three';
import type { AvyReadout, SpotTerrain } from './avy-layer.ts';

/** Metres above the sea, or NaN. */
export type HeightFunction = (x: number, z: number) => number;

/** In the world as drawn, its heights exaggerated. The direction may have any length. */
export interface GroundRay {
  readonly origin: Vector3Like;
  readonly direction: Vector3Like;
}

export interface GroundHit {
  readonly x: number;
  readonly z: number;
  readonly h: number;
}

export interface SlopeAspect {
  /** From level, 0 to 90. */
  readonly slope_deg: number;
  /** Where the slope faces, clockwise from north: 0 up to, but never, 360. */
  readonly aspect_deg: number;
}

export interface GroundQuestions {
  /** The nearest ground that the ray meets from above. */
  intersect(ray: GroundRay, exaggeration?: number): GroundHit | null;
  heightAt: HeightFunction;
  /** The drawn ground, for what is to lie on it. From afar its triangles cut off crests. */
  finestHeightAt: HeightFunction;
  /**
   * From the loaded heights, however coarse the mesh is that shows them: for heights that people are told. Cheap, so
   * also for walks along a line of sight.
   */
  sightHeightAt: HeightFunction;
  /** Spacing of the finest heights loaded there, in metres. */
  finestResAt(x: number, z: number): number;
  /** Spacing of the finest that there are. */
  availableResAt(x: number, z: number): number;
  /** Metres to either side over which the slope layer measures there. */
  slopeReachAt(x: number, z: number): number;
  /** Undefined where the caller is to work it out from the heights; null where there are none. */
  slopeAspectAt(x: number, z: number): SlopeAspect | null | undefined;
  /** The surface in the picture, with no other heights in its place. */
  drawnHeightAt: HeightFunction;
  /** Metres between the drawn mesh's vertices along its longer side, and along both. */
  drawnStepAt(x: number, z: number): number;
  drawnSpacingAt(x: number, z: number): readonly [eastWest: number, northSouth: number] | null;
  /** WorldCover class, 0 for none; -1 where the cell's grid is not held. */
  landcoverAt(x: number, z: number): number;
  /** Also for cells that hold no grid: asks for it and calls `loaded` when that read has ended. */
  landcoverAtAny(x: number, z: number, loaded?: () => void): number;
  /** `spot` is the terrain around the point: it answers where only coarse ground is drawn. */
  avalancheAt(x: number, z: number, spot?: SpotTerrain | null): AvyReadout | null;
}

/** 129 x 129 heights by rows from the north, whose edges the neighbours share. */
export interface HeightTile {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** Metres, NaN for no data. */
  readonly h: Float32Array;
  /** Metres between them. */
  readonly texelM: readonly [eastWest: number, northSouth: number];
}

/** The finest ground that the map can draw, wherever the camera looks. */
export interface FinestGround {
  /** Settles when it is known how fine it is where. */
  readonly ready: Promise<void>;
  /** The deepest level with heights at a tile's place; -1 for none, NaN until it is known. */
  levelAt(z: number, x: number, y: number): number;
  /** The tile, or the nearest coarser one that is there. Rejects when it could not be read. */
  read(z: number, x: number, y: number): Promise<HeightTile | null>;
}

/** What the cell store asks of the terrain scene that is bound to it. */
export interface DrawnGround
  extends Pick<
      GroundQuestions,
      'intersect' | 'heightAt' | 'finestHeightAt' | 'finestResAt' | 'drawnStepAt'
    >,
    Partial<
      Pick<
        GroundQuestions,
        | 'availableResAt'
        | 'sightHeightAt'
        | 'slopeReachAt'
        | 'slopeAspectAt'
        | 'drawnSpacingAt'
        | 'avalancheAt'
      >
    > {
  /** Moves when the drawn surface does, at most every 100 ms; the last change is always told. */
  readonly surfaceRevision: number;
  readonly finest?: FinestGround;
  /** The revision with which the surface last changed there; far cheaper than a height. */
  movedAt?(x: number, z: number): number;
}

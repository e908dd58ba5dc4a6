// What a terrain release says of itself. Levels run from 0, the whole world, to 18.
import type { Tile } from '../../geo/mercator.ts';

export interface CoverageQuestions {
  /** The regions' boxes, in degrees. */
  readonly rects: readonly {
    readonly w: number;
    readonly s: number;
    readonly e: number;
    readonly n: number;
  }[];
  /** The tile touches one of the release's regions. */
  intersectsRegion(z: number, x: number, y: number): boolean;
  /** The same, and its level exists. */
  exists(z: number, x: number, y: number): boolean;
  /** The deepest level with heights at the tile's place; -1 for a coarse tile outside all regions. */
  heightsLimit(z: number, x: number, y: number): number;
  /** There is a file for this very tile. */
  hasHeights(z: number, x: number, y: number): boolean;
  /** The tile itself or its deepest ancestor with heights. */
  heightsSource(z: number, x: number, y: number): Tile | null;
  /** All existing tiles of a level. */
  rootsAt(z: number): readonly (readonly [x: number, y: number])[];
  /** Deepest levels beyond 16, by level-16 tile "x_y". */
  readonly fine2: ReadonlyMap<string, number>;
}

/** Which tiles of the ground there are, and where they lie. */
export interface GroundTiles {
  readonly heightRoot: string;
  readonly cov: CoverageQuestions;
}

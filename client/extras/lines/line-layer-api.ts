// What every layer of lines is handed by the manager of the extras.
import type { PerspectiveCamera, Scene } from 'three';
import type { fetchVec } from '../../core/net/downloads.ts';
import type { Clock } from '../../core/runtime.ts';
import type { Frame } from '../../geo/frame.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';

/** The ground as lines use it. */
export type LineGround = Pick<
  CellStore,
  | 'finestHeightAt'
  | 'drawnStepAt'
  | 'sightHeightAt'
  | 'finestResAt'
  | 'slopeReachAt'
  | 'slopeAspectAt'
  | 'shared'
  | 'surface'
  | 'drawnRev'
>;

export interface LineLayerApi {
  readonly scene: Scene;
  readonly camera: PerspectiveCamera;
  readonly clock: Pick<Clock, 'after' | 'nextFrame' | 'ticksMs'>;
  /** Through the page's download queue unless given. */
  readonly read?: typeof fetchVec;
  /** The folder that holds `places/`, without a slash at its end. */
  readonly root: string;
  /** All three are null until a range is built. */
  ts(): LineGround | null;
  frame(): Frame | null;
  region(): RegionId | null;
  /** The look point in metres of the range's frame, and how far the camera is from it. */
  target(): { readonly x: number; readonly z: number };
  viewDist(): number;
  /** The view distances in metres where lines begin to fade, and where they are gone. */
  readonly fade: { readonly d0: number; readonly d1: number };
  poke(): void;
  /** Tells the reader that a layer has no lines to draw. */
  tellMissing(): void;
  /** The camera rests, and no ground is being planned. */
  still(): boolean;
  /** A layer owes a surface cut: the manager calls `cutSlice` in idle time until it is done. */
  cutNow(): void;
}

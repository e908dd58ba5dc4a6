// What every layer of signs and of lines is handed by the manager of the extras.
import type { PerspectiveCamera } from 'three';
import type { fetchVec } from '../core/net/downloads.ts';
import type { Clock } from '../core/runtime.ts';
import type { Frame } from '../geo/frame.ts';
import type { RegionId } from '../geo/regions.ts';

export interface LayerHost {
  readonly camera: PerspectiveCamera;
  readonly clock: Pick<Clock, 'after' | 'nextFrame' | 'ticksMs'>;
  /** Through the page's download queue unless given. */
  readonly read?: typeof fetchVec;
  /** The folder that holds `places/`, without a slash at its end. */
  readonly root: string;
  /** Both are null until a range is built. */
  frame(): Frame | null;
  region(): RegionId | null;
  /** The look point in metres of the range's frame, and how far the camera is from it. */
  target(): { readonly x: number; readonly z: number };
  viewDist(): number;
  /** The view distances in metres where a layer begins to fade, and where it is gone. */
  readonly fade: { readonly d0: number; readonly d1: number };
  poke(): void;
}

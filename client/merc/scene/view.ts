// A camera's view as the choice of nodes wants it.
import { Box3, type Frustum, type PerspectiveCamera } from 'three';
import type { MercView } from '../cut/cut.ts';
import type { SceneState } from './state.ts';

const scratch = new Box3();

/** `K`: CSS pixels a metre at a metre's distance. */
export function viewOf(
  s: SceneState,
  { position }: PerspectiveCamera,
  frustum: Frustum,
  K: number,
  exag: number,
  maxDist: number,
): MercView {
  return {
    cam: position.toArray(),
    K,
    exag,
    maxDist,
    toWorld: (lon, lat) => s.frame.toWorld(lon, lat),
    inFrustum({ min, max }) {
      scratch.min.fromArray(min);
      scratch.max.fromArray(max);
      return frustum.intersectsBox(scratch);
    },
    zRange: s.zRangeOf,
    rectOf: s.rectOf,
  };
}

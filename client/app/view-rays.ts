// Where a grid of rays across and down the window meets the ground: what lies between them is not what somebody
// looks at.
import { windowSize } from '../core/window-size.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { ShellContext } from './shell-context.ts';

export const COLUMNS = 8;
const ROWS = 6;

export interface SeenGround {
  /** Row by row from the top; null over the sky. */
  readonly rays: readonly (GroundHit | null)[];
  /** From the camera to each that met the ground. */
  readonly distancesM: readonly number[];
}

/** Rays are dear: the same answer stands for as long as the picture of the ground does. */
export function createViewRays({ S, map }: Pick<ShellContext, 'S' | 'map'>): () => SeenGround {
  let picture = '';
  let seen: SeenGround = { rays: [], distancesM: [] };
  return () => {
    const pose = Object.values(map.cameraPose());
    const [width, height] = windowSize();
    const now = [...pose, width, height, S.merc?.surfaceRevision].join();
    if (now === picture) return seen;
    picture = now;
    const rays = Array.from({ length: COLUMNS * ROWS }, (_, i) => {
      const [column, row] = [i % COLUMNS, Math.floor(i / COLUMNS)];
      return map.hitAt(((column + 0.5) / COLUMNS) * width, ((row + 0.5) / ROWS) * height);
    });
    const distancesM = rays.flatMap((hit) =>
      hit ? [map.distanceTo(hit.x, hit.h * S.exag, hit.z)] : [],
    );
    seen = { rays, distancesM };
    return seen;
  };
}

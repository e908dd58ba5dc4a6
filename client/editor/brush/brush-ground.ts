// The ground as the brush meets it: where the pointer touches it, how large the brush is there, and what hides it.
import type { TourEditorHost } from '../host.ts';
import { createDrawnGround, type GroundOnScreen, type GroundPoint } from '../map/drawn-ground.ts';

/** The brush's radius in CSS pixels, and its bounds on the ground in metres. */
export const BRUSH_PX = 62;
const RADIUS = { least: 25, most: 2000, unknown: 80 };
/** Metres to either side over which the ground's picture is taken as flat. */
const NEAR_M = 8;
/** Metres from a point towards the eye at which ground may stand before it, and by how much at least. */
const LOOKS_M = [12, 30, 70, 150, 320, 700];
const HIDING_M = 3;

export interface BrushGround extends GroundOnScreen {
  pick(x: number, y: number): GroundPoint | null;
  /** The brush's radius in metres there, and how a move on the screen shows on the ground. */
  local(at: GroundPoint): {
    readonly radius: number;
    /** Null where the ground is seen edge on. */
    readonly toGround: ((dx: number, dy: number) => GroundPoint) | null;
  };
  isHidden(at: GroundPoint): boolean;
}

export function createBrushGround(
  host: Pick<TourEditorHost, 'camera' | 'canvas' | 'exag' | 'pick' | 'ts'>,
): BrushGround {
  const { heightAt, toScreen } = createDrawnGround(host);

  return {
    heightAt,
    toScreen,

    pick(x, y) {
      const hit = host.pick(x, y);
      return hit && [hit.x, hit.z];
    },

    local([x, z]) {
      const [at, east, south] = [
        toScreen([x, z]),
        toScreen([x + NEAR_M, z]),
        toScreen([x, z + NEAR_M]),
      ];
      if (!at || !east || !south) return { radius: RADIUS.unknown, toGround: null };
      const [a, c] = [(east[0] - at[0]) / NEAR_M, (east[1] - at[1]) / NEAR_M];
      const [b, d] = [(south[0] - at[0]) / NEAR_M, (south[1] - at[1]) / NEAR_M];
      const squares = a * a + b * b + c * c + d * d;
      const det = a * d - b * c;
      // The least foreshortened direction: the larger singular value of the picture's change with the ground.
      const pxPerM = Math.sqrt((squares + Math.sqrt(Math.max(0, squares ** 2 - 4 * det ** 2))) / 2);
      const radius = Math.min(
        RADIUS.most,
        Math.max(RADIUS.least, BRUSH_PX / Math.max(1e-6, pxPerM)),
      );
      const toGround =
        Math.abs(det) > 1e-9
          ? (dx: number, dy: number): GroundPoint => [
              (d * dx - b * dy) / det,
              (a * dy - c * dx) / det,
            ]
          : null;
      return { radius, toGround };
    },

    isHidden([x, z]) {
      const exag = host.exag();
      const y = heightAt(x, z) * exag;
      if (!Number.isFinite(y)) return true;
      const eye = host.camera.position;
      const [dx, dy, dz] = [eye.x - x, eye.y - y, eye.z - z];
      const far = Math.hypot(dx, dy, dz);
      return LOOKS_M.some((metres) => {
        const t = metres / far;
        const ground = heightAt(x + dx * t, z + dz * t) * exag;
        return t < 1 && ground - (y + dy * t) > HIDING_M;
      });
    },
  };
}

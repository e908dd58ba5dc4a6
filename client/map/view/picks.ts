// From the screen to the ground and back. Screen positions are CSS pixels of the window, which the map
// fills.
import { Vector2, Vector3 } from 'three';
import { curve, facesCamera } from '../../geo/globe-bend.ts';
import type { MapContext } from '../map-context.ts';

/** Share of a ray's length; one that falls less meets the horizon before the ground. */
const LEAST_FALL = 1e-4;

/** Corners and middles of the edges, in device coordinates. */
const RIM = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
] as const;

type PickShare = Pick<
  MapContext,
  | 'aimRay'
  | 'pickAimed'
  | 'pickGround'
  | 'hitAt'
  | 'screenRay'
  | 'labelScreen'
  | 'groundFootprint'
  | 'pickPoints'
>;

/**
 * The picks share one raycaster and one scratch vector. Each aim replaces the ray before it, so
 * nothing here may hold on to the ray across calls.
 */
export function createPicks(ctx: MapContext): PickShare {
  const { camera, controls, raycaster } = ctx;
  const { S } = ctx.env;
  const onScreen = new Vector2();
  const scratch = new Vector3();

  function aimRay(x: number, y: number): void {
    // Pixels become device coordinates from -1 to 1, with y turned over: in a window 800 wide, x =
    // 600 gives 0.5, and y = 0 gives 1, the top.
    onScreen.set((2 * x) / innerWidth - 1, 1 - (2 * y) / innerHeight);
    raycaster.setFromCamera(onScreen, camera);
  }

  const pickGround: PickShare['pickGround'] = (ray) => S.ts?.intersect(ray, S.exag) ?? null;

  return {
    aimRay,
    pickGround,
    // Takes the ray as the last aim left it, so aimRay has to come first.
    pickAimed: () => pickGround(raycaster.ray),

    hitAt(x, y) {
      if (!S.ts) return null;
      aimRay(x, y);
      return ctx.groundHit(raycaster.ray);
    },

    screenRay(x, y) {
      aimRay(x, y);
      const { origin, direction } = raycaster.ray;
      // Copied into arrays, so the answer outlives the next aim.
      return { origin: origin.toArray(), dir: direction.toArray() };
    },

    labelScreen(places) {
      const { frame, bend, exag } = S;
      // One entry per place even without a frame, so that results still match the places by index.
      if (!frame) return places.map(() => [Number.NaN, Number.NaN, false]);
      return places.map(([lon, lat, h = 0]) => {
        const [x, z] = frame.toWorld(lon, lat);
        scratch.set(x, h * exag, z);
        // Has to come before project, which overwrites the world position in scratch with device
        // coordinates.
        if (!facesCamera(bend, curve(bend, scratch), camera.position)) {
          return [Number.NaN, Number.NaN, false];
        }
        scratch.project(camera);
        const sx = ((scratch.x + 1) / 2) * innerWidth;
        const sy = ((1 - scratch.y) / 2) * innerHeight;
        const isInside = sx >= 0 && sy >= 0 && sx <= innerWidth && sy <= innerHeight;
        // Depth above 1 lies past the far plane or behind the camera, where x and y can still fall
        // inside the window. A place off the screen keeps its coordinates and is only marked as
        // not visible.
        return [sx, sy, scratch.z <= 1 && isInside];
      });
    },

    // Follows rays through the screen's rim down to a level plane at the target's height and boxes
    // in where they land. The terrain itself is not asked. One ray that hardly falls makes the
    // whole answer null, as the view then has no near end.
    groundFootprint() {
      const box = { x0: Infinity, z0: Infinity, x1: -Infinity, z1: -Infinity };
      const { position } = camera;
      for (const [across, up] of RIM) {
        scratch.set(across, up, 0.5).unproject(camera).sub(position).normalize();
        if (scratch.y > -LEAST_FALL) return null;
        // The direction has length 1, so this is in metres: 1000 m above the target with a fall of
        // 0.5 gives 2000 m along the ray.
        const way = (controls.target.y - position.y) / scratch.y;
        const [x, z] = [position.x + scratch.x * way, position.z + scratch.z * way];
        box.x0 = Math.min(box.x0, x);
        box.z0 = Math.min(box.z0, z);
        box.x1 = Math.max(box.x1, x);
        box.z1 = Math.max(box.z1, z);
      }
      return box;
    },

    pickPoints: (layer, x, y, radius) => layer.pick(camera, x, y, innerWidth, innerHeight, radius),
  };
}

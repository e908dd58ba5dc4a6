// Distances are measured to the look point: the scale's, the address's, and those that decide what is
// loaded and how flat the map lies. Pans, turns and zooms carry it off the ground that it stands for. When
// the hand lets go it is put back, along the view's middle ray, so that the picture stays as it is.
import { Vector3 } from 'three';
import type { WorldCorners } from '../../geo/rectangles.ts';
import { CAM_FAR_D0, CAM_FLAT_D0, CAM_FLAT_D1 } from '../../geo/view-ramps.ts';
import type { GroundRay } from '../../ground/ground-questions.ts';
import type { MapContext } from '../map-context.ts';

/** Over a ridge the view may suddenly reach far: what is loaded for it grows by steps. */
const MOST_GROWTH = 2;
/** Metres; nobody sees a look point that is so much off. */
const UNSEEN_M = 0.01;

/**
 * How far from the camera the look point comes to lie, from `d`, with the ground `toGround` away, where a hand had left it
 * at `from`: metres. A landscape stays one, and so does the flat map. Between the two, and from where the map turns into
 * the overview, each distance has a picture of its own.
 */
function settledDistance(d: number, toGround: number, least: number, from: number): number {
  if (d < CAM_FLAT_D0) {
    return Math.max(least, Math.min(toGround, MOST_GROWTH * from, CAM_FLAT_D0 - 1));
  }
  if (d < CAM_FLAT_D1 || d > CAM_FAR_D0) return d;
  return Math.min(CAM_FAR_D0, Math.max(CAM_FLAT_D1, toGround));
}

/** From where to where a ray runs between two sides of the box. One along them never leaves. */
const between = (from: number, to: number, at: number, step: number): [number, number] => {
  if (step === 0) return [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
  const ways = [(from - at) / step, (to - at) / step] as const;
  return [Math.min(...ways), Math.max(...ways)];
};

/**
 * The same way, but to a point over the box, where the look point is at `d` already: all are metres from
 * `origin`.
 */
function wayOver(
  [west, north, east, south]: WorldCorners,
  { origin, direction }: GroundRay,
  wayM: number,
  d: number,
) {
  const [entersX, leavesX] = between(west, east, origin.x, direction.x);
  const [entersZ, leavesZ] = between(north, south, origin.z, direction.z);
  const enters = Math.min(d, Math.max(entersX, entersZ));
  const leaves = Math.max(d, Math.min(leavesX, leavesZ));
  return Math.max(enters, Math.min(wayM, leaves));
}

export function createLookPoint(ctx: MapContext): Pick<MapContext, 'settleLook'> {
  const { camera, controls, env } = ctx;
  const way = new Vector3();
  const ground = new Vector3();

  return {
    settleLook(fromM = ctx.viewDistance()) {
      const { S } = env;
      // A follower would slide it back to its user, and the camera with it.
      if (ctx.fly || S.bend || env.follow.isTracking()) return;
      ctx.lift = 0; // owed to a look point that lay elsewhere
      const { position } = camera;
      const d = ctx.viewDistance();
      way.subVectors(controls.target, position).divideScalar(d);
      const ray = { origin: position, direction: way };
      const hit = ctx.groundHit(ray);
      if (!hit && controls.target.y >= 0) return;
      // Ground that is yet to come lies above the sea: the look point waits there, and is lifted with it.
      if (hit) ground.set(hit.x, hit.h * S.exag, hit.z);
      else ground.copy(position).addScaledVector(way, -position.y / way.y);
      const toGround = position.distanceTo(ground);
      // Beyond the box the next move would bring it back with a jump. From above it is never far out.
      const limits = d < CAM_FLAT_D0 ? ctx.lookBox() : null;
      const reached = limits ? wayOver(limits, ray, toGround, d) : toGround;
      const to = settledDistance(d, reached, controls.minDistance, fromM);
      if (hit) ctx.lookExag = S.exag;
      else if (to === toGround) ctx.lookExag = 0;
      if (Math.abs(to - d) < UNSEEN_M) return;
      controls.target.copy(position).addScaledVector(way, to);
      ctx.takePose();
      ctx.poke();
    },
  };
}

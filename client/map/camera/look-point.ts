// Distances are measured to the look point: the scale's, the address's, and those that decide what is
// loaded and how flat the map lies. Pans, turns and zooms carry it off the ground that it stands for. When
// the hand lets go it is put back, along the view's middle ray, so that the picture stays as it is.
import { Vector3 } from 'three';
import { CAM_FAR_D0, CAM_FLAT_D0, CAM_FLAT_D1 } from '../../geo/view-ramps.ts';
import type { MapContext } from '../map-context.ts';

/** Over a ridge the view may suddenly reach far: what is loaded for it grows by steps. */
const MOST_GROWTH = 2;
/** Metres; nobody sees a look point that is so much off. */
const UNSEEN_M = 0.01;

/**
 * How far from the camera the look point comes to lie, from `d`, with the ground `toGround` away: metres.
 * A landscape stays one, and so does the flat map. Between the two, and from where the map turns into the
 * overview, each distance has a picture of its own.
 */
export function settledDistance(d: number, toGround: number, least: number): number {
  if (d < CAM_FLAT_D0) {
    return Math.max(least, Math.min(toGround, MOST_GROWTH * d, CAM_FLAT_D0 - 1));
  }
  if (d < CAM_FLAT_D1 || d > CAM_FAR_D0) return d;
  return Math.min(CAM_FAR_D0, Math.max(CAM_FLAT_D1, toGround));
}

export function createLookPoint(ctx: MapContext): Pick<MapContext, 'settleLook'> {
  const { camera, controls, env } = ctx;
  const way = new Vector3();
  const ground = new Vector3();

  return {
    settleLook() {
      const { S } = env;
      if (ctx.fly || S.bend) return;
      const { position } = camera;
      const d = ctx.viewDistance();
      way.subVectors(controls.target, position).divideScalar(d);
      const hit = ctx.groundHit({ origin: position, direction: way });
      if (!hit) return;
      ground.set(hit.x, hit.h * S.exag, hit.z);
      const to = settledDistance(d, position.distanceTo(ground), controls.minDistance);
      ctx.lookExag = S.exag; // or relief that it missed would lift it on the next frame
      if (Math.abs(to - d) < UNSEEN_M) return;
      controls.target.copy(position).addScaledVector(way, to);
      controls.update();
      ctx.poke();
    },
  };
}

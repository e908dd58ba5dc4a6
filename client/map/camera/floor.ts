// The camera stays above the ground and above its look point, whatever moved it. What it was pushed up
// over a ridge it gives back behind it.
import { isBeyondGround } from '../gestures/range-ground.ts';
import type { MapContext } from '../map-context.ts';

/** Metres above the drawn ground. */
export const CLEAR = 25;
/** Of `lift`, a step. */
const GIVE_BACK_SHARE = 0.05;
const LEAST_LIFT_M = 0.01;

export function createFloor(
  ctx: MapContext,
): Pick<MapContext, 'lift' | 'cameraGroundAt' | 'keepAboveGround'> {
  const { camera, controls } = ctx;
  const { S } = ctx.env;

  function cameraGroundAt(x: number, z: number): number {
    const heightM = S.ts?.heightAt(x, z) ?? Number.NaN;
    if (!Number.isNaN(heightM) || !isBeyondGround(S, x, z)) return heightM;
    return S.ov?.terrain.heightAt(x, z) ?? heightM;
  }

  function floorM(): number {
    const { position } = camera;
    const { target } = controls;
    let ground = cameraGroundAt(position.x, position.z);
    if (Number.isNaN(ground)) ground = cameraGroundAt(target.x, target.z);
    return (ground || 0) * S.exag + CLEAR; // not loaded, it lies above the sea
  }

  function riseBy(metres: number): boolean {
    if (metres === 0) return false;
    camera.position.y += metres;
    // A view that a hand draws up a slope would else end up looking straight down.
    if (ctx.isPanning() || ctx.isGliding()) controls.target.y += metres;
    camera.lookAt(controls.target);
    return true;
  }

  return {
    lift: 0,
    cameraGroundAt,

    keepAboveGround() {
      const aboveM = camera.position.y - floorM();
      if (aboveM < 0) {
        ctx.lift -= aboveM;
        return riseBy(-aboveM);
      }
      if (ctx.lift <= 0) return false;
      const back = Math.min(aboveM, GIVE_BACK_SHARE * ctx.lift);
      ctx.lift -= back;
      if (ctx.lift < LEAST_LIFT_M) ctx.lift = 0;
      return riseBy(-back);
    },
  };
}

// The one place where a pose is taken over, whatever made it: hands, flights, links or the page.
import { MathUtils } from 'three';
import type { WorldCorners } from '../../geo/rectangles.ts';
import { groundBox } from '../gestures/range-ground.ts';
import type { MapContext } from '../map-context.ts';

const { clamp } = MathUtils;

export function createPoseTaking(ctx: MapContext): Pick<MapContext, 'takePose' | 'lookBox'> {
  const { camera, controls, env } = ctx;
  const last = { position: camera.position.clone(), target: controls.target.clone() };
  let boxOf: unknown[] = [];
  let box: WorldCorners | null = null;

  function lookBox(): WorldCorners | null {
    const { frame, region, merc, globe } = env.S;
    const cov = merc?.cov;
    if (globe || !frame || !region || !cov) return null;
    if (boxOf[0] !== frame || boxOf[1] !== cov) {
      boxOf = [frame, cov];
      box = groundBox(frame, region, cov);
    }
    return box;
  }

  return {
    lookBox,

    takePose() {
      const { position } = camera;
      const { target } = controls;
      // One such number would spread to the relief and the address, and nothing would lead back.
      if (!Number.isFinite(position.distanceTo(target))) {
        position.copy(last.position);
        target.copy(last.target);
      }
      const limits = lookBox();
      if (limits) {
        const [west, north, east, south] = limits;
        const { x, z } = target;
        target.x = clamp(x, west, east);
        target.z = clamp(z, north, south);
        position.x += target.x - x;
        position.z += target.z - z;
      }
      last.position.copy(position);
      last.target.copy(target);
      return controls.update();
    },
  };
}

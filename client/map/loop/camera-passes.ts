// When a moving camera starts field-plan passes, and the last one once it rests.
import { afterQuiet, putOff } from '../../core/after-quiet.ts';
import type { MapContext } from '../map-context.ts';

/** A pass runs at once when the last one is older than this; else one follows the last change. */
const EVERY_MS = 450;
const AFTER_MS = 180;
const REST_MS = 200;
const STILL_MOVING_MS = 120;

export function createCameraPasses(
  ctx: MapContext,
): Pick<MapContext, 'scheduleCameraLOD' | 'armRestPass' | 'lodTimer' | 'lodLast'> {
  const { runtime } = ctx.env;

  function pass(): void {
    ctx.lodLast = runtime.ticksMs();
    void ctx.updateLOD();
  }

  const passLater = afterQuiet(runtime, AFTER_MS, () => {
    ctx.lodTimer = null;
    pass();
  });

  const restAfter = putOff(runtime, () => {
    // The pass that follows the camera's last change is one at rest already.
    if (ctx.lodTimer) return;
    if (ctx.camMoving()) restAfter(STILL_MOVING_MS);
    else void ctx.updateLOD();
  });

  return {
    lodTimer: null,
    lodLast: Number.NEGATIVE_INFINITY,

    scheduleCameraLOD() {
      // A flight to a pose plans its own passes.
      if (ctx.fly && !ctx.fly.arc) return;
      // Between the frames of a slow device, a far view's plan takes longer: given up each time, none would end.
      if (ctx.isPlanning || runtime.ticksMs() - ctx.lodLast <= EVERY_MS) {
        ctx.lodTimer = passLater();
        return;
      }
      ctx.lodTimer?.();
      ctx.lodTimer = null;
      pass();
    },

    armRestPass: () => void restAfter(REST_MS),
  };
}

// A flight may end where no ground is loaded yet, or only its coarse heights: how high it ends is a guess
// then. The look point settles onto the ground as that comes, until somebody takes the view elsewhere.
import { easeShare } from '../gestures/ease.ts';
import type { MapContext } from '../map-context.ts';

const TAU_MS = 200;
/** Share of the view distance by which nobody sees a place off the ground. */
const UNSEEN = 1e-3;
/** Metres. */
const ELSEWHERE_M = 1;

export interface Settling {
  /** The place that the view is to stand on, in the range's frame; null for a height that was asked for. */
  place: { readonly x: number; readonly z: number } | null;
  /** Before the flight's own step. True when it moved the camera. */
  step(now: number): boolean;
}

/** `exagAtEnd` is what the heights of a flight's end stand for. */
export function createSettling(ctx: MapContext, exagAtEnd: () => number): Settling {
  const { camera, controls } = ctx;
  let lastMs = 0;
  return {
    place: null,
    step(now) {
      const sinceMs = Math.max(0, now - lastMs);
      lastMs = now;
      const { fly } = ctx;
      if (!this.place || fly?.arc) return false;
      const { x, z } = this.place;
      const [from, look] = fly ? [fly.p1, fly.t1] : [camera.position, controls.target];
      if (Math.hypot(look.x - x, look.z - z) > ELSEWHERE_M) {
        this.place = null;
        return false;
      }
      const groundM = ctx.cameraGroundAt(x, z) * (fly ? exagAtEnd() : ctx.lookExag);
      const offM = groundM - look.y;
      const isOff = Math.abs(offM) > UNSEEN * from.distanceTo(look);
      if (!isOff) return false; // as is ground that is not there: NaN
      const riseM = offM * easeShare(sinceMs, TAU_MS);
      from.y += riseM;
      look.y += riseM;
      return fly === null;
    },
  };
}

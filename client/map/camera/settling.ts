// A flight may end where no ground is loaded yet, or only its coarse heights: how high it ends is a guess
// then. The look point settles onto the ground as that comes, until somebody takes the view elsewhere.
import { frameShares } from '../../geo/ease.ts';
import type { MapContext } from '../map-context.ts';

const TAU_MS = 200;
const LONGEST_MS = 50;
/** Share of the view distance by which nobody sees a place off the ground. */
const UNSEEN = 1e-3;
/** Metres across the map, and the share of the view distance, by which only a hand moves the view. */
const ELSEWHERE_M = 1;
const ZOOMED = 0.02;

export interface Settling {
  /** The view that is to stand on the ground there; null for a height that was asked for. */
  goal: { readonly x: number; readonly z: number; readonly dist: number } | null;
  /** Before the flight's own step. True when it moved the camera. */
  step(now: number): boolean;
}

/** `exagAtEnd` is what the heights of a flight's end stand for. */
export function createSettling(ctx: MapContext, exagAtEnd: () => number): Settling {
  const { camera, controls } = ctx;
  const shareOf = frameShares(TAU_MS, LONGEST_MS);
  return {
    goal: null,
    step(now) {
      const share = ctx.env.REDUCED ? 1 : shareOf(now);
      const { fly } = ctx;
      if (!this.goal || fly?.arc) return false;
      const { x, z, dist } = this.goal;
      const [from, look] = fly ? [fly.p1, fly.t1] : [camera.position, controls.target];
      const isTaken =
        ctx.isDragging() ||
        Math.hypot(look.x - x, look.z - z) > ELSEWHERE_M ||
        Math.abs(from.distanceTo(look) - dist) > ZOOMED * dist;
      if (isTaken) {
        this.goal = null;
        return false;
      }
      const groundM = ctx.cameraGroundAt(x, z) * (fly ? exagAtEnd() : ctx.lookExag);
      const offM = groundM - look.y;
      const isOff = Math.abs(offM) > UNSEEN * dist;
      if (!isOff) return false; // as is ground that is not there: NaN
      const riseM = share * offM;
      from.y += riseM;
      look.y += riseM;
      return fly === null;
    },
  };
}

// What every gesture has at hand: the camera, the ground under a point of the screen, and the end of a
// move.
import { Plane, type Ray, Raycaster, Vector2, Vector3 } from 'three';
import { cameraRamps } from '../../geo/view-ramps.ts';
import { CLEAR } from '../camera/floor.ts';
import type { MapEnv } from '../env.ts';
import type { MapContext } from '../map-context.ts';
import { type Rig, raise, tilt } from './camera-moves.ts';
import { drawIn, reachM } from './held-ground.ts';

export type GestureMap = Pick<
  MapContext,
  | 'camera'
  | 'controls'
  | 'canvas'
  | 'groundHit'
  | 'cameraGroundAt'
  | 'poke'
  | 'updateLOD'
  | 'userJump'
  | 'settleLook'
  | 'takePose'
  | 'letGo'
  | 'settleRelief'
  | 'keepTilt'
  | 'fly'
  | 'lift'
  | 'lookExag'
> & { readonly env: Pick<MapEnv, 'S' | 'runtime' | 'REDUCED'> };

/** Metres above the ground: a little more than the map's own floor, which so has nothing to mend. */
const CLEARANCE_M = CLEAR + 3;

const UP = new Vector3(0, 1, 0);
const level = new Plane(UP);

export interface Hand extends Rig {
  readonly map: GestureMap;
  /** CSS pixels of the window. */
  readonly bounds: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;
  /** From the camera through the point that was aimed at last. */
  readonly ray: Ray;
  /** At a point of the window. */
  aim(x: number, y: number): Ray;
  /** From -1 to 1 across the canvas, y up. */
  inView(x: number, y: number, out: Vector2): Vector2;
  /** The ground that shows there; puts it into `out`, in the world as drawn. */
  groundIn(view: Vector2, out: Vector3): boolean;
  /** The same, or else where the view meets the look point's height within reach. */
  groundOrLevel(x: number, y: number, out: Vector3): boolean;
  /** Metres that a camera there must rise to keep clear of the ground; 0 for none. */
  riseAt(position: Vector3): number;
  /** Camera and look point rise clear of the ground. */
  keepClear(): void;
  /** Whether the hand decides how the view is tilted: not on the flat map. */
  isTiltFree(): boolean;
  /** Radians away from straight down, about the look point or another one; answers whether that moved anything. */
  tilt(rad: number, centre?: Vector3): boolean;
  /**
   * After a move. One turn of the wheel may leave the mountains for the flat map, and its distance has to be
   * right by then: a zoom does not wait with the look point until the hand lets go.
   */
  commit(hasZoomed?: boolean): void;
  /** So far. */
  readonly moves: number;
  /** Ends a flight. */
  interrupt(): void;
}

export function createHand(map: GestureMap): Hand {
  const { camera, controls, canvas } = map;
  const { S } = map.env;
  const raycaster = new Raycaster();
  const { ray } = raycaster;
  const onScreen = new Vector2();
  let moves = 0;
  // Read when it may have changed: a question of layout in each move of a finger costs frames.
  let bounds: DOMRect | undefined;
  const measure = () => {
    bounds = undefined;
  };
  window.addEventListener('resize', measure);
  window.addEventListener('orientationchange', measure);
  window.visualViewport?.addEventListener('resize', measure);
  canvas.addEventListener('pointerdown', measure, { capture: true, passive: true });

  function aimIn(view: Vector2): Ray {
    camera.updateMatrixWorld(); // it may have moved since the last frame
    raycaster.setFromCamera(view, camera);
    return ray;
  }

  const hand: Hand = {
    map,
    camera,
    controls,
    ray,
    get bounds() {
      bounds ??= canvas.getBoundingClientRect();
      return bounds;
    },
    get moves() {
      return moves;
    },

    inView(x, y, out) {
      const { left, top, width, height } = hand.bounds;
      return out.set((2 * (x - left)) / width - 1, 1 - (2 * (y - top)) / height);
    },

    aim: (x, y) => aimIn(hand.inView(x, y, onScreen)),

    groundIn(view, out) {
      aimIn(view);
      const hit = map.groundHit(ray);
      if (hit) out.set(hit.x, hit.h * S.exag, hit.z);
      return hit !== null;
    },

    groundOrLevel(x, y, out) {
      if (hand.groundIn(hand.inView(x, y, onScreen), out)) {
        drawIn(hand, out);
        return true;
      }
      level.constant = -controls.target.y;
      return ray.intersectPlane(level, out) !== null && out.distanceTo(ray.origin) <= reachM(hand);
    },

    riseAt({ x, y, z }) {
      const rise = map.cameraGroundAt(x, z) * S.exag + CLEARANCE_M - y;
      return Math.max(0, rise || 0); // no heights there: NaN
    },

    keepClear: () => raise(hand, hand.riseAt(camera.position)),

    isTiltFree: () => cameraRamps(camera.position.distanceTo(controls.target)).tiltFree,

    tilt(rad, centre) {
      if (!tilt(hand, rad, centre)) return false;
      if (hand.isTiltFree()) map.keepTilt(); // or the map that lies down would take back each small step
      return true;
    },

    commit(hasZoomed = false) {
      moves++;
      map.takePose();
      map.poke();
      if (hasZoomed) map.settleLook();
    },

    interrupt() {
      if (!map.fly) return;
      map.fly = null;
      void map.updateLOD();
    },
  };
  return hand;
}

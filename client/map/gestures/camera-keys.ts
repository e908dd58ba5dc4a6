// The camera by keyboard: steps and zooms at once, turns and tilts eased.
import { MathUtils, Vector3 } from 'three';
import { easeShare } from '../../geo/ease.ts';
import type { CameraAction } from '../map-handle.ts';
import { dolly, shift, yaw } from './camera-moves.ts';
import { createChain, LONGEST_MS } from './ease.ts';
import type { Hand } from './hand.ts';

const TAU_MS = 55;
/** Radians; the rest is turned at once. */
const AT_ONCE = 0.002;
const YAW = MathUtils.degToRad(15);
const TILT = MathUtils.degToRad(6);
/** Of the distance to the look point, and metres at least. */
const PAN_SHARE = 0.08;
const LEAST_PAN_M = 25;

export interface CameraKeys {
  camKey(action: CameraAction): boolean;
  captureHome(): void;
}

/** `takeOver` ends what else still moves the camera. */
export function createCameraKeys(hand: Hand, takeOver: () => void): CameraKeys {
  const { camera, controls, map } = hand;
  // Radians still to be turned. Presses add up while the chain runs: two quick ones make one ease
  // of 30 degrees, and a left and a right cancel out.
  const owed = { yaw: 0, tilt: 0 };
  const way = new Vector3();
  let home: { readonly camera: Vector3; readonly target: Vector3 } | null = null;

  // Takes this frame's part off what is owed. The last bit goes whole, so that exactly 0 is left
  // and the chain can end; shares alone would only come nearer to it.
  function take(angle: 'yaw' | 'tilt', share: number): number {
    const all = owed[angle];
    const part = Math.abs(all) < AT_ONCE ? all : all * share;
    owed[angle] -= part;
    return part;
  }

  const run = createChain(map.env.runtime, (sinceMs) => {
    const share = easeShare(sinceMs, TAU_MS, LONGEST_MS);
    const hasTurned = yaw(hand, take('yaw', share));
    // What was taken is gone even when the tilt stands at its limit and nothing moves; if it
    // stayed owed, the chain would run on.
    const hasTilted = hand.tilt(take('tilt', share));
    if (hasTurned || hasTilted) hand.commit();
    return owed.yaw !== 0 || owed.tilt !== 0;
  });

  function ease(angle: 'yaw' | 'tilt', rad: number): boolean {
    owed[angle] += rad;
    run();
    return true;
  }

  function zoom(factor: number): boolean {
    const hasMoved = dolly(hand, factor);
    if (hasMoved) hand.commit(true);
    return hasMoved;
  }

  function pan(forward: number, right: number): boolean {
    // From 1000 m off a step is 80 m; closer than 312.5 m it is 25 m.
    const metres = Math.max(LEAST_PAN_M, PAN_SHARE * camera.position.distanceTo(controls.target));
    const { x, z } = way.subVectors(controls.target, camera.position);
    const ahead = Math.hypot(x, z);
    // Straight down the view has no level direction, so north counts as ahead: z runs south, and a
    // step to the right then goes east.
    const [east, south] = ahead > 1e-6 ? [x / ahead, z / ahead] : [0, -1];
    way.set(forward * east - right * south, 0, forward * south + right * east);
    shift(hand, way, metres);
    // The ground may be higher here, and the camera has to rise before `commit` takes the pose.
    hand.keepClear();
    hand.commit();
    return true;
  }

  function reset(): boolean {
    if (!home) return false;
    map.settleRelief(home.camera.distanceTo(home.target));
    map.lift = 0;
    camera.position.copy(home.camera);
    controls.target.copy(home.target);
    hand.commit();
    map.letGo();
    return true;
  }

  const actions: Readonly<Record<CameraAction, () => boolean>> = {
    'pan-forward': () => pan(1, 0),
    'pan-back': () => pan(-1, 0),
    'pan-left': () => pan(0, -1),
    'pan-right': () => pan(0, 1),
    'yaw-left': () => ease('yaw', YAW),
    'yaw-right': () => ease('yaw', -YAW),
    'tilt-up': () => ease('tilt', TILT),
    'tilt-down': () => ease('tilt', -TILT),
    'zoom-in': () => zoom(0.82),
    'zoom-out': () => zoom(1.22),
    reset,
  };

  return {
    camKey(action) {
      takeOver();
      return actions[action]();
    },
    captureHome() {
      // Copies, since the moves change both vectors in place and home would wander along with
      // them.
      home = { camera: camera.position.clone(), target: controls.target.clone() };
    },
  };
}

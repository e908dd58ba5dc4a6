// Ground that is held by a pointer, or by the middle of two fingers: it stays under them while camera and
// look point slide level over the map.
import { Vector3 } from 'three';
import { type Rig, shift } from './camera-moves.ts';
import type { Hand } from './hand.ts';

export interface HeldGround {
  /** In the world as drawn. */
  readonly at: Vector3;
  /** Metres above the sea, NaN for a press on the sky. */
  readonly heightM: number;
}

/**
 * View distances from the camera. Near the horizon a pixel is many kilometres: whatever a hand does with ground
 * farther off, it does as if that lay here.
 */
const REACH = 3;
export const reachM = ({ camera, controls }: Rig): number =>
  REACH * camera.position.distanceTo(controls.target);

const under = new Vector3();
const way = new Vector3();

/** Draws a point in toward the camera, until it is no farther off. */
export const drawIn = (rig: Rig, point: Vector3, mostM = reachM(rig)): Vector3 =>
  point.sub(rig.camera.position).clampLength(0, mostM).add(rig.camera.position);

/** Puts the ground under a point of the screen into `under`, taken as level at the height of `y`. */
function aimAt(hand: Hand, x: number, y: number, levelM: number): boolean {
  const { map } = hand;
  const { origin, direction } = hand.aim(x, y);
  const level = Math.hypot(direction.x, direction.z);
  let awayM: number;
  if (map.env.S.bend) {
    const hit = map.groundHit(hand.ray);
    if (!hit) return false; // space, beside the globe
    way.set(hit.x - origin.x, 0, hit.z - origin.z);
    awayM = way.length();
  } else {
    const steps = (levelM - origin.y) / direction.y;
    way.set(direction.x, 0, direction.z);
    awayM = steps > 0 ? steps * level : Number.POSITIVE_INFINITY; // else it looks past it, at the sky
  }
  under.copy(origin).addScaledVector(way.normalize(), Math.min(awayM, reachM(hand)));
  return true;
}

/** Null where there is nothing to hold. */
export function grabGround(hand: Hand, x: number, y: number): HeldGround | null {
  hand.aim(x, y);
  const { S } = hand.map.env;
  const hit = hand.map.groundHit(hand.ray);
  const levelM = hit ? hit.h * S.exag : hand.controls.target.y;
  if (!aimAt(hand, x, y, levelM)) return null;
  return { at: under.clone().setY(levelM), heightM: hit?.h ?? Number.NaN };
}

/** Brings it under a point of the screen. False when that shows no ground. */
export function dragGround(hand: Hand, { at, heightM }: HeldGround, x: number, y: number): boolean {
  if (!Number.isNaN(heightM)) at.y = heightM * hand.map.env.S.exag;
  if (!aimAt(hand, x, y, at.y)) return false;
  shift(hand, way.subVectors(at, under).setY(0), 1);
  return true;
}

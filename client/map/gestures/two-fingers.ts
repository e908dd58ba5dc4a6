// Two fingers on the map. Both up or down alike: the view tilts, and does nothing else. In any other way
// they hold the ground between them, for a pinch, a twist and a pan at once.
import { MathUtils } from 'three';
import { shortWay } from '../camera/angles.ts';
import { scaleAbout, turnAbout } from './camera-moves.ts';
import type { Hand } from './hand.ts';
import { dragGround, grabGround, type HeldGround } from './held-ground.ts';

const { clamp } = MathUtils;

/** CSS pixels of the window. */
export interface Finger {
  readonly x: number;
  readonly y: number;
}

export type PairAim = 'tilt' | 'hold';

/** Pixels that a finger moves before it tells what the two are up to. */
const BEGUN_PX = 10;
/** Fingers that move alike differ by no more than this share of their way. */
const ALIKE = 0.6;
/** Radians: fingers that pinch or drift turn a little against each other. */
const LEAST_TWIST = MathUtils.degToRad(10);

/** What a pair is up to, by how far each finger has moved; null while that is open. */
export function aimOf(a: Finger, b: Finger): PairAim | null {
  const farthest = Math.max(Math.hypot(a.x, a.y), Math.hypot(b.x, b.y));
  if (farthest < BEGUN_PX) return null;
  const isAlike = Math.hypot(a.x - b.x, a.y - b.y) <= ALIKE * farthest;
  return isAlike && Math.abs(a.y + b.y) > Math.abs(a.x + b.x) ? 'tilt' : 'hold';
}

/** Whether a pair twists, after so many radians: one that mostly pinches does not. */
export const isTwist = (rad: number, spacingPx: number, pinchedPx: number): boolean =>
  Math.abs(rad) > LEAST_TWIST && Math.abs(rad) * spacingPx > Math.abs(pinchedPx);

const between = (a: Finger, b: Finger) => ({
  x: (a.x + b.x) / 2,
  y: (a.y + b.y) / 2,
  spacing: Math.hypot(b.x - a.x, b.y - a.y),
  angle: Math.atan2(b.y - a.y, b.x - a.x),
});

export interface FingerPair {
  readonly held: HeldGround | null;
  /** Follows the fingers to where they are. False while the view stays. */
  follow(a: Finger, b: Finger): boolean;
}

export function createFingerPair(hand: Hand, a0: Finger, b0: Finger): FingerPair {
  const { controls } = hand;
  const { camera } = hand.map;
  const start = between(a0, b0);
  const held = grabGround(hand, start.x, start.y);
  const pivot = held?.at ?? controls.target;
  let aim: PairAim | null = null;
  let last = start;
  let twisted = 0;
  let isTurning = false;

  function pinch(spacing: number): void {
    if (spacing === 0 || last.spacing === 0) return;
    const d = camera.position.distanceTo(controls.target);
    const wanted = clamp((d * last.spacing) / spacing, controls.minDistance, controls.maxDistance);
    scaleAbout(hand, pivot, wanted / d);
  }

  function twist(rad: number, spacing: number): void {
    // Angles on the screen grow clockwise, those of the world the other way: the map follows the fingers.
    if (isTurning) turnAbout(hand, pivot, rad);
    twisted += rad;
    isTurning ||= isTwist(twisted, spacing, spacing - start.spacing);
  }

  return {
    held,
    follow(a, b) {
      const now = between(a, b);
      if (!aim) {
        aim = aimOf({ x: a.x - a0.x, y: a.y - a0.y }, { x: b.x - b0.x, y: b.y - b0.y });
        if (!aim) return false;
        if (!hand.isTiltFree()) aim = 'hold';
        if (aim === 'tilt') last = now; // no ground waits under the fingers to be caught up with
      }
      if (aim === 'tilt') {
        hand.tilt(((last.y - now.y) * Math.PI) / (hand.bounds.height || innerHeight));
      } else {
        pinch(now.spacing);
        twist(shortWay(now.angle - last.angle), now.spacing);
        camera.lookAt(controls.target); // or the rays go where it looked before
        if (held) dragGround(hand, held, now.x, now.y);
      }
      last = now;
      hand.commit();
      return true;
    },
  };
}

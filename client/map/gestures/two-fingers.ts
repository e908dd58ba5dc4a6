// Two fingers on the map: pinch to zoom, twist to turn, both up or down to tilt. All at once, and always
// about the ground between them.
import { MathUtils, Vector3 } from 'three';
import { shortWay } from '../camera/angles.ts';
import { scaleAbout, turnAbout } from './camera-moves.ts';
import type { Hand } from './hand.ts';

const { clamp } = MathUtils;
/** Smaller changes of spacing, angle (radians) and height (pixels) are the finger's tremble. */
const LEAST_CHANGE = 1e-3;
const LEAST_PX = 0.1;

interface Sample {
  readonly spacing: number;
  readonly angle: number;
  readonly y: number;
}

const isMore = (change: number, least: number) =>
  Number.isFinite(change) && Math.abs(change) > least;

export function installTwoFingers(hand: Hand): void {
  const { camera, controls } = hand;
  const { canvas } = hand.map;
  /** By pointer, in the order in which they came down. */
  const touches = new Map<number, { readonly x: number; readonly y: number }>();
  const pivot = new Vector3();
  let last: Sample | null = null;
  let beganAt = 0;

  function step(timeStamp: number): void {
    const [a, b] = [...touches.values()];
    const [dx, dy, y] = [b.x - a.x, b.y - a.y, (a.y + b.y) / 2];
    const before = last;
    last = { spacing: Math.hypot(dx, dy), angle: Math.atan2(dy, dx), y };
    if (!before) beganAt = timeStamp;
    // The other finger's move of the same moment: between the two the pair looks twisted.
    if (!before || timeStamp === beganAt) return;
    const ratio = last.spacing / before.spacing;
    const twist = shortWay(last.angle - before.angle);
    const down = y - before.y;
    const isZoom = isMore(ratio - 1, LEAST_CHANGE) && ratio > 0;
    const isTwist = isMore(twist, LEAST_CHANGE);
    const isTilt = isMore(down, LEAST_PX);
    if (!isZoom && !isTwist && !isTilt) return;

    if (!hand.groundOrLevel((a.x + b.x) / 2, y, pivot)) pivot.copy(controls.target);
    if (isZoom) {
      const d = camera.position.distanceTo(controls.target);
      const wanted = clamp(d / ratio, controls.minDistance, controls.maxDistance);
      scaleAbout(hand, pivot, wanted / d);
    }
    // Angles on the screen grow clockwise, those of the world the other way: the map follows the fingers.
    if (isTwist) turnAbout(hand, pivot, twist);
    if (isTilt) hand.tilt((-down * Math.PI) / (hand.bounds.height || innerHeight));
    hand.commit();
  }

  const passive = { passive: true };
  canvas.addEventListener(
    'pointerdown',
    ({ pointerType, pointerId, clientX: x, clientY: y }) => {
      if (pointerType !== 'touch') return;
      touches.set(pointerId, { x, y });
      if (touches.size === 2) last = null;
    },
    passive,
  );
  canvas.addEventListener(
    'pointermove',
    (event) => {
      if (!touches.has(event.pointerId)) return;
      touches.set(event.pointerId, { x: event.clientX, y: event.clientY });
      if (touches.size !== 2) return;
      if (event.cancelable) event.preventDefault();
      step(event.timeStamp);
    },
    { passive: false },
  );
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    canvas.addEventListener(
      type,
      ({ pointerId }) => {
        if (touches.delete(pointerId)) last = null; // the two that are left may be others
      },
      passive,
    );
  }
}

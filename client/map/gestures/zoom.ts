// Zooming with the wheel, a trackpad's pinch, or a second tap that drags: toward the ground under the
// cursor.
import { MathUtils, Vector2, Vector3 } from 'three';
import { easeShare } from '../../geo/ease.ts';
import { zoomAbout } from './camera-moves.ts';
import { createChain, LONGEST_MS } from './ease.ts';
import type { Hand } from './hand.ts';
import { drawIn } from './held-ground.ts';
import { ZOOM } from './zoom-table.ts';

const { clamp, lerp, smoothstep } = MathUtils;

/** Pixels and milliseconds within which wheel events share one centre. */
const SAME_PX = 0.5;
const SAME_MS = 120;
/** Notches: what is left below is carried out at once, and a rest that no one sees. */
const AT_ONCE = 0.02;
const REST = 1e-4;
/** Above this bend of the globe, zooming out stays centred. */
const BENT = 0.25;
const LINE_PX = 33;

/** Positive comes closer. A page of scrolling is the canvas's height. */
export function wheelNotches(
  { deltaY, deltaMode, ctrlKey }: Pick<WheelEvent, 'deltaY' | 'deltaMode' | 'ctrlKey'>,
  pageHeightPx: number,
): number {
  const px = deltaY * ([1, LINE_PX, pageHeightPx][deltaMode] ?? 1);
  // Browsers tell a trackpad's pinch as a wheel with the control key.
  return ctrlKey ? (-px * ZOOM.pinchPx) / ZOOM.notchLog : -clamp(px, -150, 150) / 100;
}

export interface Zoom {
  /** Notches toward a point of the screen, eased. */
  queue(notches: number, x: number, y: number): void;
  /** Sets the centre for `by`. */
  start(x: number, y: number): void;
  /** At once; log of the distance, positive closer. */
  by(logIn: number): void;
  /** Forgets what is still owed. */
  drop(): void;
}

export function createZoom(hand: Hand): Zoom {
  const { controls, map } = hand;
  const { S, runtime } = map.env;
  const anchor = new Vector3();
  const way = new Vector3();
  const view = new Vector2();
  /** The exaggeration that the anchor's height stands for. */
  let anchorExag = 1;
  let owed = 0;
  let cast = { x: Number.NaN, y: Number.NaN, atMs: 0 };

  function setAnchor(x: number, y: number, isDamped: boolean): void {
    hand.inView(x, y, view);
    if (isDamped) {
      const radius = Math.max(Math.abs(view.x), Math.abs(view.y));
      view.multiplyScalar(lerp(1, ZOOM.edgeMin, smoothstep(radius, ZOOM.edgeStart, 1)));
    }
    if (!hand.groundIn(view, anchor)) anchor.copy(controls.target);
    way.copy(hand.ray.direction);
    drawIn(hand, anchor);
    anchorExag = S.exag;
  }

  /** Coming in from afar, the relief rises under the zoom. */
  function carryAnchor(): void {
    const riseM = map.cameraGroundAt(anchor.x, anchor.z) * (S.exag - anchorExag);
    anchor.y += riseM || 0; // no heights there: NaN
    anchorExag = S.exag;
  }

  function step(notches: number): void {
    carryAnchor();
    if (notches < 0 && S.gk > BENT) anchor.copy(controls.target);
    if (!zoomAbout(hand, anchor, way, notches)) return;
    hand.keepClear();
    hand.commit(true);
  }

  const run = createChain(runtime, (sinceMs) => {
    const share = Math.abs(owed) < AT_ONCE ? 1 : easeShare(sinceMs, ZOOM.tau, LONGEST_MS);
    const notches = owed * share;
    owed -= notches;
    step(notches);
    if (Math.abs(owed) <= REST) owed = 0;
    return owed !== 0;
  });

  return {
    queue(notches, x, y) {
      const atMs = runtime.ticksMs();
      const isSame = Math.hypot(x - cast.x, y - cast.y) <= SAME_PX && atMs - cast.atMs <= SAME_MS;
      if (!isSame || !owed) {
        setAnchor(x, y, true);
        cast = { x, y, atMs };
      }
      owed = notches * owed > 0 ? owed + notches : notches;
      run();
    },
    start: (x, y) => setAnchor(x, y, false),
    by: (logIn) => step(logIn / ZOOM.notchLog),
    drop() {
      owed = 0;
    },
  };
}

// Every pointer on the map, and what it does there: one holds the ground that it grabbed, one with the right
// button turns the view about it, two fingers do more, and a finger that lets go in motion leaves the map
// gliding.
//
// Two listeners share a press, and their order matters: the first ends all motion before anybody else hears of
// the press, and keeps one that starts a turn from the canvas. Others keep presses from it too.
import { Vector3 } from 'three';
import { shift, tilt, turnAbout } from '../gestures/camera-moves.ts';
import type { Hand } from '../gestures/hand.ts';
import { dragGround, drawIn, grabGround, type HeldGround } from '../gestures/held-ground.ts';
import { createFingerPair, type Finger, type FingerPair } from '../gestures/two-fingers.ts';
import type { MapContext } from '../map-context.ts';
import { type DragSample, type Glide, glideFrom, leaveTrail, moveGlide } from './glide-path.ts';

type PanOrbitMap = Pick<
  MapContext,
  | 'fly'
  | 'updateLOD'
  | 'poke'
  | 'wake'
  | 'settleLook'
  | 'shotMode'
  | 'isMapTarget'
  | 'capturePointer'
  | 'gestures'
> & { readonly env: Pick<MapContext['env'], 'S' | 'dtapDown' | 'dtapAbort'> };

type PanOrbitShare = Pick<
  MapContext,
  | 'isPanning'
  | 'isDragging'
  | 'isOrbiting'
  | 'isGliding'
  | 'touchCount'
  | 'stepHand'
  | 'moveHeld'
  | 'letGo'
  | 'departures'
>;

interface Pan {
  readonly id: number;
  readonly held: HeldGround;
  /** Its motion counts for a glide from then on: a pinch does not end with both fingers at once. */
  readonly glidesFromMs: number;
  readonly trail: DragSample[];
  /** How far it has moved the map, in metres. */
  readonly way: { x: number; z: number };
}

interface Orbit {
  readonly id: number;
  /** The view turns sideways about this. */
  readonly pivot: Vector3;
  /**
   * And tilts about this, as the camera sees it: a tilt changes the camera's height, by kilometres where it is
   * about a ridge at the horizon.
   */
  readonly hinge: Vector3;
  x: number;
  y: number;
  /** The hand's own, up to its last turn. */
  moves: number;
}

const PINCH_END_MS = 150;

const isTurnPress = ({ pointerType, button, ctrlKey, metaKey, shiftKey }: PointerEvent) =>
  pointerType !== 'touch' && (button === 2 || (button === 0 && (ctrlKey || metaKey || shiftKey)));

export function createPanOrbit(ctx: PanOrbitMap, hand: Hand): PanOrbitShare {
  const { controls, map } = hand;
  const { camera, canvas, env } = map;
  const scratch = new Vector3();
  /** Where the fingers on the map are, in the order in which they came down. */
  const touches = new Map<number, Finger>();
  let pair: FingerPair | null = null;
  let hasPairMoved = false;
  let pan: Pan | null = null;
  let orbit: Orbit | null = null;
  let glide: Glide | null = null;
  /** The hand has moved the look point, and it is not yet back on the ground; and by how many moves. */
  let isLookOff = false;
  /** The surface that a hand's look point was put onto, and how far away the hand had left it. */
  let settled: { readonly on: number | undefined; readonly fromM: number } | null = null;
  let seenMoves = 0;
  let departures = 0;

  const viewDistance = () => camera.position.distanceTo(controls.target);

  function orbitAbout(id: number, x: number, y: number): Orbit {
    // Over the flat map the ground lies so far below that a turn about it would throw the view away.
    const hit = hand.isTiltFree() ? map.groundHit(hand.aim(x, y)) : null;
    const pivot = hit
      ? drawIn(hand, new Vector3(hit.x, hit.h * env.S.exag, hit.z))
      : controls.target;
    const hinge = camera.worldToLocal(drawIn(hand, pivot.clone(), viewDistance()));
    return { id, pivot, hinge, x, y, moves: hand.moves };
  }

  function orbitTo(before: Orbit, { clientX, clientY }: PointerEvent): void {
    // The wheel or a key has moved the view since: other ground lies under the pointer.
    const isElsewhere = hand.moves !== before.moves;
    const held = isElsewhere ? orbitAbout(before.id, before.x, before.y) : before;
    orbit = held;
    const turnsPerPx = (2 * Math.PI) / (hand.bounds.height || innerHeight);
    if (hand.isTiltFree()) {
      const hinge = camera.localToWorld(scratch.copy(held.hinge));
      tilt(hand, (held.y - clientY) * turnsPerPx, hinge);
    }
    turnAbout(hand, held.pivot, (held.x - clientX) * turnsPerPx);
    held.x = clientX;
    held.y = clientY;
    hand.commit();
    held.moves = hand.moves;
  }

  function startPan(id: number, { x, y }: Finger, glidesFromMs = 0): void {
    const held = grabGround(hand, x, y);
    if (!held) return;
    pan = { id, held, glidesFromMs, trail: [], way: { x: 0, z: 0 } };
    ctx.capturePointer(id);
  }

  function panTo({ held, way, trail, glidesFromMs }: Pan, event: PointerEvent): void {
    const { x, z } = controls.target;
    if (!dragGround(hand, held, event.clientX, event.clientY)) return;
    hand.commit();
    way.x += controls.target.x - x;
    way.z += controls.target.z - z;
    const t = event.timeStamp;
    if (event.pointerType !== 'mouse' && t >= glidesFromMs) leaveTrail(trail, { ...way, t });
  }

  /** After a finger has come or gone. */
  function pairUp(): void {
    const [a, b] = [...touches.values()];
    pair = a && b && touches.size === 2 ? createFingerPair(hand, a, b) : null;
    hasPairMoved = false;
  }

  function onTouch(event: PointerEvent): void {
    if (event.isPrimary) touches.clear(); // no other finger is down: a release was lost
    const at = { x: event.clientX, y: event.clientY };
    touches.set(event.pointerId, at);
    pairUp();
    if (touches.size > 1) {
      pan = null;
      ctx.env.dtapAbort();
    } else if (!ctx.env.dtapDown(event)) {
      startPan(event.pointerId, at);
    }
  }

  function endMotion(): void {
    glide = null;
    if (!ctx.fly) return;
    ctx.fly = null;
    ctx.poke(); // who waits for the landing hears of it with the next frame
    void ctx.updateLOD();
  }

  function onMove(event: PointerEvent): void {
    const { pointerId, clientX: x, clientY: y, pointerType } = event;
    if (pointerType !== 'touch' && !event.buttons) {
      onEnd(event); // its release went to a menu or another window
      return;
    }
    if (touches.has(pointerId)) {
      touches.set(pointerId, { x, y });
      hasPairMoved = pair !== null;
    }
    if (orbit?.id === pointerId) orbitTo(orbit, event);
    if (pan?.id !== pointerId) return;
    // On a slow device one event stands for many, each with its own time. Safari tells them since 18.2.
    const all = event.getCoalescedEvents?.() ?? [];
    for (const each of all.length ? all : [event]) panTo(pan, each);
  }

  /** One rule for all that moves the map by hand: it has let go once a frame passes without a move. */
  function settle(): void {
    const isStill = hand.moves === seenMoves;
    seenMoves = hand.moves;
    const { merc } = ctx.env.S;
    const on = merc?.surfaceRevision;
    isLookOff ||= !isStill;
    // Or finer ground has come: a link names the place, and not how high over it one looks. The screenshot mode goes to
    // and fro between two grounds, and takes each new look point for a move.
    const isAwaited = settled !== null && !ctx.shotMode.enabled;
    const isGroundNew = isAwaited && settled?.on !== on && !merc?.isReadingHeights;
    if (!isStill || touches.size || pan || orbit || glide || ctx.fly) return;
    if (!isLookOff && !isGroundNew) return;
    settled = { on, fromM: isLookOff || !settled ? viewDistance() : settled.fromM };
    isLookOff = false;
    ctx.settleLook(settled.fromM);
  }

  function endTouch({ pointerId, timeStamp }: PointerEvent): void {
    followPair();
    if (!touches.delete(pointerId)) return;
    const wasPair = pair !== null;
    pairUp();
    const [left] = touches;
    if (wasPair && left) startPan(...left, timeStamp + PINCH_END_MS);
  }

  function onEnd(event: PointerEvent): void {
    const { pointerId, type, timeStamp } = event;
    if (orbit?.id === pointerId) {
      orbit = null;
    } else if (pan?.id === pointerId) {
      const speed = type === 'pointerup' && glideFrom(pan.trail, timeStamp, viewDistance());
      pan = null;
      // Frames of a slow device come long after the event: the glide begins with the next one.
      if (speed) glide = { ...speed, t: env.runtime.ticksMs() };
    }
    endTouch(event);
    ctx.wake();
  }

  /** Once a frame: between the events of two fingers that move together they look twisted. */
  function followPair(): boolean {
    const [a, b] = [...touches.values()];
    if (!hasPairMoved || !pair || !a || !b) return false;
    hasPairMoved = false;
    return pair.follow(a, b);
  }

  function stepGlide(now: number): boolean {
    if (!glide) return false;
    const { dx, dz, goesOn } = moveGlide(glide, now, viewDistance());
    shift(hand, scratch.set(dx, 0, dz), 1);
    hand.commit();
    if (!goesOn) glide = null;
    return true;
  }

  window.addEventListener(
    'pointerdown',
    (event) => {
      if (!ctx.isMapTarget(event.target)) return;
      endMotion(); // or the view would turn about what lay under the pointer then, from where it lands
      if (!isTurnPress(event)) return;
      event.stopPropagation();
      event.preventDefault();
      orbit = orbitAbout(event.pointerId, event.clientX, event.clientY);
      ctx.capturePointer(event.pointerId);
    },
    { capture: true },
  );
  canvas.addEventListener('pointerdown', (event) => {
    if (event.pointerType === 'touch') onTouch(event);
    else if (event.button === 0) startPan(event.pointerId, { x: event.clientX, y: event.clientY });
  });
  window.addEventListener('pointermove', onMove);
  window.addEventListener('pointerup', onEnd);
  window.addEventListener('pointercancel', onEnd);

  return {
    isPanning: () => pan !== null,
    isOrbiting: () => orbit !== null,
    isDragging: () => pan !== null || orbit !== null,
    isGliding: () => glide !== null,
    touchCount: () => touches.size,

    departures: () => departures,

    letGo() {
      departures++;
      ctx.gestures.cancelGlide();
      pan = null;
      orbit = null;
      glide = null;
      pair = null;
      isLookOff = false;
      settled = null;
      seenMoves = hand.moves;
    },

    moveHeld(dx, dz) {
      for (const held of [pan?.held, pair?.held]) held?.at.add(scratch.set(dx, 0, dz));
    },

    stepHand(now) {
      const hasFollowed = followPair();
      const hasGlided = stepGlide(now);
      settle();
      return hasFollowed || hasGlided;
    },
  };
}

// The map under the pointer: a drag holds the ground that it grabbed, a drag with the right button turns
// the view about it, and a finger's drag glides on when it is let go.
//
// Three listeners share a press, and their order matters: one that starts a turn never reaches the
// canvas; any other ends all motion there before anybody else hears of it.
import { Plane, Vector3 } from 'three';
import { cameraRamps } from '../../geo/view-ramps.ts';
import type { MapContext } from '../map-context.ts';
import { type Glide, glideFrom, leaveTrail, moveGlide, type PointerSample } from './glide-path.ts';
import { orbitBy } from './orbit.ts';

type PanOrbitShare = Pick<
  MapContext,
  | 'isPanning'
  | 'isDragging'
  | 'isOrbiting'
  | 'isGliding'
  | 'touchCount'
  | 'stepGlide'
  | 'moveHeld'
  | 'letGo'
>;

interface Pan {
  readonly id: number;
  /** The ground that is held, in the world as drawn; its height in metres, NaN for a press on the sky. */
  readonly held: Vector3;
  readonly heightM: number;
}

interface Orbit {
  readonly id: number;
  readonly pivot: Vector3;
  x: number;
  y: number;
}

const isTurnPress = ({ pointerType, button, ctrlKey, metaKey, shiftKey }: PointerEvent) =>
  pointerType !== 'touch' && (button === 2 || (button === 0 && (ctrlKey || metaKey || shiftKey)));

export function createPanOrbit(ctx: MapContext): PanOrbitShare {
  const { camera, controls, canvas, env } = ctx;
  const { S, runtime } = env;
  const touches = new Set<number>();
  const trail: PointerSample[] = [];
  const plane = new Plane(new Vector3(0, 1, 0));
  const under = new Vector3();
  let pan: Pan | null = null;
  /** Kept after its release: a glide holds the same ground. */
  let lastPan: Pan | null = null;
  let orbit: Orbit | null = null;
  let glide: Glide | null = null;
  let hasMoved = false;

  const isTiltFree = () => cameraRamps(ctx.viewDistance()).tiltFree;

  /** Where the pointer's ray meets a level plane. */
  function planeHit(x: number, y: number, heightM: number): Vector3 | null {
    ctx.aimRay(x, y);
    plane.constant = -heightM;
    return ctx.raycaster.ray.intersectPlane(plane, under);
  }

  function startOrbit({ pointerId, clientX, clientY }: PointerEvent): void {
    const hit = isTiltFree() ? ctx.hitAt(clientX, clientY) : null;
    // Over the flat map the ground lies so far below that a turn about it would throw the view away.
    const pivot = hit ? new Vector3(hit.x, hit.h * S.exag, hit.z) : controls.target.clone();
    orbit = { id: pointerId, pivot, x: clientX, y: clientY };
    ctx.capturePointer(pointerId);
  }

  function orbitTo(held: Orbit, { clientX, clientY }: PointerEvent): void {
    const turnsPerPx = (2 * Math.PI) / (canvas.clientHeight || innerHeight);
    const yaw = (held.x - clientX) * turnsPerPx;
    const pitch = (held.y - clientY) * turnsPerPx;
    held.x = clientX;
    held.y = clientY;
    orbitBy(ctx, held.pivot, yaw, isTiltFree() ? pitch : 0);
    controls.update();
    ctx.poke();
  }

  function startPan({ pointerId, clientX, clientY }: PointerEvent): void {
    const hit = ctx.hitAt(clientX, clientY);
    // Beside the globe there is nothing to hold.
    const at = hit || S.bend ? null : planeHit(clientX, clientY, controls.target.y);
    if (!hit && !at) return;
    const held = hit ? new Vector3(hit.x, hit.h * S.exag, hit.z) : under.clone();
    pan = { id: pointerId, held, heightM: hit?.h ?? Number.NaN };
    lastPan = pan;
    trail.length = 0;
    ctx.capturePointer(pointerId);
  }

  /** False when the pointer is not over any ground. */
  function panTo({ held, heightM }: Pan, x: number, y: number): boolean {
    if (!Number.isNaN(heightM)) held.y = heightM * S.exag;
    const at = S.bend ? ctx.hitAt(x, y) : planeHit(x, y, held.y);
    if (!at) return false;
    const [dx, dz] = [held.x - at.x, held.z - at.z];
    for (const point of [camera.position, controls.target]) {
      point.x += dx;
      point.z += dz;
    }
    controls.update();
    ctx.poke();
    return true;
  }

  function onTouch(event: PointerEvent): void {
    touches.add(event.pointerId);
    if (touches.size > 1) {
      pan = null;
      env.dtapAbort();
    } else if (!env.dtapDown(event)) {
      startPan(event);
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
    hasMoved ||= orbit?.id === pointerId || pan?.id === pointerId;
    if (orbit?.id === pointerId) orbitTo(orbit, event);
    if (pan?.id !== pointerId) return;
    if (pointerType !== 'mouse') leaveTrail(trail, { x, y, t: runtime.ticksMs() });
    panTo(pan, x, y);
  }

  function onEnd({ pointerId, type }: PointerEvent): void {
    touches.delete(pointerId);
    if (orbit?.id === pointerId) orbit = null;
    else if (pan?.id === pointerId) {
      pan = null;
      if (type === 'pointerup') glide = glideFrom(trail, runtime.ticksMs());
      trail.length = 0;
    } else return;
    if (glide) ctx.wake();
    else if (hasMoved) ctx.settleLook();
    hasMoved = false;
  }

  window.addEventListener(
    'pointerdown',
    (event) => {
      if (!ctx.isMapTarget(event.target) || !isTurnPress(event)) return;
      event.stopPropagation();
      event.preventDefault();
      endMotion(); // or the view would turn about what lay under the pointer then, from where it lands
      startOrbit(event);
    },
    { capture: true },
  );
  canvas.addEventListener('pointerdown', endMotion, { capture: true });
  canvas.addEventListener('pointerdown', (event) => {
    if (event.pointerType === 'touch') onTouch(event);
    else if (event.button === 0) startPan(event);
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

    letGo() {
      pan = null;
      orbit = null;
      glide = null;
    },

    moveHeld(dx, dz) {
      if (!lastPan) return;
      lastPan.held.x += dx;
      lastPan.held.z += dz;
    },

    stepGlide(now) {
      if (!glide || !lastPan) return false;
      const goesOn = moveGlide(glide, now);
      const hasMoved = panTo(lastPan, glide.x, glide.y);
      if (!goesOn || !hasMoved) {
        glide = null;
        ctx.settleLook();
      }
      return hasMoved;
    },
  };
}

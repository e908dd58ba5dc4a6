// The one frame loop. It steps and draws only when something moves, has changed or was asked for; an
// untouched map requests no frame at all.
import { Vector3 } from 'three';
import { net } from '../../core/net/net.ts';
import type { MapContext } from '../map-context.ts';
import { createDataFrames } from './data-frames.ts';
import { createFrame, type FrameReasons } from './frame.ts';
import { createFrameQueue } from './frame-queue.ts';
import { createLinking } from './linked.ts';

/** So long after its last change the camera still counts as moving. */
const MOVING_MS = 150;
/** Share of the view distance below which a step moved nothing that anybody sees. */
const STILL_SHARE = 3e-5;
/** Behind the loading screen the loop takes a step so often, and longer ones. */
const COVERED_MS = 50;
/** Once all files have come, longer pauses would only hold up the first picture. */
const LAST_STEPS_MS = 10;
const COVERED_WORK_MS = 25;
/** As long as snow still loads, ground is laid once all of its heights have come, unless they take longer. */
const HEIGHTS_MS = 1000;
/** Of a frame's work at a time. Slow devices go on with it in the browser's next frame: a touch need not wait for all. */
const LONG_MS = 30;
/** A frame may come a little before its turn. */
const SLACK_MS = 1.5;

export type LoopShare = Pick<
  MapContext,
  | 'wake'
  | 'poke'
  | 'pokeLabels'
  | 'invalidate'
  | 'whenLinked'
  | 'holdDrawing'
  | 'camMoving'
  | 'isIdleBlocked'
  | 'fpsMeter'
> & {
  /** Listens for all that wakes the loop, and takes the first step. */
  start(): void;
};

export function createLoop(ctx: MapContext): LoopShare {
  const { runtime, S, uploads } = ctx.env;
  const frame = createFrame(ctx);
  const queue = createFrameQueue(ctx.renderer.getContext() as WebGL2RenderingContext, runtime);
  const before = new Vector3();
  let isRequested = false;
  let dirty = true;
  let labelDirty = false;
  let isInUpdate = false;
  let wasMoving = false;
  let cameraMovedMs = Number.NEGATIVE_INFINITY;
  let heldUntilMs = Number.NEGATIVE_INFINITY;
  let cancelHold: (() => void) | undefined;
  /** What the last step left to this one: a frame that is not drawn yet. */
  let begun: FrameReasons | null = null;
  /** The canvas as it was drawn last: another size has wiped it, and nobody is to see it empty. */
  let drawnSize = '';
  const sizeNow = () => `${ctx.canvas.width} ${ctx.canvas.height}`;

  const drawsNothing = () => S.isCovered || runtime.ticksMs() < heldUntilMs;

  function wake(): void {
    if (isRequested) return;
    isRequested = true;
    if (drawsNothing()) {
      const pauseMs = S.isCovered && !net.userFiles ? LAST_STEPS_MS : COVERED_MS;
      runtime.after(pauseMs, () => step(runtime.ticksMs()));
    } else runtime.nextFrame(step);
  }

  function poke(): void {
    dirty = true;
    wake();
  }

  function pokeLabels(): void {
    labelDirty = true;
    wake();
  }

  const dataFrames = createDataFrames(runtime, poke);

  function holdDrawing(ms: number): void {
    heldUntilMs = runtime.ticksMs() + ms;
    cancelHold?.();
    cancelHold = runtime.after(ms, poke);
  }

  const camMoving = () => ctx.fly !== null || runtime.ticksMs() - cameraMovedMs < MOVING_MS;

  const isIdleBlocked = () => camMoving() || ctx.isDragging() || ctx.isGliding() || S.lodBusy > 0;

  /** The damped motion of the controls; true while it can be seen. */
  function stepControls(now: number): boolean {
    const { camera } = ctx;
    before.copy(camera.position);
    isInUpdate = true;
    const moving = ctx.takePose();
    isInUpdate = false;
    if (ctx.collapse(now)) dirty = true;
    if (ctx.globeFrame(now)) dirty = true;
    if (ctx.keepAboveGround()) dirty = true;
    // Damping decays for seconds over less than a pixel.
    return moving && camera.position.distanceTo(before) >= STILL_SHARE * ctx.viewDistance();
  }

  function tellMotion(isMoving: boolean, now: number): void {
    if (isMoving) {
      ctx.shotLoop.onCameraMove(now);
      ctx.env.onAvyCameraMove?.();
    } else {
      ctx.shotLoop.tick(now);
      if (wasMoving && !S.lodBusy) ctx.env.onAvyIdleKick?.();
    }
    wasMoving = isMoving;
  }

  /** Answers whether anything was uploaded. */
  function pumpUploads(isMoving: boolean): boolean {
    if (!uploads.q.length) return false;
    const done = uploads.pump(ctx.renderer, { allowLow: !isMoving && !S.lodBusy });
    if (!done) return false;
    if (uploads.lastFrameFg > 0) dirty = true;
    if (!uploads.q.length) ctx.env.onAvyIdleKick?.();
    return true;
  }

  function stepShadows(): boolean {
    if (!S.merc || !S.frame || !S.ts) return false;
    return ctx.castShadows.update({
      scene: S.merc,
      shared: S.ts.shared,
      frame: S.frame,
      target: ctx.controls.target,
      dist: ctx.viewDistance(),
    });
  }

  /** No frame is drawn yet: all that has come is taken in one go, and the view planned once for it. */
  function stepCovered(now: number): void {
    // What is read is for the view that the first picture shows.
    if (S.isCovered && ctx.rebaseDeepLink()) dirty = true;
    const untilMs = now + COVERED_WORK_MS;
    while (uploads.q.length && runtime.ticksMs() < untilMs && pumpUploads(false));
    // The map may be in somebody's hand already, while drawing is still held up.
    const readyMs = S.isCovered ? Infinity : runtime.ticksMs() + LONG_MS;
    if (!frame.ready(readyMs)) {
      wake();
      return;
    }
    const isEarly =
      S.lodBusy > 0 && S.merc?.isReadingHeights === true && now - frame.lastMs < HEIGHTS_MS;
    if (dirty && !isEarly) {
      dirty = false;
      dataFrames.drawn(now);
      frame.begin(now);
      if (!frame.ready(readyMs)) wake();
    }
    if (dirty || uploads.q.length) wake();
  }

  /** Goes on with a frame that has been begun. A slow device draws it in a later step than the one that readies it. */
  function finish(now: number, reasons: FrameReasons, startMs = runtime.ticksMs()): void {
    const untilMs = sizeNow() === drawnSize ? startMs + LONG_MS : Infinity;
    const isLate = () => runtime.ticksMs() >= untilMs;
    if (isLate() || !frame.ready(untilMs) || isLate()) return;
    begun = null;
    drawnSize = sizeNow();
    frame.draw(now, reasons);
    // What else moves tells little of how long the ground takes.
    if (reasons.sceneDirty) queue.sent();
  }

  function step(now: number): void {
    isRequested = false;
    if (drawsNothing()) {
      stepCovered(now);
      return;
    }
    if (queue.isFull()) {
      wake();
      return;
    }
    if (begun && sizeNow() !== drawnSize) {
      begun = null; // it was made for another window
      dirty = true;
    }
    if (begun) {
      wake();
      finish(now, begun);
      return;
    }
    const startMs = runtime.ticksMs();
    if (ctx.stepHand(now)) dirty = true;
    if (ctx.stepFlight(now)) dirty = true;
    if (ctx.env.follow.step(now)) dirty = true;
    if (ctx.rebaseDeepLink()) dirty = true;
    const moving = stepControls(now);
    const isMoving = moving || ctx.fly !== null || ctx.isDragging() || ctx.isGliding();
    tellMotion(isMoving, now);
    if (ctx.env.layerFx.tick(now)) dirty = true;
    if (ctx.atmosphere()) dirty = true;
    const hasUploaded = pumpUploads(isMoving);
    if (stepShadows()) dirty = true;
    if (S.ts?.tick(now)) dirty = true;
    if (S.merc?.tick(now)) dirty = true;

    const { snow, mapGlass } = ctx;
    const isGlassDue = mapGlass?.on === true && mapGlass.tick(now);
    const sceneDirty = moving || dirty;
    if (!sceneDirty && !snow.active && !isGlassDue && !labelDirty) {
      frame.pause();
      return;
    }
    if (
      !sceneDirty &&
      !isGlassDue &&
      !labelDirty &&
      now - frame.lastMs < snow.interval - SLACK_MS
    ) {
      wake();
      return;
    }
    const withLabels = labelDirty;
    dirty = false;
    labelDirty = false;
    if (sceneDirty) dataFrames.drawn(now);
    // One more step sees whether anything still moves.
    wake();
    if (sceneDirty || snow.active || isGlassDue) {
      begun = { sceneDirty, withLabels, isMoving, hasUploaded };
      frame.begin(now, begun);
      finish(now, begun, startMs);
    } else {
      frame.pause();
      ctx.env.labels.moving = false;
      ctx.env.afterRender(now, true);
    }
  }

  function listen(): void {
    const moves = ['pointermove', 'touchmove'];
    const hear = (event: Event) => {
      wake();
      const isPassing = event.type === 'pointermove' && !(event as PointerEvent).buttons;
      if (!isPassing) ctx.env.onAvyInput?.();
      // An overview landing that still loads lets go of a camera that somebody has taken.
      if (!moves.includes(event.type)) S.ovLandGen++;
    };
    for (const type of ['pointerdown', 'touchstart', 'wheel', 'keydown', ...moves]) {
      window.addEventListener(type, hear, { passive: true, capture: true });
    }
    ctx.controls.addEventListener('change', () => {
      cameraMovedMs = runtime.ticksMs();
      ctx.env.onAvyCameraMove?.();
      if (!isInUpdate) {
        poke();
        ctx.shotLoop.onCameraMove(cameraMovedMs);
      }
      ctx.scheduleCameraLOD();
    });
    let heard = 0;
    net.on(({ doneUser, userFiles }) => {
      const news = doneUser + userFiles / 1000;
      if (news !== heard) {
        heard = news;
        dataFrames.invalidate();
      }
      if (!userFiles) ctx.env.onAvyIdleKick?.();
    });
  }

  return {
    wake,
    poke,
    pokeLabels,
    invalidate: dataFrames.invalidate,
    whenLinked: createLinking(ctx, queue),
    holdDrawing,
    camMoving,
    isIdleBlocked,
    fpsMeter: null,
    start() {
      uploads.renderer = ctx.renderer;
      uploads.poke = poke;
      uploads.wake = wake;
      listen();
      wake();
    },
  };
}

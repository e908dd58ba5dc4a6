// One drawn frame: what the view's distance decides, the scene, falling snow and panels over it, and then
// those who draw on the page.
import { Vector3 } from 'three';
import { sched } from '../../core/net/downloads.ts';
import { windowSize } from '../../core/window-size.ts';
import { farMapFade } from '../../geo/farmap.ts';
import { avyFarFrame } from '../far/avalanche-frame.ts';
import type { MapContext } from '../map-context.ts';
import { MAP } from '../scene/map-ramp.ts';
import { createLateShow } from './linked.ts';

/** Share of the view distance from which a move can be seen. */
const MOVED_SHARE = 3e-5;
/** Metres from which the overview alone is drawn, also while it loads. */
const OVERVIEW_ONLY_M = 380_000;

export interface FrameReasons {
  /** Camera or ground have changed; else only snow or panels did. */
  readonly sceneDirty: boolean;
  readonly withLabels: boolean;
  readonly isMoving: boolean;
  readonly hasUploaded: boolean;
}

export interface Frames {
  /** Begins with what a frame needs before it can be drawn; nobody would see one behind the loading screen. */
  begin(now: number, reasons?: FrameReasons): void;
  /** When that was, in the time of animation frames. */
  readonly lastMs: number;
  /** Goes on with it until so late, as the clock ticks; answers whether the frame is ready. */
  ready(untilMs: number): boolean;
  /** Draws what is ready. */
  draw(now: number, reasons: FrameReasons): void;
  /** The loop rests: the time until the next frame is no frame's. */
  pause(): void;
}

const COVERED: FrameReasons = {
  sceneDirty: true,
  withLabels: false,
  isMoving: false,
  hasUploaded: false,
};

export function createFrame(ctx: MapContext): Frames {
  const { S } = ctx.env;
  const lastCamera = new Vector3();
  const lastTarget = new Vector3();
  const showLate = createLateShow(ctx);
  let lastMs = 0;
  /** Since the frame before; 0 after a rest. */
  let sinceMs = 0;
  let isRunning = false;
  let heldBefore = 0;
  let readyMs = 0;
  /** What is still to be done before the frame can be drawn. */
  let steps: Iterator<void, void> | null = null;
  /** It is made for this view, in this range. A hand may have moved the map on since. */
  let view: ReturnType<typeof viewNow> | undefined;
  let range = S.frame;

  /** Textures and geometries on the graphics card. */
  function countHeld(): number {
    const { memory } = ctx.renderer.info;
    return memory.textures + memory.geometries;
  }

  /** Readies the scene for a view from `d` metres. */
  function* prepare(d: number): Generator<void, void> {
    const { env, camera } = ctx;
    ctx.ovFrame(d);
    ctx.reliefFade(d);
    const { merc, ov } = S;
    if (merc && S.ts) {
      const waitsForOverview = d >= OVERVIEW_ONLY_M && ov?.wanted === true && !ov.failed;
      merc.group.visible = !ctx.ovShowing(d) && !waitsForOverview;
      merc.flying = ctx.fly !== null;
      merc.isOpening = S.firstPass;
      // Behind the loading screen the link belongs to the snow.
      const withPictures =
        !S.firstPass && merc.group.visible && d < MAP.d1 && env.season.mode !== 'topo';
      const fogFarM = S.ts.shared.fogFar.value;
      // Nor does ground that nobody sees keep the first picture waiting.
      if (merc.group.visible || !S.firstPass) {
        yield* merc.updating(camera, windowSize()[1], S.exag, fogFarM, withPictures);
      }
      const nowMs = env.runtime.ticksMs();
      if (avyFarFrame(S.ts.shared, merc, camera.position, nowMs, sinceMs)) ctx.poke();
    }
    ctx.skyCull();
    ctx.skyMarks.update();
    S.pointsSt?.setPixelRatio(ctx.renderer.getPixelRatio());
    S.pointsSt?.setFade(farMapFade(d));
    if (S.ts) S.pointsSt?.setHaze(S.ts.shared.fogFar.value);
    ctx.fitLines();
    env.linesFrame();
    yield;
    if (!env.splash.active) env.labels.place(...windowSize(), S.exag);
  }

  /** The glass blurs what the frame shows, so it takes a copy where no other picture of it exists. */
  function render(now: number, sceneDirty: boolean): void {
    const { renderer, scene, camera, snow, mapGlass } = ctx;
    const glass = mapGlass?.on ? mapGlass : null;
    if (snow.active) {
      const blur = () => {
        if (snow.target) glass?.prepare(snow.target.texture, sceneDirty);
      };
      snow.frame(scene, camera, sceneDirty, now, false, glass ? blur : null);
    } else if (!glass) {
      renderer.render(scene, camera);
    } else if (sceneDirty || !glass.grabRT) {
      renderer.render(scene, camera);
      glass.prepare(glass.grab(), true);
    } else {
      glass.blitBack();
      glass.prepare(glass.grabRT.texture, false);
    }
    glass?.drawPanels();
  }

  function viewNow() {
    const { position, quaternion } = ctx.camera;
    const { target } = ctx.controls;
    return { position: position.clone(), quaternion: quaternion.clone(), target: target.clone() };
  }

  function look({ position, quaternion, target }: ReturnType<typeof viewNow>): void {
    ctx.camera.position.copy(position);
    ctx.camera.quaternion.copy(quaternion);
    ctx.camera.updateMatrixWorld();
    ctx.controls.target.copy(target);
  }

  function hasMoved(): boolean {
    const { camera, controls } = ctx;
    const least = MOVED_SHARE * ctx.viewDistance();
    const moved =
      camera.position.distanceTo(lastCamera) > least ||
      controls.target.distanceTo(lastTarget) > least;
    lastCamera.copy(camera.position);
    lastTarget.copy(controls.target);
    return moved;
  }

  return {
    get lastMs() {
      return lastMs;
    },

    begin(now, { sceneDirty, isMoving } = COVERED) {
      this.ready(Infinity);
      sinceMs = isRunning ? now - lastMs : 0;
      lastMs = now;
      heldBefore = countHeld();
      readyMs = 0;
      view = viewNow();
      range = S.frame;
      ctx.env.labels.moving = isMoving;
      steps = sceneDirty ? prepare(ctx.viewDistance()) : null;
    },

    ready(untilMs) {
      const { ticksMs } = ctx.env.runtime;
      if (range !== S.frame) steps = null;
      if (!steps || !view) return true;
      const startMs = ticksMs();
      const movedOn = viewNow();
      look(view);
      sched.gather(() => {
        while (steps) {
          if (steps.next().done) steps = null;
          else if (ticksMs() >= untilMs) break;
        }
      });
      look(movedOn);
      readyMs += ticksMs() - startMs;
      return !steps;
    },

    draw(now, { sceneDirty, withLabels, hasUploaded }) {
      const { env } = ctx;
      isRunning = true;
      ctx.fpsMeter?.begin();
      showLate();
      const movedOn = viewNow();
      if (view && range === S.frame) look(view);
      render(now, sceneDirty);
      // The first picture does not wait for names.
      if ((sceneDirty || withLabels) && !env.splash.active) env.afterRender(now, !sceneDirty);
      look(movedOn);
      if (sceneDirty) ctx.shotLoop.onFrameDrawn(now);
      const moved = hasMoved();
      ctx.deliverFrame({ t: now, moved });
      ctx.fpsMeter?.end(now, readyMs);
      // Frames that loaded something tell nothing of how fast the device draws.
      const hasLoaded = hasUploaded || countHeld() !== heldBefore;
      if (moved && sinceMs > 0 && !hasLoaded) env.frameWatch.frame(now, sinceMs);
    },

    pause() {
      isRunning = false;
    },
  };
}

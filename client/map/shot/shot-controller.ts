// Sharpens the view while the camera holds still: loads the finest ground and pictures, then draws them at
// a higher resolution. Any move goes back to the normal map at once. It touches neither scene nor page: what
// it needs of them comes as hooks.
import type { Vector3Like } from 'three';
import type { Clock } from '../../core/runtime.ts';
import type { MercShotOptions } from '../../merc/budgets.ts';
import type { MercStats } from '../../merc/scene/census.ts';
import type { ShotMode } from '../map-handle.ts';
import {
  computeShotNodeBudget,
  computeShotPixelRatio,
  estimateGpuMemoryMB,
  type ShotBudget,
  type ShotBuffer,
  type ShotLimits,
  type ShotProfile,
} from './shot-budgets.ts';
import type { ShotIndicator } from './shot-indicator.ts';

const SHOT_STILL_MS = 1000;
/** A load that does not end is drawn as it is. */
const SHOT_MAX_LOAD_MS = 90_000;
const SHOT_POLL_MS = 120;
/** Longer than the scene waits before it plans anew. */
const SHOT_SETTLE_QUIET_MS = 160;
/** With a frame drawn, fades are waited for so long; and without one. */
const SETTLE_MS = 2000;
const MAX_RENDER_MS = 3000;
const LEAST_WAIT_MS = 16;
/** Positions that agree in centimetres are the same. */
const POSE_PER_M = 100;

export type ShotState = 'off' | 'idle' | 'loading' | 'rendering' | 'ready';

export interface ShotScreen extends ShotLimits {
  readonly antialias: boolean;
  readonly glassOn: boolean;
  readonly snowActive: boolean;
}

export interface ShotHooks {
  getPose(): { readonly camera: Vector3Like; readonly target: Vector3Like };
  isMoving(): boolean;
  canActivate(): boolean;
  /** Else the overview is drawn, which has nothing finer to load. */
  isMercVisible(): boolean;
  getNormalPixelRatio(): number;
  getDeviceProfile(): ShotProfile;
  getLimits(): ShotScreen;
  getMercStats(): MercStats | null;
  getPendingCount(): number;
  /** The scene is about to plan anew. */
  isMercDirty(): boolean;
  isLoadDone(): boolean;
  hasPendingWork(): boolean;
  /** Nothing fades any more. */
  isRenderSettled(): boolean;
  makeMercOpts(budget: ShotBudget): MercShotOptions;
  setMercShot(options: MercShotOptions | null): void;
  applyShot(active: boolean, pixelRatio: number): void;
  poke(): void;
  onStateChange(indicator: ShotIndicator | null): void;
}

export interface ShotController extends ShotMode {
  readonly state: ShotState;
  isLoading(): boolean;
  isHighRes(): boolean;
  isActive(): boolean;
  cancel(): void;
  onCameraMove(now?: number): void;
  onContentChange(now?: number): void;
  onFrameDrawn(now?: number): void;
  tick(now?: number): void;
  /** What the picture took, for measurements. */
  stats(): object;
  dispose(): void;
}

/** Reads started, of all levels. */
function requestsOf(stats: MercStats | null) {
  const all = (byLevel: object = {}) =>
    Object.values(byLevel).reduce<number>((sum, count) => sum + count, 0);
  return { heights: all(stats?.requests.heights), pictures: all(stats?.requests.pictures) };
}

export function createShotController(
  clock: Pick<Clock, 'ticksMs' | 'after'>,
  hooks: ShotHooks,
): ShotController {
  let state: ShotState = 'off';
  let cancelTimer: (() => void) | undefined;
  let stillFromMs = 0;
  let loadFromMs = 0;
  let lookedMs = 0;
  let quietFromMs: number | null = null;
  let renderFromMs = 0;
  let hasFrame = false;
  let readyMs = 0;
  let textureCeiling = 0;
  let buffer: ShotBuffer | null = null;
  let requestsBefore = { heights: 0, pictures: 0 };
  let snapshot: object = {};
  const pose = new Float64Array(6);

  const isHighRes = () => state === 'rendering' || state === 'ready';
  const isActive = () => state === 'loading' || isHighRes();

  function indicator(): ShotIndicator | null {
    if (state === 'loading') return { status: 'loading', pending: hooks.getPendingCount() };
    if (state === 'rendering') return { status: 'loading', pending: 0 };
    if (state === 'ready') return { status: 'ready', pixelRatio: buffer?.pixelRatio ?? 1, readyMs };
    return null;
  }
  const report = () => hooks.onStateChange(indicator());

  /** Takes the present pose; true when it is another than the last. */
  function takePose(): boolean {
    const { camera, target } = hooks.getPose();
    let hasMoved = false;
    const take = (at: number, metres: number) => {
      const value = Math.round(metres * POSE_PER_M);
      if (pose[at] === value) return;
      pose[at] = value;
      hasMoved = true;
    };
    take(0, camera.x);
    take(1, camera.y);
    take(2, camera.z);
    take(3, target.x);
    take(4, target.y);
    take(5, target.z);
    return hasMoved;
  }

  function stopTimer(): void {
    cancelTimer?.();
    cancelTimer = undefined;
  }

  /** One timer is enough: whichever comes first looks again, and waits for the rest. */
  function wait(ms: number): void {
    cancelTimer ??= clock.after(Math.max(LEAST_WAIT_MS, ms), () => {
      cancelTimer = undefined;
      tick();
    });
  }

  /** Back to the normal map. */
  function leave(to: 'idle' | 'off'): void {
    const wasActive = isActive();
    state = to;
    if (!wasActive) return;
    hooks.setMercShot(null);
    hooks.applyShot(false, hooks.getNormalPixelRatio());
    report();
  }

  function startLoading(now: number): void {
    loadFromMs = now;
    quietFromMs = null;
    textureCeiling = 0;
    requestsBefore = requestsOf(hooks.getMercStats());
    if (!hooks.isMercVisible()) {
      startRendering(now);
      return;
    }
    state = 'loading';
    const budget = computeShotNodeBudget(hooks.getDeviceProfile());
    textureCeiling = budget.textureBudgetBytes;
    hooks.setMercShot(hooks.makeMercOpts(budget));
    report();
    wait(SHOT_POLL_MS);
  }

  function isLoaded(now: number): boolean {
    if (now - loadFromMs >= SHOT_MAX_LOAD_MS) return true;
    if (hooks.isMercDirty()) {
      quietFromMs = null;
      hooks.poke();
      return false;
    }
    if (textureCeiling && (hooks.getMercStats()?.textureBytes ?? 0) >= textureCeiling) return true;
    quietFromMs = hooks.isLoadDone() ? (quietFromMs ?? now) : null;
    return quietFromMs !== null && now - quietFromMs >= SHOT_SETTLE_QUIET_MS;
  }

  function startRendering(now: number): void {
    buffer = computeShotPixelRatio(hooks.getLimits());
    state = 'rendering';
    renderFromMs = now;
    hasFrame = false;
    hooks.applyShot(true, buffer.pixelRatio);
    report();
    wait(SHOT_POLL_MS);
  }

  function becomeReady(now: number): void {
    state = 'ready';
    readyMs = Math.round(now - loadFromMs);
    snapshot = measure();
    report();
  }

  function measure(): object {
    const limits = hooks.getLimits();
    const { pixelRatio, bufW, bufH, maxPixels, maxDim } = buffer ?? computeShotPixelRatio(limits);
    const { maxRenderbufferSize, maxTextureSize, maxViewportDims } = limits;
    const mercStats = hooks.getMercStats();
    const requests = requestsOf(mercStats);
    return {
      enabled: state !== 'off',
      state,
      pixelRatio,
      normalPixelRatio: hooks.getNormalPixelRatio(),
      bufferSize: [bufW, bufH],
      limits: { maxRenderbufferSize, maxTextureSize, maxViewportDims, maxPixels, maxDim },
      readyMs,
      tilesLoaded: {
        heightRequests: Math.max(0, requests.heights - requestsBefore.heights),
        pictureRequests: Math.max(0, requests.pictures - requestsBefore.pictures),
        heights: mercStats?.heights ?? 0,
        pictures: mercStats?.pictures ?? 0,
        fields: mercStats?.fields ?? 0,
        nodes: mercStats?.nodes ?? 0,
        wanted: mercStats?.wanted ?? 0,
      },
      gpuMemoryMB: estimateGpuMemoryMB({ ...limits, bufW, bufH, mercStats }),
    };
  }

  function onCameraMove(now = clock.ticksMs()): void {
    if (state === 'off') return;
    takePose();
    stillFromMs = now;
    leave('idle');
    wait(SHOT_STILL_MS);
  }

  function tick(now = clock.ticksMs()): void {
    if (state === 'off') return;
    if (takePose() || hooks.isMoving()) {
      onCameraMove(now);
      return;
    }
    if (state === 'idle') {
      if (!hooks.canActivate()) stillFromMs = now;
      const leftMs = stillFromMs + SHOT_STILL_MS - now;
      if (leftMs <= 0) startLoading(now);
      else wait(leftMs);
    } else if (state === 'loading') {
      // Frames come more often, and to look costs more than they have time for.
      const isDue = now - lookedMs >= SHOT_POLL_MS;
      if (isDue) lookedMs = now;
      if (isDue && isLoaded(now)) startRendering(now);
      else wait(SHOT_POLL_MS);
    } else if (state === 'rendering') {
      const sinceMs = now - renderFromMs;
      const isSettled = hasFrame && (sinceMs >= SETTLE_MS || hooks.isRenderSettled());
      if (isSettled || sinceMs >= MAX_RENDER_MS) becomeReady(now);
      else wait(SHOT_POLL_MS);
    }
  }

  function setEnabled(on: boolean): void {
    if (on === (state !== 'off')) return;
    if (!on) {
      stopTimer();
      leave('off');
      return;
    }
    state = 'idle';
    takePose();
    stillFromMs = clock.ticksMs();
    wait(SHOT_STILL_MS);
  }

  return {
    get enabled() {
      return state !== 'off';
    },
    get state() {
      return state;
    },
    isLoading: () => state === 'loading',
    isHighRes,
    isActive,
    indicator,
    setEnabled,
    onCameraMove,
    tick,

    // No timer: a hot phone must not begin anew a second later.
    cancel() {
      if (state === 'off') return;
      stopTimer();
      stillFromMs = clock.ticksMs();
      leave('idle');
    },

    onFrameDrawn(now = clock.ticksMs()) {
      if (state !== 'rendering') return;
      hasFrame = true;
      if (hooks.isRenderSettled()) becomeReady(now);
    },

    /** Another layer is shown: what it lacks is loaded while the high resolution stays. */
    onContentChange(now = clock.ticksMs()) {
      if (state !== 'ready' || !hooks.hasPendingWork()) return;
      state = 'loading';
      loadFromMs = now;
      quietFromMs = null;
      report();
      wait(SHOT_POLL_MS);
    },

    stats: () => (state === 'ready' ? snapshot : measure()),
    dispose: () => setEnabled(false),
  };
}

// Measures the frames that the loop draws, and never asks for one: the time between them, the page's own
// work, the graphics processor's, and what was drawn.
import type { WebGLRenderer } from 'three';
import type { Clock } from '../../core/runtime.ts';

/** A longer pause ends a run of frames. */
const GAP_MS = 250;
const KEPT_MS = 2000;
const RATE_MS = 1000;
const IDLE_MS = 500;
/** Results come some frames late; more are not waited for. */
const MOST_QUERIES = 8;

/** The browser's types leave it out. */
interface TimerExtension {
  readonly TIME_ELAPSED_EXT: number;
  readonly GPU_DISJOINT_EXT: number;
}

interface Frame {
  readonly t: number;
  /** NaN for the first of a run. */
  readonly dt: number;
  readonly cpu: number;
}

export interface FrameLog {
  readonly t0: number;
  readonly frames: (Frame & { readonly calls: number; readonly tris: number })[];
  readonly gpu: number[];
}

/** Milliseconds and counts; NaN for what is not known. */
export interface FrameStats {
  readonly idle: boolean;
  readonly fps: number;
  readonly frameMed: number;
  readonly frameMax: number;
  readonly cpuMed: number;
  readonly cpuMax: number;
  readonly gpuMed: number;
  /** The browser tells the graphics processor's time. */
  readonly gpuOk: boolean;
  readonly calls: number;
  readonly tris: number;
  readonly frames: number;
}

/** The upper one of two in the middle. */
const median = (values: readonly number[]): number =>
  [...values].sort((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

const greatest = (values: readonly number[]): number =>
  values.length ? Math.max(...values) : Number.NaN;

function dropBefore(samples: { readonly t: number }[], t: number): void {
  while (samples.length && samples[0].t < t) samples.shift();
}

/** Frames a second over the last one, of a run that ends at `last`. */
function rate(run: readonly Frame[], last: number): number {
  if (run.length < 2) return Number.NaN;
  const intervals = run.filter(({ t }) => t > last - RATE_MS).length - 1;
  return (1000 * intervals) / Math.min(RATE_MS, last - run[0].t);
}

export interface SamplerOptions {
  readonly renderer: Pick<WebGLRenderer, 'info' | 'getContext'>;
  readonly clock: Pick<Clock, 'ticksMs'>;
}

export function createFrameSampler({ renderer, clock }: SamplerOptions) {
  const { info } = renderer;
  const gl = renderer.getContext() as WebGL2RenderingContext;
  let timer: TimerExtension | null = null;
  // One frame is several renders.
  const resetBefore = info.autoReset;
  info.autoReset = false;

  let run: Frame[] = [];
  const gpu: { readonly t: number; readonly ms: number }[] = [];
  const pending: { readonly t: number; readonly query: WebGLQuery }[] = [];
  let open: WebGLQuery | null = null;
  let beganMs = 0;
  let last = Number.NEGATIVE_INFINITY;
  let calls = Number.NaN;
  let tris = Number.NaN;
  let log: FrameLog | null = null;

  /** A graphics context that is lost takes its queries along, and the next one has an extension of its own. */
  function renewTimer(): void {
    const now: TimerExtension | null = gl.getExtension('EXT_disjoint_timer_query_webgl2');
    if (now === timer) return;
    timer = now;
    open = null;
    pending.length = 0;
  }

  function closeQuery(): WebGLQuery | null {
    const query = open;
    if (query && timer) gl.endQuery(timer.TIME_ELAPSED_EXT);
    open = null;
    return query;
  }

  function poll(): void {
    renewTimer();
    if (!timer) return;
    const isDisjoint = Boolean(gl.getParameter(timer.GPU_DISJOINT_EXT));
    while (pending.length) {
      const { t, query } = pending[0];
      if (!gl.getQueryParameter(query, gl.QUERY_RESULT_AVAILABLE)) break;
      pending.shift();
      if (!isDisjoint) {
        const ms = gl.getQueryParameter(query, gl.QUERY_RESULT) / 1e6;
        gpu.push({ t, ms });
        if (log && t >= log.t0) log.gpu.push(ms);
      }
      gl.deleteQuery(query);
    }
    dropBefore(gpu, last - KEPT_MS);
  }

  return {
    begin(): void {
      info.reset();
      beganMs = clock.ticksMs();
      renewTimer();
      if (!timer || open || pending.length >= MOST_QUERIES) return;
      open = gl.createQuery();
      if (open) gl.beginQuery(timer.TIME_ELAPSED_EXT, open);
    },

    /** `now` is the frame's time; `readyMs` went by before `begin`, to make it ready. */
    end(now: number, readyMs = 0): void {
      const cpu = readyMs + clock.ticksMs() - beganMs;
      const query = closeQuery();
      if (query) pending.push({ t: now, query });
      calls = info.render.calls;
      tris = info.render.triangles;
      const sinceMs = now - last;
      const isFirst = sinceMs > GAP_MS;
      if (isFirst) run = [];
      const frame = { t: now, dt: isFirst ? Number.NaN : sinceMs, cpu };
      run.push(frame);
      log?.frames.push({ ...frame, calls, tris });
      last = now;
      dropBefore(run, now - KEPT_MS);
      poll();
    },

    poll,

    stats(): FrameStats {
      const intervals = run.map(({ dt }) => dt).filter(Number.isFinite);
      const work = run.map(({ cpu }) => cpu);
      return {
        idle: clock.ticksMs() - last > IDLE_MS,
        fps: rate(run, last),
        frameMed: median(intervals),
        frameMax: greatest(intervals),
        cpuMed: median(work),
        cpuMax: greatest(work),
        gpuMed: median(gpu.map(({ ms }) => ms)),
        gpuOk: timer !== null,
        calls,
        tris,
        frames: run.length,
      };
    },

    /** For measurements: every frame from now on. */
    startLog(): void {
      log = { t0: clock.ticksMs(), frames: [], gpu: [] };
    },

    stopLog(): FrameLog | null {
      poll();
      const ended = log;
      log = null;
      return ended;
    },

    dispose(): void {
      info.autoReset = resetBefore;
      const query = closeQuery();
      if (query) gl.deleteQuery(query);
      for (const each of pending.splice(0)) gl.deleteQuery(each.query);
    },
  };
}

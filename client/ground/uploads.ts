// The page's queue to the GPU. A burst of pictures is spread over frames, a small share of each, instead of
// stalling one.
import type { CompressedTexture, Texture, WebGLRenderer } from 'three';
import type { Clock } from '../core/runtime.ts';
import type { UploadPriority, UploadQueue } from './upload-queue.ts';

/** Of a frame: a quarter of it where frames are longer than this allows, but never so long that the page seems stuck. */
const UPLOAD_MS = 4;
const LONG_FRAME_SHARE = 0.25;
const UPLOAD_LONGEST_MS = 60;
/** Jobs in `UPLOAD_MS`. */
const UPLOAD_MAX = 8;
const IDLE_UPLOAD_MAX = 1;
const CHECK_QUIET_MS = 500;
const CHECK_MAX = 64;
/** Error flags to clear before textures are tried again one by one. */
const FLAGS_MAX = 16;

type Alive = (() => boolean) | null | undefined;

interface Job {
  readonly prio: UploadPriority;
  readonly alive: Alive;
  /** Answers once the work is done; never rejects. */
  run(renderer: WebGLRenderer): void | Promise<void>;
  drop(): void;
}

/** What the queue asks of the renderer; its texture records are not typed. */
interface GpuTexture {
  __webglTexture?: object;
}

const FOREGROUND = 0;
const IDLE = 2;

function classOf({ prio }: Job): number {
  const value = typeof prio === 'function' ? prio() : prio;
  return Math.min(value, IDLE);
}

const isCompressed = (texture: Texture): texture is CompressedTexture =>
  (texture as CompressedTexture).isCompressedTexture === true;

export interface CheckedUploadQueue extends UploadQueue {
  /** Finds compressed uploads that failed late; answers how many pictures were given up. */
  check(renderer?: WebGLRenderer | null): number;
}

export function createUploads(
  clock: Pick<Clock, 'after' | 'ticksMs'>,
  warn: (message: string, error?: unknown) => void = console.warn,
): CheckedUploadQueue {
  const q: Job[] = [];
  let uploaded: CompressedTexture[] = [];
  let unchecked: { texture: CompressedTexture; onFail: () => void }[] = [];
  let cancelCheck: (() => void) | undefined;
  /** When the next frame was asked for at once: it comes as late as a frame is long. */
  let pokedMs: number | undefined;
  const counts = {
    prepN: 0,
    prepMs: 0,
    lastFrameJobs: 0,
    lastFrameFg: 0,
    lastFrameIdle: 0,
    maxFrameJobs: 0,
    n: 0,
    ms: 0,
    maxMs: 0,
    frames: 0,
    failed: 0,
    checks: 0,
    mipsFreed: 0,
    mipsFreedBytes: 0,
  };

  function enqueue(job: Job): void {
    q.push(job);
    (classOf(job) === IDLE ? (queue.wake ?? queue.poke) : queue.poke)?.();
  }

  function upload(
    renderer: WebGLRenderer,
    texture: Texture,
    onFail?: (() => void) | null,
  ): boolean {
    const startMs = clock.ticksMs();
    let isDone = true;
    try {
      renderer.initTexture(texture);
      if (isCompressed(texture)) {
        uploaded.push(texture);
        if (onFail) unchecked.push({ texture, onFail });
      }
    } catch (error) {
      warn('upload failed', error);
      isDone = false;
    }
    const ms = clock.ticksMs() - startMs;
    counts.n++;
    counts.ms += ms;
    counts.maxMs = Math.max(counts.maxMs, ms);
    return isDone;
  }

  /** The first of the most urgent that wait. */
  function choose(): { at: number; kind: number } {
    let best = { at: 0, kind: IDLE + 1 };
    for (const [at, job] of q.entries()) {
      const kind = classOf(job);
      if (kind < best.kind) best = { at, kind };
      if (kind === FOREGROUND) break;
    }
    return best;
  }

  function armCheck(before: { unchecked: number; uploaded: number }): void {
    const isFull = unchecked.length >= CHECK_MAX;
    if (isFull ? before.unchecked >= CHECK_MAX : uploaded.length === before.uploaded) return;
    cancelCheck?.();
    cancelCheck = clock.after(isFull ? 0 : CHECK_QUIET_MS, () => void queue.check());
  }

  /** Uploads again what may have failed; answers how many were given up. */
  function repair(
    renderer: WebGLRenderer,
    suspects: readonly { texture: CompressedTexture; onFail: () => void }[],
  ): number {
    const gl = renderer.getContext();
    counts.checks++;
    if (gl.isContextLost() || gl.getError() === gl.NO_ERROR) return 0;
    for (let i = 0; i < FLAGS_MAX && gl.getError() !== gl.NO_ERROR; i++);
    let lost = 0;
    for (const { texture, onFail } of suspects) {
      const record = renderer.properties.get(texture) as GpuTexture;
      if (!record.__webglTexture) continue;
      let isFine = false;
      try {
        texture.needsUpdate = true;
        renderer.initTexture(texture);
        isFine = gl.getError() === gl.NO_ERROR;
      } catch {
        // Counted below.
      }
      if (isFine) continue;
      lost++;
      try {
        onFail();
      } catch (error) {
        warn('upload repair failed', error);
      }
    }
    counts.failed += lost;
    warn(
      `compressed upload: a GL error among ${suspects.length} pictures; uploaded again, ${lost} rebuilt as raw`,
    );
    return lost;
  }

  const queue: CheckedUploadQueue = {
    q,
    get lastFrameFg() {
      return counts.lastFrameFg;
    },
    hasForeground: () => q.some((job) => classOf(job) < IDLE),
    renderer: null,
    poke: null,
    wake: null,

    add(texture, onFail, alive, prio = 0) {
      if (!queue.renderer) return Promise.resolve(true);
      return new Promise<boolean>((done) => {
        enqueue({
          prio,
          alive,
          run: (renderer) => done(upload(renderer, texture, onFail)),
          drop: () => done(false),
        });
      });
    },

    async prepare<Value>(
      task: () => Value | Promise<Value>,
      alive: Alive,
      prio: UploadPriority = 0,
    ): Promise<Value | false> {
      if (!queue.renderer) {
        await Promise.resolve();
        return alive?.() === false ? false : task();
      }
      return new Promise<Value | false>((done, fail) => {
        const run = () => {
          const startMs = clock.ticksMs();
          try {
            done(task());
          } catch (error) {
            fail(error);
          }
          counts.prepN++;
          counts.prepMs += clock.ticksMs() - startMs;
        };
        enqueue({ prio, alive, run, drop: () => done(false) });
      });
    },

    pump(renderer = queue.renderer, { allowLow = true } = {}): number {
      if (!q.length || !renderer || renderer.getContext().isContextLost()) return 0;
      const before = { unchecked: unchecked.length, uploaded: uploaded.length };
      const startMs = clock.ticksMs();
      const frameMs = startMs - (pokedMs ?? startMs);
      pokedMs = undefined;
      const shareMs = Math.min(UPLOAD_LONGEST_MS, LONG_FRAME_SHARE * frameMs);
      const budgetMs = Math.max(UPLOAD_MS, shareMs);
      const most = UPLOAD_MAX * (budgetMs / UPLOAD_MS);
      counts.frames++;
      let foreground = 0;
      let idle = 0;
      for (let taken = 0; q.length && taken < most; taken++) {
        if (taken > 0 && clock.ticksMs() - startMs >= budgetMs) break;
        const { at, kind } = choose();
        const isRoomForIdle = allowLow && foreground === 0 && idle < IDLE_UPLOAD_MAX;
        if (kind === IDLE && !isRoomForIdle) break;
        const [job] = q.splice(at, 1);
        if (job.alive?.() === false) {
          job.drop();
          continue;
        }
        void job.run(renderer);
        if (kind === IDLE) idle++;
        else foreground++;
      }
      const jobs = foreground + idle;
      counts.lastFrameJobs = jobs;
      counts.maxFrameJobs = Math.max(counts.maxFrameJobs, jobs);
      counts.lastFrameFg = foreground;
      counts.lastFrameIdle = idle;
      if (q.length) {
        if (q.some((job) => classOf(job) !== IDLE)) {
          pokedMs = clock.ticksMs();
          queue.poke?.();
        } else if (allowLow) (queue.wake ?? queue.poke)?.();
      }
      armCheck(before);
      return jobs;
    },

    /**
     * A compressed upload can fail inside the driver, and asking for that waits until the GPU has
     * finished: once a burst. After it, nobody reads the pictures' own copies again.
     */
    check(renderer = queue.renderer): number {
      cancelCheck?.();
      cancelCheck = undefined;
      const [suspects, done] = [unchecked, uploaded];
      [unchecked, uploaded] = [[], []];
      const lost = renderer && suspects.length ? repair(renderer, suspects) : 0;
      for (const texture of done) {
        counts.mipsFreed += texture.mipmaps?.length ?? 0;
        counts.mipsFreedBytes += (texture.userData.bytes as number | undefined) ?? 0;
        texture.mipmaps = [];
      }
      return lost;
    },

    stat() {
      const { mipsFreedBytes, ...rest } = counts;
      const rounded = Object.entries(rest).map(([name, value]) => [name, Math.round(value)]);
      return {
        ...Object.fromEntries(rounded),
        queued: q.length,
        unchecked: unchecked.length,
        mipsFreedMB: Math.round(mipsFreedBytes / 2 ** 20),
      };
    },
  };
  return queue;
}

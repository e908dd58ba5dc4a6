// Keeps a slow device from falling behind. The browser takes frames faster than it draws them, and then has the whole
// page wait for all of them: at the next texture that is sent, or the next name that is lettered.
import type { Clock } from '../../core/runtime.ts';

/**
 * From then on little is gained by readying a frame while the device draws the one before. Two or three of a shorter
 * time may be on their way together.
 */
const LONG_MS = 100;
/** Longer than any device takes for a frame, and than those that are known to tell take for a program. */
const UNKNOWN_MS = 3000;
const KNOWN_MS = 10_000;

export interface FrameQueue {
  /** A frame was handed to the device. */
  sent(): void;
  /** A program was. Firefox links it among the frames, and keeps the page waiting at the next one. */
  sentProgram(): void;
  /** Whether the next one is to wait for it. */
  isFull(): boolean;
}

export function createFrameQueue(
  gl: WebGL2RenderingContext,
  clock: Pick<Clock, 'ticksMs'>,
): FrameQueue {
  let fence: WebGLSync | null = null;
  let sentMs = 0;
  /** By the last frame that was waited for. */
  let isSlow = false;
  /** For so long it is waited for. Some devices never tell. */
  let patienceMs = UNKNOWN_MS;

  function setFence(): void {
    fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
    sentMs = clock.ticksMs();
  }

  return {
    sent() {
      if (!fence) setFence();
    },

    sentProgram() {
      // One of a lost graphics context is gone with it.
      if (fence && gl.isSync(fence)) gl.deleteSync(fence);
      setFence();
      isSlow = true;
    },

    isFull() {
      if (!fence || !gl.isSync(fence)) {
        fence = null;
        return false;
      }
      const sinceMs = clock.ticksMs() - sentMs;
      const isDrawn = gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.UNSIGNALED;
      const isLost = !isDrawn && sinceMs >= patienceMs;
      // What was drawn while nobody looked tells nothing.
      if (isDrawn && sinceMs < LONG_MS) isSlow = false;
      if (!isDrawn && sinceMs >= LONG_MS) isSlow = true;
      if (isDrawn) patienceMs = KNOWN_MS;
      else if (isLost && patienceMs < KNOWN_MS) patienceMs = 0;
      // What a silent device was given goes on being asked about: it may be a slow one.
      if (isDrawn || (isLost && patienceMs > 0)) {
        gl.deleteSync(fence);
        fence = null;
      }
      return !isDrawn && !isLost && isSlow;
    },
  };
}

// Keeps a slow device from falling behind. The browser takes frames faster than it draws them, and then has the whole
// page wait for all of them: at the next texture that is sent, or the next name that is lettered.
import type { Clock } from '../../core/runtime.ts';

/**
 * From then on little is gained by readying a frame while the device draws the one before. Two or three of a shorter
 * time may be on their way together.
 */
const LONG_MS = 100;
/** Longer than any device takes for a frame. */
const LOST_MS = 3000;

export interface FrameQueue {
  /** A frame was handed to the device. */
  sent(): void;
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
  /** Some devices never tell when they have drawn. */
  let hasTold = false;

  return {
    sent() {
      if (fence) return;
      fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
      sentMs = clock.ticksMs();
    },

    isFull() {
      // With its graphics context it is gone too.
      if (!fence || !gl.isSync(fence)) {
        fence = null;
        return false;
      }
      const sinceMs = clock.ticksMs() - sentMs;
      const isLost = sinceMs >= LOST_MS;
      const isDrawn = gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.UNSIGNALED;
      // What was drawn while nobody looked tells nothing.
      if (isDrawn && sinceMs < LONG_MS) isSlow = false;
      if (!isDrawn && sinceMs >= LONG_MS) isSlow = true;
      hasTold ||= isDrawn;
      // A silent device is asked about its first frame for ever, and holds up none after it.
      if (isDrawn || (isLost && hasTold)) {
        gl.deleteSync(fence);
        fence = null;
      }
      return !isDrawn && !isLost && isSlow;
    },
  };
}

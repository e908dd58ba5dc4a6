// Notices a device that struggles: it counts how many frames of a moving camera were slow over the last
// minute, and speaks up once.
import type { Clock } from '../../core/runtime.ts';

const WINDOW_MS = 60_000;
/** More slow frames than this, and at least this share of all. */
const TRIP_SLOW = 120;
const TRIP_SHARE = 0.25;
/** A longer frame is slow: fewer than 25 a second. */
const SLOW_MS = 40;
/** So long a wait tells of a page in the background, not of the device. */
const STALL_MS = 500;
/** Frames right after the page has come back do not count. */
const RESUME_MS = 1000;

/** A power of two, above a minute of 240 frames a second. */
const SLOTS = 2 ** 14;
const MASK = SLOTS - 1;

export interface FrameRecord {
  readonly slow: number;
  readonly frames: number;
  readonly windowMs: number;
}

export interface FrameWatch {
  readonly armed: boolean;
  /** A drawn frame of a moving camera. */
  frame(now: number, sinceLastMs: number): void;
  rearm(): void;
  disarm(): void;
}

export interface FrameWatchOptions {
  readonly clock: Pick<Clock, 'ticksMs'>;
  onTrip(record: FrameRecord): void;
  readonly armed?: boolean;
  readonly doc?: Pick<Document, 'visibilityState' | 'addEventListener'>;
}

export function createFrameWatch({
  clock,
  onTrip,
  armed = true,
  doc = document,
}: FrameWatchOptions): FrameWatch {
  // A ring, so that a frame makes no objects.
  const times = new Float64Array(SLOTS);
  const slowFlags = new Uint8Array(SLOTS);
  let first = 0;
  let frames = 0;
  let slow = 0;
  let resumeMs = Number.NEGATIVE_INFINITY;
  let isArmed = armed;

  function clear(): void {
    first = 0;
    frames = 0;
    slow = 0;
  }

  function dropOldest(): void {
    slow -= slowFlags[first];
    first = (first + 1) & MASK;
    frames--;
  }

  doc.addEventListener('visibilitychange', () => {
    if (doc.visibilityState === 'visible') resumeMs = clock.ticksMs() + RESUME_MS;
  });

  return {
    get armed() {
      return isArmed;
    },

    frame(now, sinceLastMs) {
      if (!isArmed || now < resumeMs || sinceLastMs >= STALL_MS) return;
      if (doc.visibilityState === 'hidden') return;
      while (frames > 0 && times[first] < now - WINDOW_MS) dropOldest();
      if (frames === SLOTS) dropOldest();
      const at = (first + frames) & MASK;
      const isSlow = sinceLastMs > SLOW_MS ? 1 : 0;
      times[at] = now;
      slowFlags[at] = isSlow;
      frames++;
      slow += isSlow;
      if (slow <= TRIP_SLOW || slow < TRIP_SHARE * frames) return;
      const record = { slow, frames, windowMs: WINDOW_MS };
      isArmed = false;
      clear();
      onTrip(record);
    },

    rearm() {
      clear();
      isArmed = true;
    },

    disarm() {
      clear();
      isArmed = false;
    },
  };
}

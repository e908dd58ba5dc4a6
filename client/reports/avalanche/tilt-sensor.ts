// The phone as a bubble level: it lies on the snow, screen up.
import { slopeFromGravity } from '../../ground/readouts/phone-slope.ts';

export interface TiltSample {
  /** From level. */
  readonly tiltDeg: number;
  /** Toward the high side, on the screen: x right, y down, each from -1 to 1. */
  readonly bubble: { readonly x: number; readonly y: number };
}

export interface TiltSensor {
  /** A person has to allow it first. */
  readonly needsPermission: boolean;
  /** Only from a tap. */
  requestPermission(): Promise<boolean>;
  start(): void;
  stop(): void;
}

const STEADY = 0.2;

/** Phones differ in the sign of what they feel: the bubble runs uphill on all of them. */
export function bubbleFromGravity(ax: number, ay: number, az: number): TiltSample['bubble'] | null {
  if (slopeFromGravity(ax, ay, az) === null) return null;
  const pull = Math.hypot(ax, ay, az) * (az < 0 ? -1 : 1);
  return { x: ax / pull, y: -ay / pull };
}

/** Keeps a reading still in the wind. */
const lowPass = (before: number | undefined, next: number) =>
  before === undefined || Number.isNaN(before) ? next : before + STEADY * (next - before);

type MotionEvents = Partial<{ requestPermission(): Promise<string> }> | undefined;

/** `onSample` is called up to 60 times a second. */
export function createTilt(
  onSample: (sample: TiltSample) => void,
  events: MotionEvents = globalThis.DeviceMotionEvent as MotionEvents,
  page: EventTarget = globalThis,
): TiltSensor {
  let isGranted = false;
  let last: TiltSample | null = null;
  let life: AbortController | null = null;

  function take({ accelerationIncludingGravity: pull }: DeviceMotionEvent): void {
    const { x, y, z } = pull ?? {};
    if (x == null || y == null || z == null) return;
    const [tilt, bubble] = [slopeFromGravity(x, y, z), bubbleFromGravity(x, y, z)];
    if (tilt === null || !bubble) return;
    last = {
      tiltDeg: lowPass(last?.tiltDeg, tilt),
      bubble: { x: lowPass(last?.bubble.x, bubble.x), y: lowPass(last?.bubble.y, bubble.y) },
    };
    onSample(last);
  }

  return {
    get needsPermission() {
      return events?.requestPermission !== undefined && !isGranted;
    },
    async requestPermission() {
      if (events?.requestPermission && !isGranted) {
        isGranted = (await events.requestPermission().catch(() => 'denied')) === 'granted';
        return isGranted;
      }
      return true;
    },
    start() {
      if (life || !events) return;
      life = new AbortController();
      const { signal } = life;
      page.addEventListener('devicemotion', take as EventListener, { passive: true, signal });
    },
    stop() {
      life?.abort();
      life = null;
    },
  };
}

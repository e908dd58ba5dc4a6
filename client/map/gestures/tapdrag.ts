// Tells taps from drags. Pure; positions are CSS pixels, times milliseconds.

/** A press that moves farther is a drag. */
export const DRAG_START_PX = 8;
/** A press that lasts longer is no tap. */
export const HOLD_MS = 450;

export interface Press {
  readonly pointerId: number;
  readonly clientX: number;
  readonly clientY: number;
  readonly t: number;
  readonly button?: number;
  readonly pointerType?: string;
  /** Pointers down, this one among them. */
  readonly fingers?: number;
}

export interface Release {
  readonly pointerId: number;
  readonly clientX?: number;
  readonly clientY?: number;
  readonly t?: number;
}

export type TapCandidate = Required<Omit<Press, 'fingers'>>;

export interface TapPress {
  /** The press that may still become a tap. */
  readonly candidate: TapCandidate | null;
  down(press: Press): TapCandidate | null;
  cancel(): void;
  /** The press, when it was a tap. */
  up(release: Release): TapCandidate | null;
}

export function createTapPress({ movePx = DRAG_START_PX, holdMs = HOLD_MS } = {}): TapPress {
  let candidate: TapCandidate | null = null;
  return {
    get candidate() {
      return candidate;
    },
    down({ fingers = 1, button = 0, pointerType = '', ...press }) {
      candidate = fingers > 1 ? null : { ...press, button, pointerType };
      return candidate;
    },
    cancel() {
      candidate = null;
    },
    up({ pointerId, clientX, clientY, t }) {
      const press = candidate;
      if (press?.pointerId !== pointerId) return null;
      candidate = null;
      const dx = (clientX ?? press.clientX) - press.clientX;
      const dy = (clientY ?? press.clientY) - press.clientY;
      const isTap = Math.hypot(dx, dy) <= movePx && (t ?? press.t) - press.t <= holdMs;
      return isTap ? press : null;
    },
  };
}

/** What a second tap that drags does: empty until it has moved far enough to tell. */
export function dragAxis(dx: number, dy: number, threshold = DRAG_START_PX): '' | 'yaw' | 'zoom' {
  if (Math.hypot(dx, dy) <= threshold) return '';
  return Math.abs(dx) >= Math.abs(dy) ? 'yaw' : 'zoom';
}

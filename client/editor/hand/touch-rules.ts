// What a press on the map does while a tour is drawn, by what presses: pens draw, fingers move the map unless they
// rest. Pure.

/** Milliseconds, and CSS pixels. */
export const TOUCH = {
  /** Held still for so long, a press takes hold or paints. */
  HOLD_MS: 380,
  SLOP_PX: 10,
  PEN_SLOP_PX: 5,
  /** A stroke so young and short was the first finger of two. */
  HANDOVER_MS: 320,
  HANDOVER_PX: 40,
  /** Two fingers tap to take a step back. */
  TWO_TAP_MS: 300,
  TWO_TAP_SLOP_PX: 16,
  VIBRATE_MS: 12,
} as const;

export type Input = 'mouse' | 'touch' | 'pen';

/** How near a press must be to a circle, and to the route. */
export const REACH: Readonly<Record<Input, { readonly dot: number; readonly line: number }>> = {
  mouse: { dot: 16, line: 12 },
  touch: { dot: 26, line: 22 },
  pen: { dot: 18, line: 14 },
};

/** 'tell': of a route that can't be bent. */
export type Role = 'paint' | 'grab' | 'erase' | 'nav' | 'tell';

export interface Press {
  readonly type: 'touch' | 'pen';
  readonly buttons: number;
  readonly button: number;
  readonly isOnDot: boolean;
  readonly isOnLine: boolean;
  /** On a part of it that can't be bent: whoever rests there means to, and does not paint on from the tour's end. */
  readonly isOnFixed: boolean;
  /** Where the tour ends, and is painted on. */
  readonly isOnEnd: boolean;
  /** What lies on the map is another brush's. */
  readonly isNewBrush: boolean;
  /** One finger paints. */
  readonly isBrushOn: boolean;
  readonly isPenSeen: boolean;
}

const ERASER_BIT = 32;
const ERASER = 5;
const SIDE_BIT = 2;

/** At once, and once it has rested. */
export function pointerRole(press: Press): { readonly now: Role; readonly hold: Role | null } {
  const { type, buttons, button, isOnDot, isOnLine, isOnFixed, isOnEnd } = press;
  const { isNewBrush, isBrushOn, isPenSeen } = press;
  const canGrab = !isNewBrush && (isOnDot || isOnLine);
  if (type === 'pen') {
    if (buttons & ERASER_BIT || button === ERASER) {
      return { now: isOnDot ? 'erase' : 'nav', hold: null };
    }
    if (buttons & SIDE_BIT) return { now: canGrab ? 'grab' : 'nav', hold: null };
    if (isOnDot && canGrab && !isOnEnd) return { now: 'grab', hold: null };
    return { now: 'paint', hold: canGrab ? 'grab' : null };
  }
  if (isBrushOn && !isPenSeen) return { now: 'paint', hold: canGrab ? 'grab' : null };
  if (isOnEnd) return { now: 'nav', hold: 'paint' };
  return { now: 'nav', hold: canGrab ? 'grab' : isOnFixed ? 'tell' : 'paint' };
}

export interface TwoFingers {
  readonly startMs: number;
  readonly endMs: number;
  /** The farthest that any of them has moved. */
  readonly movedPx: number;
  /** The most at a time. */
  readonly fingers: number;
}

export const isTwoFingerTap = ({ startMs, endMs, movedPx, fingers }: TwoFingers): boolean =>
  fingers === 2 && endMs - startMs <= TOUCH.TWO_TAP_MS && movedPx <= TOUCH.TWO_TAP_SLOP_PX;

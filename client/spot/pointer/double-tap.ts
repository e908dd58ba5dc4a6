// Two quick touches. The first is held back until it is certain that no second one follows: then it acts,
// else it never does. The second zooms in, or turns or zooms the view when it drags.
import type { Clock } from '../../core/runtime.ts';
import { DRAG_START_PX, dragAxis, HOLD_MS } from '../../map/gestures/tapdrag.ts';
import { ZOOM } from '../../map/gestures/zoom-table.ts';
import type { CameraGestures } from '../../map/map-handle.ts';

/** Milliseconds and CSS pixels between the two. */
const DTAP = { wait: 250, slop: 40 };

export interface PagePoint {
  readonly clientX: number;
  readonly clientY: number;
}
/** Times are the event's own: on a busy page it is heard late. */
type TouchPoint = PagePoint & { readonly pointerId: number; readonly timeStamp: number };

interface SecondTap {
  readonly id: number;
  readonly x0: number;
  readonly y0: number;
  readonly t0: number;
  /** Where the camera has followed to. */
  lx: number;
  ly: number;
  axis: ReturnType<typeof dragAxis>;
}

export interface DoubleTapParts {
  readonly clock: Pick<Clock, 'after'>;
  readonly gestures: Pick<
    CameraGestures,
    'doubleTapZoom' | 'dragYaw' | 'dragYawStart' | 'dragZoom' | 'dragZoomStart'
  >;
  windowSize(): readonly [w: number, h: number];
  /** The scene has moved. */
  poke(): void;
  capture(pointerId: number): void;
  /** A held tap acts after all. */
  tap(at: PagePoint): void;
}

export function createDoubleTap({ clock, gestures, ...parts }: DoubleTapParts) {
  let pend: (PagePoint & { readonly t: number }) | null = null;
  let cancel: (() => void) | undefined;
  let second: SecondTap | null = null;

  function takeHeld() {
    const held = pend;
    cancel?.();
    cancel = undefined;
    pend = null;
    return held;
  }

  function flush(): void {
    const held = takeHeld();
    if (held) parts.tap(held);
  }

  return {
    hold({ clientX, clientY, timeStamp: t }: TouchPoint): void {
      flush();
      pend = { clientX, clientY, t };
      cancel = clock.after(DTAP.wait, flush);
    },

    isSecond: (pointerId: number) => second?.id === pointerId,

    /** True when a press, the only finger down, is the second of a pair. */
    dtapDown({ pointerId, clientX, clientY, timeStamp: t0 }: TouchPoint): boolean {
      if (!pend) return false;
      const away = Math.hypot(clientX - pend.clientX, clientY - pend.clientY);
      if (t0 - pend.t > DTAP.wait || away > DTAP.slop) {
        flush();
        return false;
      }
      takeHeld();
      second = {
        id: pointerId,
        x0: clientX,
        y0: clientY,
        t0,
        lx: clientX,
        ly: clientY,
        axis: '',
      };
      parts.capture(pointerId);
      return true;
    },

    /** A second finger came down. */
    dtapAbort(): void {
      takeHeld();
      second = null;
    },

    move({ pointerId, clientX, clientY }: TouchPoint): void {
      if (second?.id !== pointerId) return;
      const [w, h] = parts.windowSize();
      const [dx, dy] = [clientX - second.lx, clientY - second.ly];
      if (!second.axis) {
        second.axis = dragAxis(clientX - second.x0, clientY - second.y0);
        if (!second.axis) return;
        if (second.axis === 'yaw') gestures.dragYawStart();
        else gestures.dragZoomStart(second.x0, second.y0);
      } else {
        if (second.axis === 'yaw') gestures.dragYaw((-dx * ZOOM.dragYawPerWidth) / (w || 400));
        else gestures.dragZoom((dy * ZOOM.dragPerHeight) / (h || 800));
        parts.poke();
      }
      second.lx = clientX;
      second.ly = clientY;
    },

    end({ pointerId, clientX, clientY, timeStamp }: TouchPoint, isReleased: boolean): void {
      if (second?.id !== pointerId) return;
      const { x0, y0, t0, axis } = second;
      second = null;
      const isTap =
        isReleased &&
        !axis &&
        timeStamp - t0 <= HOLD_MS &&
        Math.hypot(clientX - x0, clientY - y0) <= DRAG_START_PX;
      if (isTap) gestures.doubleTapZoom(x0, y0);
    },
  };
}

export type DoubleTap = ReturnType<typeof createDoubleTap>;

// A phone's sheet that a finger pulls to one of its heights by its head, and lowers or raises with a tap. What lies
// under the head pulls it too, where a finger sets out up or down on it.
import type { Clock } from '../../core/runtime.ts';
import { windowSize } from '../../core/window-size.ts';
import {
  hasMiddle,
  type SheetHeights,
  type SheetState,
  STATES,
  sheetHeights,
  sheetSnap,
  sheetTap,
} from './sheet-heights.ts';

const TAP_PX = 6;
const BEYOND_PX = 12;
/** After such a rest a release is no flick. */
const REST_MS = 120;
/** So far above one height, the sheet looks like the next. */
const ABOVE_PX = 40;
/** So far a finger goes before it tells where to. */
const SETS_OUT_PX = 10;
/** Not the one that stands for the whole head: keys press it, and fingers pull by it. */
const CONTROLS = 'button:not([aria-expanded]), textarea, input';

export interface PulledSheet {
  readonly state: SheetState;
  readonly isPulled: boolean;
  /** Else it is either low or as high as it gets. */
  readonly hasMiddle: boolean;
  /** Also after the window has changed. Noted for later where the panel is no such sheet. */
  setState(state: SheetState): void;
  /** The panel has another form from now on. */
  clear(): void;
}

export interface PulledSheetHost {
  readonly clock: Clock;
  /** Elsewhere the panel has another form. */
  isSheet(): boolean;
  /** What a finger also pulls it by, while it doesn't scroll. Along it, the finger has other work there. */
  readonly below?: HTMLElement;
  /** What stands in the sheet above its usual middle height. */
  extraPx?(): number;
  /** So high do the map's controls ride: along with the finger, but never to the top. */
  moved(ridePx: number, look: SheetState): void;
  /** A finger has let go of it. In its place, the host sets the state. */
  released(state: SheetState): void;
}

interface Drag {
  readonly pointer: number;
  readonly y0: number;
  readonly from: number;
  height: number;
  speed: number;
  movedPx: number;
  atMs: number;
}

function lookAt(height: number, { line, peek }: SheetHeights): SheetState {
  if (height > peek + ABOVE_PX) return 'full';
  return height > line + ABOVE_PX ? 'peek' : 'line';
}

export function createPulledSheet(
  panel: HTMLElement,
  head: HTMLElement,
  { clock, isSheet, below, extraPx = () => 0, moved, released }: PulledSheetHost,
): PulledSheet {
  let state: SheetState = 'line';
  let drag: Drag | null = null;
  /** By the last finger. A mouse is heard to click after that, too. */
  let wasPulled = false;
  const heights = () => sheetHeights(windowSize()[1], extraPx());

  function write(height: number, look: SheetState): void {
    for (const each of STATES) panel.classList.toggle(`te-${each}`, each === look);
    panel.style.height = `${height}px`;
    moved(drag ? Math.min(height, heights().peek) : height, look);
  }

  const isControl = ({ target }: Event) => target instanceof Element && target.closest(CONTROLS);

  function begin({ pointerId, clientY }: PointerEvent): void {
    const from = panel.getBoundingClientRect().height;
    drag = {
      pointer: pointerId,
      y0: clientY,
      from,
      height: from,
      speed: 0,
      movedPx: 0,
      atMs: clock.ticksMs(),
    };
    panel.classList.add('drag');
    head.setPointerCapture(pointerId);
  }
  head.addEventListener('pointerdown', (event) => {
    if (isSheet() && !isControl(event)) begin(event);
  });
  let down: PointerEvent | null = null;
  below?.addEventListener('pointerdown', (event) => {
    const isFixed = isSheet() && below.parentElement === panel;
    down = isFixed && event.pointerType !== 'mouse' && !isControl(event) ? event : null;
  });
  below?.addEventListener('pointermove', (event) => {
    if (down?.pointerId !== event.pointerId || !event.buttons) return;
    const [x, y] = [event.clientX - down.clientX, event.clientY - down.clientY].map(Math.abs);
    if (Math.max(x!, y!) < SETS_OUT_PX) return;
    if (y! > x!) begin(event);
    down = null;
  });
  head.addEventListener('pointermove', ({ pointerId, clientY }) => {
    if (drag?.pointer !== pointerId) return;
    const { line, peek, full } = heights();
    const wanted = drag.from - (clientY - drag.y0);
    const height = Math.min(full + BEYOND_PX, Math.max(line - BEYOND_PX, wanted));
    const nowMs = clock.ticksMs();
    drag.speed = (height - drag.height) / Math.max(1, nowMs - drag.atMs);
    drag.movedPx = Math.max(drag.movedPx, Math.abs(clientY - drag.y0));
    Object.assign(drag, { height, atMs: nowMs });
    write(height, lookAt(height, { line, peek, full }));
  });
  function release({ pointerId }: PointerEvent): void {
    if (drag?.pointer !== pointerId) return;
    const { movedPx, height, speed, atMs } = drag;
    drag = null;
    wasPulled = movedPx >= TAP_PX;
    const isRested = clock.ticksMs() - atMs > REST_MS;
    released(wasPulled ? sheetSnap(height, isRested ? 0 : speed, heights()) : state);
  }
  head.addEventListener('pointerup', release);
  head.addEventListener('pointercancel', release);
  // Not with the finger's release: the click that follows it would press what has come under the finger by then.
  head.addEventListener('click', (event) => {
    const isByKey = event.detail === 0;
    if (!isSheet() || isControl(event) || (wasPulled && !isByKey)) return;
    released(sheetTap(state, heights()));
  });

  return {
    get state() {
      return state;
    },
    get isPulled() {
      return drag !== null;
    },
    get hasMiddle() {
      return hasMiddle(heights());
    },
    setState(next) {
      state = next;
      if (!isSheet()) return;
      panel.classList.remove('drag');
      const all = heights();
      write(all[state], state === 'peek' && !hasMiddle(all) ? 'full' : state);
    },
    clear() {
      drag = null;
      panel.classList.remove(...STATES.map((each) => `te-${each}`), 'drag');
      panel.style.height = '';
    },
  };
}

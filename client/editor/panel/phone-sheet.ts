// Where the editor's pieces stand. On a phone held upright it is one sheet over the map with three heights: its row of
// numbers, the profile, and all of it. On its side the phone keeps the panel, in which the profile scrolls with the
// legs. Without a route there is no profile: the map keeps the room.
import './phone-sheet.css';
import type { Clock } from '../../core/runtime.ts';
import type { PanelFrame } from './panel-frame.ts';
import {
  HEAD_PX,
  type SheetState,
  SIDE_STRIP_PX,
  STATES,
  STRIP_PX,
  sheetHeights,
  sheetSnap,
  sheetTap,
} from './sheet-heights.ts';

const PHONE =
  '(max-width: 700px), (orientation: landscape) and (max-height: 500px) and (pointer: coarse)';
const UPRIGHT = '(max-width: 700px) and (orientation: portrait)';
const TAP_PX = 6;
const BEYOND_PX = 12;
/** After such a rest a release is no flick. */
const REST_MS = 120;
/** So much over the profile's height, it covers the map's own buttons. */
const COVERS_PX = 40;
const CONTROLS = 'button, textarea, input';

export interface PhoneSheet {
  setState(state: SheetState): void;
  /** The window, the strip or the editor's own state is another. */
  layout(): void;
}

export interface PhoneSheetHost {
  readonly clock: Clock;
  isOpen(): boolean;
  hasRoute(): boolean;
  /** The profile has come over the map, and the sheet rests. */
  onRaised(): void;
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

export function createPhoneSheet(
  frame: PanelFrame,
  strip: HTMLElement,
  { clock, isOpen, hasRoute, onRaised }: PhoneSheetHost,
): PhoneSheet {
  const { panel, head, line, slot, scroll, files, open } = frame;
  const { body } = document;
  const phone = matchMedia(PHONE);
  const upright = matchMedia(UPRIGHT);
  let state: SheetState = 'line';
  let drag: Drag | null = null;
  /** It was at its lowest, and has not shown the profile alone since. */
  let wasLow = true;

  const isSheet = () => isOpen() && upright.matches;
  const extraPx = () => (strip.classList.contains('ts-head-on') ? HEAD_PX : 0);
  const heights = () => sheetHeights(innerHeight, extraPx());

  function write(height: number, isFull: boolean, ridePx: number): void {
    panel.style.height = `${height}px`;
    body.style.setProperty('--teSheetH', `${ridePx}px`);
    body.classList.toggle('te-sheetfull', isFull);
  }

  function setState(next: SheetState): void {
    state = next;
    if (state !== 'full') wasLow = state === 'line';
    if (!isSheet()) return;
    panel.classList.remove('drag');
    for (const each of STATES) panel.classList.toggle(`te-${each}`, each === state);
    const height = heights()[state];
    write(height, state === 'full', height);
    if (state !== 'full') scroll.scrollTop = 0;
  }

  function layout(): void {
    const isPhone = isOpen() && phone.matches;
    const isBare = isOpen() && !hasRoute();
    body.classList.toggle('te-phone', isSheet());
    body.classList.toggle('te-bare', isBare);
    // A phone has no height to spare for them.
    const place = isPhone ? scroll : panel;
    if (files.parentElement !== place) place.append(files);
    // The lowest sheet shows it too: a tour that somebody has sent is what an empty editor is often opened for.
    if (isBare && isSheet()) line.after(open);
    else if (open.parentElement !== files) files.prepend(open);
    if (isPhone) {
      if (strip.parentElement !== slot) slot.append(strip);
      if (isSheet()) scroll.before(slot);
      else scroll.prepend(slot);
      slot.style.height = `${(isSheet() ? STRIP_PX : SIDE_STRIP_PX) + extraPx()}px`;
    } else if (strip.parentElement === slot) body.append(strip);
    if (isSheet()) {
      setState(state);
      return;
    }
    panel.classList.remove(...STATES.map((each) => `te-${each}`), 'drag');
    panel.style.height = '';
    body.style.removeProperty('--teSheetH');
    body.classList.remove('te-sheetfull');
  }

  head.addEventListener('pointerdown', (event) => {
    const isControl = event.target instanceof Element && event.target.closest(CONTROLS);
    if (!isSheet() || isControl) return;
    const from = panel.getBoundingClientRect().height;
    drag = {
      pointer: event.pointerId,
      y0: event.clientY,
      from,
      height: from,
      speed: 0,
      movedPx: 0,
      atMs: clock.ticksMs(),
    };
    panel.classList.add('drag');
    head.setPointerCapture(event.pointerId);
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
    write(height, height > peek + COVERS_PX, Math.min(height, peek));
  });
  async function tellRaised(): Promise<void> {
    await Promise.allSettled(panel.getAnimations().map(({ finished }) => finished));
    if (state === 'peek' && !drag && isSheet()) onRaised();
  }

  function release({ pointerId }: PointerEvent): void {
    if (drag?.pointer !== pointerId) return;
    const { movedPx, height, speed, atMs } = drag;
    drag = null;
    const isRested = clock.ticksMs() - atMs > REST_MS;
    const isFromLow = wasLow;
    setState(
      movedPx < TAP_PX ? sheetTap(state) : sheetSnap(height, isRested ? 0 : speed, heights()),
    );
    // Once for each time that it comes up: after that, the map is where the person wants it.
    if (isFromLow && state === 'peek') void tellRaised();
  }
  head.addEventListener('pointerup', release);
  head.addEventListener('pointercancel', release);
  for (const query of [phone, upright]) {
    query.addEventListener('change', () => {
      if (isOpen()) layout();
    });
  }
  addEventListener('resize', () => setState(state));
  // Keys reach what lies under the window's edge.
  scroll.addEventListener('focusin', () => {
    if (state !== 'full') setState('full');
  });

  return { setState, layout };
}

// The room of the tour editor that reads hands: mouse, fingers, pen and keys. What it doesn't take belongs to the map.
import { t } from '../../core/language/i18n.ts';
import { TEXT_FIELDS } from '../../core/text-fields.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { Brush } from '../../route/document/types.ts';
import type { Tip } from '../brush/stroke-tips.ts';
import type { ScreenPoint } from '../map/drawn-ground.ts';
import type { EditorContext, EditorHand } from '../rooms.ts';
import { isNewBrush } from '../state.ts';
import { createClickTool } from './click-tool.ts';
import { hoverWords, tourAt } from './hover-words.ts';
import { brushOfKey } from './paint-keys.ts';
import { createRouteHits, NO_DOT } from './route-hits.ts';
import { type Input, isTwoFingerTap, pointerRole, REACH, type Role, TOUCH } from './touch-rules.ts';
import { createWaypointDots } from './waypoint-dots.ts';
import { startDrag, type WaypointDrag } from './waypoint-drag.ts';

const OWN_PANELS = ':is(#sheetTour, #teMapTools, #teNoteBox)';
/** Nobody paints behind it: all keys are its own. */
const MODAL = 'dialog, [aria-modal=true]';
/** After a press that took hold, the click that it also is does nothing. */
const AFTER_HOLD_MS = 700;
const AFTER_SPAWN_MS = 250;
const MENU_MS = 2000;
const SAID_MS = 1200;
/** Of a pen's move, its end included. */
const PEN_POINTS = 3;

interface Gesture {
  readonly id: number;
  readonly input: Exclude<Input, 'mouse'>;
  readonly x0: number;
  readonly y0: number;
  x: number;
  y: number;
  now: Role;
  readonly hold: Role | null;
  /** The map pans or pinches with this pointer. */
  isMaps: boolean;
  cancelHold?: () => void;
}

const fixedWords = () =>
  t(
    'The route can’t be bent here. A goes on from its end, B from any other place, such as a hut or a summit.',
  );

/** Marks events that the editor has made itself, to hand fingers over to the map. */
const own = new WeakSet<Event>();

export function createHand(ctx: EditorContext): EditorHand {
  const { host, rooms, state } = ctx;
  const { canvas, runtime } = host;
  const { classList } = document.body;
  const hits = createRouteHits(ctx);
  const dots = createWaypointDots(ctx, hits);
  const click = createClickTool(ctx, hits);

  let stroke: {
    readonly pointer: number;
    readonly input: Input;
    readonly startMs: number;
    at: ScreenPoint;
  } | null = null;
  let drag: (WaypointDrag & { readonly pointer: number }) | null = null;
  let gesture: Gesture | null = null;
  const fingers = new Map<number, readonly [x: number, y: number]>();
  let twoFingers: { startMs: number; fingers: number; movedPx: number } | null = null;
  /** Paint keys that are down, by their places. Whichever it is, the chosen brush paints. */
  const held = new Set<string>();
  let isBrushOn = false;
  let mouse: readonly [x: number, y: number] | null = null;
  let lastTouchMs = Number.NEGATIVE_INFINITY;
  let lastHoldMs = Number.NEGATIVE_INFINITY;
  let lastSpawnMs = Number.NEGATIVE_INFINITY;
  let cancelHover: (() => void) | null = null;

  const isOnMap = ({ target }: Event) => target === canvas;
  const take = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
  };
  function capture(event: PointerEvent): void {
    try {
      canvas.setPointerCapture(event.pointerId);
    } catch {
      // A pointer that has gone already.
    }
  }

  /** The place that a stroke begins or ends at, if its name or sign is there. */
  function tipAt(pointer: ScreenPoint): Tip | null {
    const at = hits.markAt(...pointer);
    const place = at && host.frame()?.toWorld(...at);
    return place ? { pointer, place } : null;
  }

  function beginStroke(event: PointerEvent, at: ScreenPoint, input: Input): void {
    if (!rooms.brush.begin(at, state.brush, tipAt(at))) return;
    stroke = { pointer: event.pointerId, input, startMs: runtime.ticksMs(), at };
    capture(event);
  }

  function endStroke(isKept: boolean): void {
    if (!stroke) return;
    const tip = isKept ? tipAt(stroke.at) : null;
    stroke = null;
    const painted = rooms.brush.end(tip);
    const frame = host.frame();
    if (!held.size) rooms.brush.flowOff();
    if (!isKept || !painted || !frame) return;
    const line = painted.pts.map(([x, z]): LonLat => frame.toGeo(x, z));
    void rooms.reading.paintDone(line, painted.radius, painted.guarded, painted.brush);
  }

  function beginDrag(
    event: Pick<PointerEvent, 'pointerId'>,
    x: number,
    y: number,
    input: Input,
  ): boolean {
    const started = startDrag(x, y, {
      ctx,
      hits,
      input,
      drawn: () => dots.draw(drag),
      chosen: dots.choose,
    });
    if (!started) return false;
    drag = Object.assign(started, { pointer: event.pointerId });
    dots.choose(NO_DOT);
    classList.add('te-grabbing');
    return true;
  }

  function endDrag(isKept: boolean): void {
    const ended = drag;
    drag = null;
    classList.remove('te-grabbing');
    if (!ended) return;
    if (!isKept) ended.giveUp();
    else if (!ended.aim && !ended.waypoint && !ended.stop) lastSpawnMs = runtime.ticksMs();
    if (isKept) void ended.release().then(() => dots.draw(drag));
    dots.draw();
  }

  /** Gives the map a finger that the editor had kept from it, or takes it away again. */
  function tellMap(type: 'pointerdown' | 'pointercancel', { id, x, y }: Gesture): void {
    const event = new PointerEvent(type, {
      pointerId: id,
      pointerType: 'touch',
      isPrimary: true,
      bubbles: true,
      cancelable: true,
      clientX: x,
      clientY: y,
      button: 0,
      buttons: type === 'pointerdown' ? 1 : 0,
    });
    own.add(event);
    canvas.dispatchEvent(event);
  }

  /** A pen's side button turns the map, which has heard of the press first. */
  function takeFromMap(event: PointerEvent, own: Gesture): void {
    take(event);
    if (own.input === 'pen') tellMap('pointercancel', own);
  }

  function rested(event: PointerEvent): void {
    const resting = gesture;
    if (!resting || !state.active) return;
    const { input, x0, y0, hold } = resting;
    if (hold === 'tell') {
      lastHoldMs = runtime.ticksMs();
      host.toast(fixedWords());
      return;
    }
    endStroke(false);
    if (resting.isMaps) {
      tellMap('pointercancel', resting);
      resting.isMaps = false;
    }
    if (hold === 'grab') {
      if (!beginDrag(event, x0, y0, input)) {
        gesture = null;
        return;
      }
    } else {
      rooms.panel.setTool('paint');
      beginStroke(event, [resting.x, resting.y], input);
    }
    resting.now = hold ?? 'nav';
    lastHoldMs = runtime.ticksMs();
    navigator.vibrate?.(TOUCH.VIBRATE_MS);
  }

  /** A busy page hears of the finger's moves late, but before the next frame. */
  function afterRest(run: () => void): () => void {
    let cancel = runtime.after(TOUCH.HOLD_MS, () => {
      cancel = runtime.nextFrame(run);
    });
    return () => cancel();
  }

  function endGesture(): void {
    gesture?.cancelHold?.();
    gesture = null;
  }

  /** A second finger has come: both are the map's. */
  function handOver(): void {
    const first = gesture;
    if (!first) return;
    endGesture();
    if (stroke?.pointer === first.id) {
      const isYoung = runtime.ticksMs() - stroke.startMs < TOUCH.HANDOVER_MS;
      const px = Math.hypot(first.x - first.x0, first.y - first.y0);
      endStroke(!(isYoung && px < TOUCH.HANDOVER_PX));
    } else if (drag?.pointer === first.id) endDrag(false);
    if (!first.isMaps) tellMap('pointerdown', first);
  }

  function learn(input: Exclude<Input, 'mouse'>): void {
    const isNews = !state.touchSeen || (input === 'pen' && !state.penSeen);
    state.touchSeen = true;
    state.penSeen ||= input === 'pen';
    if (input === 'pen') isBrushOn = false;
    if (isNews) rooms.panel.setTool(state.tool);
  }

  function touchDown(event: PointerEvent, input: Exclude<Input, 'mouse'>): void {
    const { clientX: x, clientY: y, pointerId: id, buttons, button } = event;
    learn(input);
    lastTouchMs = runtime.ticksMs();
    const isPenAtWork = gesture?.input === 'pen' || stroke?.input === 'pen';
    if (input === 'touch' && isPenAtWork) {
      take(event); // the hand that holds the pen
      return;
    }
    if (input === 'touch') {
      fingers.set(id, [x, y]);
      if (fingers.size >= 2) {
        twoFingers ??= { startMs: event.timeStamp, fingers: 2, movedPx: 0 };
        twoFingers.fingers = Math.max(twoFingers.fingers, fingers.size);
        rooms.notes.end(undefined, true);
        handOver();
        return;
      }
    }
    if (gesture || stroke || drag) return;
    if (state.tool === 'note') {
      if (!rooms.notes.begin(event)) return;
      gesture = { id, input, x0: x, y0: y, x, y, now: 'paint', hold: null, isMaps: false };
      takeFromMap(event, gesture);
      return;
    }
    const reach = REACH[input];
    const dot = hits.dotAt(x, y, reach.dot);
    const { waypoint, stop } = dot;
    const isOnDot = Boolean(waypoint || stop);
    const isOnLine = !isOnDot && hits.bendAt(x, y, reach.line) !== null;
    const isOnEnd = hits.isAtEnd(x, y, reach.dot, waypoint?.to ?? stop?.geometry.coordinates);
    // Another brush may paint from there.
    const isOnFixed = !isOnLine && state.brush === 'A' && hits.wayAt(x, y, reach.line) !== null;
    const press = { type: input, buttons, button, isOnDot, isOnLine, isOnFixed, isOnEnd };
    const brush = { isNewBrush: isNewBrush(state), isBrushOn, isPenSeen: state.penSeen };
    const { now, hold } = pointerRole({ ...press, ...brush });
    if (now === 'erase') {
      take(event);
      dots.remove(dot);
      return;
    }
    gesture = { id, input, x0: x, y0: y, x, y, now, hold, isMaps: now === 'nav' };
    if (now === 'paint') {
      take(event);
      rooms.panel.setTool('paint');
      beginStroke(event, [x, y], input);
    } else if (now === 'grab') {
      if (!beginDrag(event, x, y, input)) {
        gesture = null;
        return;
      }
      takeFromMap(event, gesture);
    }
    if (hold) gesture.cancelHold = afterRest(() => rested(event));
  }

  function mouseDown(event: PointerEvent): void {
    const { button, clientX: x, clientY: y, ctrlKey, metaKey, shiftKey } = event;
    if (ctrlKey || metaKey || shiftKey) return;
    if (state.tool === 'note') {
      if (button === 0 && rooms.notes.begin(event)) take(event);
      return;
    }
    if (state.tool !== 'paint') return;
    if (button === 1 || (button === 0 && held.size)) {
      take(event);
      cancelHover?.();
      beginStroke(event, [x, y], 'mouse');
    } else if (button === 0 && beginDrag(event, x, y, 'mouse')) {
      take(event);
      capture(event);
    } else if (button === 0 && hits.wayAt(x, y, REACH.mouse.line)) {
      rooms.panel.announce('fixed', fixedWords()); // once: it may be the map that is dragged
    }
  }

  function onDown(event: PointerEvent): void {
    if (own.has(event) || !state.active || !isOnMap(event)) return;
    const { pointerType: type } = event;
    if (type === 'touch' || type === 'pen') touchDown(event, type);
    else mouseDown(event);
  }

  /** A pen draws finer than frames come; each point is a look at the ground, so that only the last ones count. */
  function paintTo(event: PointerEvent, stroke: { at: ScreenPoint }): void {
    const isPen = event.pointerType === 'pen';
    const before = (isPen && event.getCoalescedEvents?.().slice(-PEN_POINTS, -1)) || [];
    for (const { clientX, clientY } of [...before, event]) rooms.brush.move(clientX, clientY);
    stroke.at = [event.clientX, event.clientY];
  }

  function onMove(event: PointerEvent): void {
    if (own.has(event) || !state.active) return;
    const { clientX: x, clientY: y, pointerId: id, buttons, pointerType } = event;
    mouse = isOnMap(event) ? [x, y] : null;
    const landed = fingers.get(id);
    if (landed && twoFingers) {
      const px = Math.hypot(x - landed[0], y - landed[1]);
      twoFingers.movedPx = Math.max(twoFingers.movedPx, px);
    }
    if (gesture?.id === id) {
      Object.assign(gesture, { x, y });
      const slop = gesture.input === 'pen' ? TOUCH.PEN_SLOP_PX : TOUCH.SLOP_PX;
      if (gesture.cancelHold && Math.hypot(x - gesture.x0, y - gesture.y0) > slop) {
        gesture.cancelHold();
        gesture.cancelHold = undefined;
        if (gesture.now === 'nav') gesture = null;
      }
    }
    if (rooms.notes.move(event)) return;
    if (stroke) {
      if (stroke.pointer === id) paintTo(event, stroke);
    } else if (drag) {
      if (drag.pointer === id) drag.move(x, y);
    } else if (!buttons && pointerType !== 'touch') {
      if (mouse && pointerType === 'pen') learn('pen');
      hoverSoon(x, y, pointerType === 'pen');
    }
  }

  function onUp(event: PointerEvent): void {
    if (own.has(event)) return;
    const { pointerId: id, type } = event;
    fingers.delete(id);
    if (!fingers.size && twoFingers) {
      const watched = { ...twoFingers, endMs: event.timeStamp };
      twoFingers = null;
      if (state.active && isTwoFingerTap(watched) && rooms.history.undo()) {
        host.toast(t('undone'), SAID_MS);
      }
    }
    const isLost = type === 'pointercancel';
    if (gesture?.id === id) endGesture();
    if (rooms.notes.end(event, isLost)) return;
    if (stroke?.pointer === id) endStroke(!isLost || stroke.input === 'mouse');
    else if (drag?.pointer === id) endDrag(!isLost);
  }

  /** Once a frame, however fast the pointer is. */
  function hoverSoon(x: number, y: number, isPen: boolean): void {
    cancelHover?.();
    cancelHover = runtime.nextFrame(() => {
      cancelHover = null;
      if (!state.active || stroke || drag) return;
      if (state.tool !== 'paint') {
        dots.choose(NO_DOT);
        return;
      }
      const isPainting = held.size > 0;
      const reach = REACH[isPen ? 'pen' : 'mouse'];
      const dot = mouse && !isPainting ? hits.dotAt(x, y, reach.dot) : NO_DOT;
      const isOnDot = Boolean(dot.waypoint || dot.stop);
      if (mouse && (isPainting || isPen) && !isOnDot) {
        rooms.brush.hover(x, y, state.brush);
        return;
      }
      if (!isOnDot && dots.isNearButton(x, y)) return;
      dots.choose(dot);
      const canBend = mouse !== null && !isOnDot && hits.bendAt(x, y, reach.line) !== null;
      const isOther = mouse !== null && !isOnDot && !canBend;
      classList.toggle('te-grab', isOnDot || canBend);
      classList.toggle('te-var-hover', isOther && hits.otherVariantAt(x, y, reach.line) !== null);
    });
  }

  /** Else the brush would go on showing, and moving, where nobody points any more. */
  function onLeave(): void {
    mouse = null;
    cancelHover?.();
    cancelHover = null;
    classList.remove('te-grab', 'te-var-hover');
    if (!stroke) rooms.brush.flowOff();
  }

  function heldChanged(): void {
    const isPainting = held.size > 0;
    classList.toggle('te-space', isPainting);
    if (isPainting) {
      classList.remove('te-grab', 'te-var-hover');
      dots.choose(NO_DOT);
    }
    if (stroke) return;
    if (!isPainting) rooms.brush.flowOff();
    else if (mouse && state.active && state.tool === 'paint') {
      rooms.brush.hover(...mouse, state.brush);
    }
  }

  /** Space paints with the chosen brush, a letter takes up its own first. */
  function paintKey(event: KeyboardEvent, letter: Brush | null): void {
    const isShortcut = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
    if (!state.active || (letter && isShortcut)) return;
    event.preventDefault();
    if (letter) event.stopPropagation();
    // Else the slider that was dragged last would get the frame that shows where keys go.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    if (event.repeat || held.has(event.code)) return;
    if (letter) rooms.panel.selectBrush(letter);
    held.add(event.code);
    heldChanged();
  }

  function onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.type === 'keyup') {
      if (held.delete(event.code)) heldChanged();
      return;
    }
    const isAt = (place: string) =>
      event.target instanceof Element && event.target.closest(place) !== null;
    if (isAt(MODAL)) return;
    const isTyping = isAt(TEXT_FIELDS);
    const isSpace = event.code === 'Space';
    const isPressing = isSpace && isAt(`${OWN_PANELS} :is(button, summary, [type=checkbox])`);
    const letter = brushOfKey(event);
    if ((isSpace || letter) && !isTyping && !isPressing) paintKey(event, letter);
    if (!state.active) return;
    if (event.key === 'Escape') {
      const wasNote = rooms.notes.escape();
      if (!wasNote && state.tool === 'paint') return;
      take(event);
      rooms.panel.setTool('paint');
    } else if ((event.ctrlKey || event.metaKey) && !isTyping) {
      const key = event.key.toLowerCase();
      if (key === 'y' || (key === 'z' && event.shiftKey)) rooms.history.redo();
      else if (key === 'z') rooms.history.undo();
      else return;
      take(event);
    }
  }

  /** The space key presses a button that the keys have reached. What the pointer has pressed leaves it to the brush. */
  function onClick({ detail }: MouseEvent): void {
    const { activeElement } = document;
    if (!state.active || detail === 0 || !(activeElement instanceof HTMLElement)) return;
    const isTyping = activeElement.matches(TEXT_FIELDS);
    if (activeElement.closest(OWN_PANELS) && !isTyping) activeElement.blur();
  }

  addEventListener('click', onClick);
  addEventListener('pointerdown', onDown, { capture: true });
  addEventListener('pointermove', onMove);
  addEventListener('pointerup', onUp);
  addEventListener('pointercancel', onUp);
  canvas.addEventListener('pointerleave', onLeave);
  addEventListener('keydown', onKey, { capture: true });
  addEventListener('keyup', onKey, { capture: true });
  addEventListener('blur', () => {
    held.clear();
    heldChanged();
  });
  addEventListener(
    'contextmenu',
    (event) => {
      const isRest = state.active && runtime.ticksMs() - lastTouchMs < MENU_MS;
      if (isRest && isOnMap(event)) take(event);
    },
    { capture: true },
  );
  canvas.addEventListener(
    'touchmove',
    (event) => {
      if (state.active && (stroke || drag)) event.preventDefault();
    },
    { passive: false },
  );

  return {
    drawWaypoints: () => dots.draw(drag),
    swellStops: dots.swell,

    setBrushOn(on) {
      isBrushOn = on;
    },

    get isBrushOn() {
      return isBrushOn;
    },

    drop() {
      endGesture();
      endStroke(false);
      endDrag(false);
    },

    consume({ clientX: x, clientY: y, altKey }, isMouse) {
      if (!state.active) return false;
      if (state.tool === 'note') return true;
      if (state.tool === 'split') {
        const hit = host.pick(x, y);
        const at = hit && host.frame()?.toGeo(hit.x, hit.z);
        if (at) rooms.panel.splitAt(at);
        return true;
      }
      if (state.tool === 'click' && isMouse) {
        void click(x, y, altKey);
        return true;
      }
      const nowMs = runtime.ticksMs();
      if (!isMouse && nowMs - lastHoldMs < AFTER_HOLD_MS) return true;
      if (rooms.notes.tap(x, y)) return true;
      const reach = REACH[isMouse ? 'mouse' : 'touch'];
      const dot = hits.dotAt(x, y, reach.dot);
      const isBare = !dot.waypoint && !dot.stop && nowMs - lastSpawnMs > AFTER_SPAWN_MS;
      const other = isBare ? hits.otherVariantAt(x, y, reach.line) : null;
      if (other && !(isMouse && hits.bendAt(x, y, reach.line))) rooms.panel.selectBrush(other);
      else if (!isMouse) dots.choose(dot);
      return isMouse || Boolean(dot.waypoint || dot.stop);
    },

    chooseVariantAt({ clientX, clientY }, isMouse) {
      const reach = REACH[isMouse ? 'mouse' : 'touch'];
      const other = hits.otherVariantAt(clientX, clientY, reach.line);
      if (other) rooms.panel.selectBrush(other);
      return Boolean(other);
    },

    hoverInfo(x, y) {
      const isFree = !stroke && !drag && !held.size;
      rooms.notes.hoverAt(isFree && state.tool !== 'note' ? [x, y] : null);
      const passes = isFree ? tourAt(ctx, x, y) : [];
      rooms.panel.showPlace(passes[0]?.s ?? null);
      return passes.length ? hoverWords(ctx, passes) : null;
    },

    hoverClear() {
      rooms.panel.showPlace(null);
      rooms.notes.hoverAt(null);
    },

    closed() {
      endGesture();
      endStroke(false);
      endDrag(false);
      fingers.clear();
      twoFingers = null;
      held.clear();
      cancelHover?.();
      cancelHover = null;
      dots.choose(NO_DOT);
      rooms.brush.flowOff();
      classList.remove('te-space', 'te-grab', 'te-grabbing', 'te-var-hover');
    },

    frame: dots.frame,

    redrape() {
      hits.forget();
      dots.redrape();
    },
  };
}

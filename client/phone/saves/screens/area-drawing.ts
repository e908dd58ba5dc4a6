// Draws a circle on the map with a finger, to download what lies in it.
import { button } from '../../../core/dom.ts';
import { t } from '../../../core/language/i18n.ts';
import type { Draped } from '../../../ground/draped/draped.ts';
import type { OfflineHostApi } from '../offline-host.ts';
import { type Circle, circleTo, outlineOf } from './area-stroke.ts';
import { floating } from './floating.ts';

const AMBER = 0xf5a623;

export interface AreaDrawing {
  readonly isOn: boolean;
  start(): void;
  cancel(): void;
}

export type AreaDrawingHost = Pick<
  OfflineHostApi,
  'pick' | 'toGeo' | 'heightAt' | 'frame' | 'canvas' | 'makeDraped' | 'poke'
>;

export interface AreaDrawingActions {
  /** Somebody is about to draw. */
  began(): void;
  drawn(circle: Circle): void;
  /** Drawing has ended, or starts anew. */
  closeCard(): void;
  ended(): void;
}

export function createAreaDrawing(
  host: AreaDrawingHost,
  { began, drawn, closeCard, ended }: AreaDrawingActions,
): AreaDrawing {
  // Set exactly while drawing is on. Aborting it takes away the banner and the four pointer
  // listeners together, so nothing needs to be removed by hand.
  let life: AbortController | null = null;
  // Made at the first stroke and then kept: cancelling only clears it, and the next drawing fills
  // it again.
  let line: Draped | undefined;
  // Null between strokes. The pointer id ties the circle to the finger that began it.
  let stroke: (Circle & { readonly pointerId: number }) | null = null;

  function geoAt({ clientX, clientY }: PointerEvent) {
    const hit = host.pick(clientX, clientY);
    return hit && host.toGeo(hit.x, hit.z);
  }

  function draw(circle: Circle): void {
    // Without a frame nothing is painted, but the stroke still holds its circle and can end as
    // usual.
    const frame = host.frame();
    if (!frame) return;
    line ??= host.makeDraped({ color: AMBER, width: 3 });
    line.setData([outlineOf(circle)]);
    line.place(frame, host.heightAt);
    host.poke();
  }

  function press(event: PointerEvent): void {
    // Presses on the banner or the card pass through untouched, and so does a second finger while
    // the first one draws.
    if (event.target !== host.canvas || stroke) return;
    if (event.pointerType === 'mouse' && event.button !== 0) return;
    const center = geoAt(event);
    // Checked before the event is taken, so a press that hits no ground is left to the map.
    if (!center) return;
    take(event);
    closeCard();
    // Keeps this finger's events coming to the canvas when it slides over the banner.
    host.canvas.setPointerCapture(event.pointerId);
    // Centre and edge are the same point here, a distance of 0, which circleTo raises to AREA_MIN.
    // A mere tap thus gives the smallest circle.
    stroke = { ...circleTo(center, center), pointerId: event.pointerId };
    draw(stroke);
  }

  /** Other fingers move the map as ever. */
  const isOwn = ({ pointerId }: PointerEvent) => stroke?.pointerId === pointerId;

  function move(event: PointerEvent): void {
    if (!stroke || !isOwn(event)) return;
    take(event);
    const edge = geoAt(event);
    // Off the ground the last circle stays, and lifting there still delivers it.
    if (!edge) return;
    stroke = { ...stroke, ...circleTo(stroke.center, edge) };
    draw(stroke);
  }

  function lift(event: PointerEvent): void {
    if (!stroke || !isOwn(event)) return;
    take(event);
    const { center, radius } = stroke;
    stroke = null;
    // A pointercancel also ends the stroke, but opens no card.
    if (event.type === 'pointerup') drawn({ center, radius });
  }

  function cancel(): void {
    // Makes a repeated call harmless: ended runs once for each start.
    if (!life) return;
    life.abort();
    life = null;
    stroke = null;
    document.body.classList.remove('area-mode');
    closeCard();
    line?.clear();
    host.poke();
    ended();
  }

  return {
    get isOn() {
      return life !== null;
    },
    start() {
      if (life) return;
      life = new AbortController();
      const { signal } = life;
      document.body.classList.add('area-mode');
      const stop = button(t('Cancel'), 'link', cancel);
      stop.id = 'areaCancel';
      const text = t('Draw a circle to download: drag to set the radius');
      const banner = floating('areaBanner', `${text} · `, stop);
      signal.addEventListener('abort', () => banner.remove());
      // Before the map's own gestures hear of it.
      const options = { signal, capture: true };
      addEventListener('pointerdown', press, options);
      addEventListener('pointermove', move, options);
      addEventListener('pointerup', lift, options);
      addEventListener('pointercancel', lift, options);
      began();
    },
    cancel,
  };
}

function take(event: PointerEvent): void {
  // The immediate form also holds back listeners that were added to the window later.
  event.stopImmediatePropagation();
  event.preventDefault();
}

// The thumbs of a slider: presses, drags and keys move them, and assistive technology reads them.
import './thumbs.css';
import { h } from '../../core/dom.ts';
import {
  keyValue,
  movePair,
  nearestThumb,
  type Pair,
  type Scale,
  snapTo,
  valueFromFrac,
  type Which,
} from './range-rules.ts';

export interface SliderReports {
  /** The pair has changed, maybe in the middle of a drag. */
  readonly onInput?: (pair: Pair) => void;
  /** A drag, a key or a typed value is done. */
  readonly onChange?: (pair: Pair) => void;
}

export interface ThumbsParts extends SliderReports {
  /** Takes the presses. The thumbs are put into it. */
  readonly track: HTMLElement;
  readonly scale: Scale;
  readonly value: Pair;
  /** In tab order, with their names and what they carry. */
  readonly thumbs: readonly (readonly [which: Which, name: string, content?: HTMLElement])[];
  readonly isVertical?: boolean;
  format(value: number): string;
  /** Where on the scale the pointer is, from 0. */
  fracAt(pointer: PointerEvent): number;
  /** Shows the pair. */
  paint(pair: Pair): void;
}

export interface Thumbs {
  get(): Pair;
  set(pair: Pair, quiet?: boolean): void;
  /** Moves one value as far as the other lets it. */
  take(which: Which, value: number, isFinal: boolean): void;
}

interface Drag {
  readonly which: Which;
  readonly pointerId: number;
  /** From the thumb's value to the pointer's, so that a thumb that is grabbed at its rim stays put. */
  readonly offset: number;
}

export function createThumbs(parts: ThumbsParts): Thumbs {
  const { track, scale, format, onInput, onChange } = parts;
  let pair: Pair = parts.value;
  let drag: Drag | null = null;

  const thumbs = parts.thumbs.map(([which, name, content]) => {
    const element = h('div', which ? 'thumb hi' : 'thumb lo', content);
    element.tabIndex = 0;
    element.role = 'slider';
    element.ariaLabel = name;
    element.ariaOrientation = parts.isVertical ? 'vertical' : 'horizontal';
    element.ariaValueMin = String(scale.min);
    element.ariaValueMax = String(scale.max);
    element.addEventListener('keydown', (event) => {
      const value = keyValue(event.key, pair[which], scale, event.shiftKey);
      if (value === null || event.altKey || event.ctrlKey || event.metaKey) return;
      event.preventDefault();
      take(which, value, true);
    });
    return { which, element };
  });
  track.append(...thumbs.map(({ element }) => element));

  function paint(): void {
    for (const { which, element } of thumbs) {
      element.ariaValueNow = String(pair[which]);
      element.ariaValueText = format(pair[which]);
    }
    parts.paint(pair);
  }

  function take(which: Which, value: number, isFinal: boolean): void {
    const next = movePair(pair, which, value, scale);
    if (next[0] !== pair[0] || next[1] !== pair[1]) {
      pair = next;
      paint();
      onInput?.([...pair]);
    }
    if (isFinal) onChange?.([...pair]);
  }

  const valueAt = (event: PointerEvent) => valueFromFrac(parts.fracAt(event), scale);

  track.addEventListener('pointerdown', (event) => {
    if (drag || event.button !== 0) return;
    event.preventDefault();
    const value = valueAt(event);
    const pressed = thumbs.find(({ element }) => element.contains(event.target as Node));
    const nearest = thumbs.find(({ which }) => which === nearestThumb(pair, value));
    const { which, element } = pressed ?? nearest ?? thumbs[0]!;
    drag = { which, pointerId: event.pointerId, offset: pressed ? value - pair[which] : 0 };
    track.setPointerCapture(event.pointerId);
    element.classList.add('dragged');
    element.focus({ preventScroll: true });
    take(which, value - drag.offset, false);
  });

  track.addEventListener('pointermove', (event) => {
    if (event.pointerId !== drag?.pointerId) return;
    take(drag.which, valueAt(event) - drag.offset, false);
  });

  const release = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return;
    drag = null;
    for (const { element } of thumbs) element.classList.remove('dragged');
    onChange?.([...pair]);
  };
  track.addEventListener('pointerup', release);
  track.addEventListener('pointercancel', release);

  paint();
  return {
    get: () => [...pair],
    set(next, quiet = false) {
      const [lo, hi] = next.map((value) => snapTo(value, scale)) as [number, number];
      pair = [Math.min(lo, hi), Math.max(lo, hi)];
      paint();
      if (!quiet) onChange?.([...pair]);
    },
    take,
  };
}

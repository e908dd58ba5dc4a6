// A slider for a span of values, with what is chosen in large above it. With one thumb it sets only where the span
// begins, or only where it ends.
import './range.css';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import {
  fracOf,
  isFull,
  type Pair,
  type Scale,
  snapTo,
  typedValue,
  type Which,
} from './range-rules.ts';
import { createThumbs, type SliderReports } from './thumbs.ts';

export interface RangeOpts extends Scale, SliderReports {
  readonly value?: Pair;
  /** One thumb: "max" for "at most", true for "at least". */
  readonly single?: boolean | 'max';
  readonly format?: (value: number) => string;
  /** For the whole scale. */
  readonly anyText?: string;
  readonly label?: string;
  /** The values can be typed. */
  readonly editable?: boolean;
  /** The keyboard that a phone shows for it. */
  readonly inputMode?: 'numeric' | 'decimal';
  /** Values marked on the track. */
  readonly ticks?: readonly number[];
}

export interface Range {
  readonly el: HTMLElement;
  get(): Pair;
  set(pair: Pair | readonly [number], quiet?: boolean): void;
  destroy(): void;
}

const percent = (frac: number) => `${100 * frac}%`;

export function createRange(host: HTMLElement, opts: RangeOpts): Range {
  const { min, max, step = 1, single, format = String, anyText = t('Any'), label = '' } = opts;
  const scale: Scale = { min, max, step, gap: opts.gap ?? (single ? 0 : step) };
  const which: readonly Which[] = single ? [single === 'max' ? 1 : 0] : [0, 1];

  const nameOf = (thumb: Which) =>
    single ? label : [label, t(thumb ? 'maximum' : 'minimum')].filter(Boolean).join(' ');

  const values = which.map((thumb) => {
    const value = h(opts.editable ? 'button' : 'span', 'value');
    if (value instanceof HTMLButtonElement) {
      value.addEventListener('click', () => edit(thumb));
      // From the number beside it, which would take this one along as it closes.
      value.addEventListener('pointerdown', (event) => typeOn(event, thumb));
    }
    return value;
  });
  const dash = h('span', 'dash', '–');
  const readout = h('div', 'readout', values[0], values[1] && dash, values[1]);
  const track = h('div', 'track', h('i', 'rail'), h('i', 'fill'));
  for (const tick of opts.ticks ?? []) {
    const dot = h('i', 'tick');
    dot.style.left = percent(fracOf(tick, scale));
    track.append(dot);
  }
  const el = h('div', 'range', readout, track);
  /** Null while nobody types. */
  let endTyping: (() => void) | null = null;

  /** A single thumb leaves the other end of the scale where it is. */
  const withFixedEnd = ([lo, hi = lo]: readonly number[]): Pair => {
    if (!single) return [lo!, hi!];
    return single === 'max' ? [min, hi!] : [lo!, max];
  };

  function write(pair: Pair): void {
    if (endTyping) return;
    const isAny = isFull(pair, scale);
    values.forEach((value, i) => {
      value.textContent = isAny && i === 0 ? anyText : format(pair[which[i]!]);
      value.hidden = isAny && i > 0;
    });
    dash.hidden = isAny;
  }

  const thumbs = createThumbs({
    ...opts,
    track,
    scale,
    format,
    value: withFixedEnd((opts.value ?? [min, max]).map((value) => snapTo(value, scale))),
    thumbs: which.map((thumb) => [thumb, nameOf(thumb)]),
    fracAt({ clientX }) {
      const { left, width } = track.getBoundingClientRect();
      return (clientX - left) / Math.max(1, width);
    },
    paint(pair) {
      el.style.setProperty('--lo', percent(fracOf(pair[0], scale)));
      el.style.setProperty('--hi', percent(fracOf(pair[1], scale)));
      el.classList.toggle('any', isFull(pair, scale));
      write(pair);
    },
  });

  function typeOn(event: Event, thumb: Which): void {
    if (!endTyping) return;
    event.preventDefault();
    endTyping();
    edit(thumb);
  }

  function edit(thumb: Which): void {
    if (endTyping) return;
    const pair = thumbs.get();
    const button = values[which.indexOf(thumb)]!;
    // "Any" stands for both numbers: both are shown while one of them is typed.
    values.forEach((value, i) => {
      value.textContent = format(pair[which[i]!]);
      value.hidden = false;
    });
    dash.hidden = false;
    const field = h('input', 'value');
    field.type = 'text';
    field.inputMode = opts.inputMode ?? 'numeric';
    field.autocomplete = 'off';
    field.value = String(pair[thumb]);
    field.ariaLabel = nameOf(thumb) || t('value');
    button.replaceWith(field);
    field.focus({ preventScroll: true });
    field.select();

    function end(isTaken: boolean, isFocusKept: boolean): void {
      if (!endTyping) return;
      endTyping = null;
      const value = isTaken ? typedValue(field.value, step) : null;
      field.replaceWith(button);
      if (value !== null) thumbs.take(thumb, value, true);
      write(thumbs.get());
      if (isFocusKept)
        values[button.hidden ? 0 : which.indexOf(thumb)]!.focus({ preventScroll: true });
    }
    field.addEventListener('keydown', (event) => {
      const next = which[which.indexOf(thumb) + (event.shiftKey ? -1 : 1)];
      if (event.key === 'Tab' && next !== undefined) typeOn(event, next);
      if (event.key !== 'Enter' && event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      end(event.key === 'Enter', true);
    });
    endTyping = () => end(true, false);
    field.addEventListener('blur', endTyping);
  }

  host.append(el);
  return {
    el,
    get: thumbs.get,
    set: (pair, quiet) => thumbs.set(withFixedEnd(pair), quiet),
    destroy: () => el.remove(),
  };
}

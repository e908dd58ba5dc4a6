// Chooses the ways that a descent should face. Each petal holds two things: inside the reader's choice, outside the
// day's value for that aspect.
import './rose.css';
import { h, svg } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { POINTS } from '../../geo/compass.ts';
import { type AspectState, cycle, hasChoice, NAMES, STATE_NAMES } from '../core/aspects.ts';
import type { AspectStates } from '../core/finder-filter.ts';
import { octantAt, petalPath } from './petals.ts';

export interface RoseOpts {
  readonly value?: AspectStates;
  /** The day's value for each aspect, and what it is. */
  readonly shade?: readonly number[] | null;
  readonly shadeLabel?: string;
  /** Aspects to beware of, and why. */
  readonly flags?: readonly boolean[] | null;
  readonly flagLabel?: string;
  /** A petal has changed, maybe in the middle of a sweep. */
  readonly onInput?: (states: AspectStates) => void;
  /** A sweep or a key is done. */
  readonly onChange?: (states: AspectStates) => void;
}

export interface Rose {
  readonly el: HTMLElement;
  get(): AspectStates;
  set(states: AspectStates, quiet?: boolean): void;
  /** Without a label the old one stays. */
  setShade(values: readonly number[] | null, label?: string): void;
  setFlags(flags: readonly boolean[] | null, label?: string): void;
  destroy(): void;
}

const OFF: AspectStates = [0, 0, 0, 0, 0, 0, 0, 0];

/** Of the drawing, which is twice as wide. */
const MIDDLE = 60;
const CLEAR_RADIUS = 10;
/** From where to where a petal takes presses: they tile the ring without gaps. */
const HIT = [11, 50] as const;
const OWN = [13, 29] as const;
const RIM = [30.5, 46] as const;
const OUTLINE = [13, 46] as const;
/** Keeps the outlines of two neighbours apart. */
const OUTLINE_GAP_DEG = 5;
const LETTER_RADIUS = 55.5;

/**
 * The state is settled once, at the petal where the press begins. Petals crossed later take that
 * same state instead of cycling on from their own.
 */
interface Sweep {
  readonly pointerId: number;
  readonly state: AspectState;
}

const petal = (octant: number, [r0, r1]: readonly [number, number], cls: string, gapDeg?: number) =>
  svg('path', { class: cls, d: petalPath(octant, MIDDLE, MIDDLE, r0, r1, gapDeg) });

const isPress = ({ key }: KeyboardEvent) => key === 'Enter' || key === ' ';

/** A screen reader presses without a pointer: all that comes is a click that counts none. */
function onAssistedPress(button: SVGElement, press: () => void): void {
  button.addEventListener('click', ({ detail }) => {
    // A click by mouse or finger has a detail of 1 or more and was dealt with at pointerdown;
    // taking it here too would cycle the petal twice.
    if (detail === 0) press();
  });
}

/**
 * Pointer, keys and assisted clicks all end in turn() or clearAll(), which replace `states`,
 * repaint and call onInput; changed() then reports onChange once the action is over. A drag over
 * three petals thus gives up to three onInput calls and one onChange.
 */
export function createRose(host: HTMLElement, opts: RoseOpts = {}): Rose {
  let states: AspectStates = OFF.map((off, octant) => opts.value?.[octant] ?? off);
  let shade = { values: opts.shade, label: opts.shadeLabel };
  let flags = { values: opts.flags, label: opts.flagLabel };
  let sweep: Sweep | null = null;

  // Just one petal at a time is in the tab order, at first the northern one; the focus listener
  // below hands that place on.
  const petals = NAMES.map((_, octant) =>
    svg(
      'g',
      { class: 'petal', role: 'button', tabindex: octant === 0 ? 0 : -1 },
      petal(octant, HIT, 'hit', 0),
      petal(octant, RIM, 'rim'),
      petal(octant, OWN, 'own'),
      petal(octant, OUTLINE, 'outline', OUTLINE_GAP_DEG),
    ),
  );
  const letters = [0, 2, 4, 6].map((octant) => {
    const rad = (octant * Math.PI) / 4;
    const x = MIDDLE + LETTER_RADIUS * Math.sin(rad);
    const y = MIDDLE - LETTER_RADIUS * Math.cos(rad);
    return svg('text', { x, y, 'aria-hidden': 'true' }, t(POINTS[octant]!));
  });
  const clearText = svg('text', { x: MIDDLE, y: MIDDLE });
  const clear = svg(
    'g',
    { class: 'clear', role: 'button', tabindex: 0, 'aria-label': t('Clear the aspect choice') },
    svg('circle', { cx: MIDDLE, cy: MIDDLE, r: CLEAR_RADIUS }),
    clearText,
  );
  const picture = svg(
    'svg',
    {
      viewBox: `0 0 ${2 * MIDDLE} ${2 * MIDDLE}`,
      role: 'group',
      'aria-label': t('Aspects: tap a petal to cycle off, fine, ideal'),
    },
    ...letters,
    ...petals,
    clear,
  );
  const key = h('p', 'key');
  const el = h('div', 'rose', picture);
  el.append(key);

  // Without shade values the middle part drops out; with them, a petal that has none counts as 0.
  // Values are rounded to one decimal, so 2.34 is read as 2.3.
  function nameOf(octant: number): string {
    const name = `${t(NAMES[octant]!)}: ${t(STATE_NAMES[states[octant]!])}`;
    const value = shade.values?.[octant];
    const flag = flags.values?.[octant];
    return [
      name,
      shade.values && `${shade.label || t('value')} ${number(Math.round(10 * (value ?? 0)) / 10)}`,
      flag && (flags.label || t('flagged')),
    ]
      .filter(Boolean)
      .join(', ');
  }

  function paint(): void {
    // The tiny floor keeps the division below defined when there are no shades or all are 0. The
    // largest shade gets opacity 0.9, half of it 0.5, and zero 0.1.
    const most = Math.max(...(shade.values ?? []), 1e-9);
    petals.forEach((petal, octant) => {
      const opacity = 0.1 + (0.8 * (shade.values?.[octant] ?? 0)) / most;
      // This overwrites the whole class list, the old state and `flagged` included, so the toggle
      // has to come after it.
      petal.setAttribute('class', `petal ${STATE_NAMES[states[octant]!]}`);
      petal.classList.toggle('flagged', flags.values?.[octant] ?? false);
      petal.setAttribute('aria-label', nameOf(octant));
      petal.querySelector('.rim')?.setAttribute('fill-opacity', opacity.toFixed(2));
    });
    el.classList.toggle('chosen', hasChoice(states));
    clearText.textContent = hasChoice(states) ? '×' : t('any');
    paintKey();
  }

  /** The choice in words. */
  function paintKey(): void {
    const chosen = ([2, 1] as const).flatMap((state) => {
      const points = POINTS.filter((_, octant) => states[octant] === state).map((point) =>
        t(point),
      );
      if (!points.length) return [];
      return [
        h('span', '', h('b', STATE_NAMES[state], t(STATE_NAMES[state])), ` ${points.join(' ')}`),
      ];
    });
    if (chosen.length === 2) chosen[0]!.append(' · ');
    if (chosen.length) key.replaceChildren(...chosen);
    else key.textContent = t('tap a petal: fine, then ideal');
  }

  const changed = () => opts.onChange?.([...states]);

  function turn(octant: number, state: AspectState): void {
    // A sweep sends many moves from within one petal; this lets the first through and spares the
    // repaint and onInput for the rest.
    if (states[octant] === state) return;
    // `with` copies the array. After clearAll() `states` is OFF itself, and a write in place would
    // spoil the shared constant.
    states = states.with(octant, state);
    paint();
    opts.onInput?.([...states]);
  }

  function press(octant: number): void {
    turn(octant, cycle(states[octant]!));
    changed();
  }

  function clearAll(): void {
    states = OFF;
    paint();
    opts.onInput?.([...states]);
    changed();
  }

  /** Where the pointer is, from the middle of the drawing and in its units. */
  function pointerAt({ clientX, clientY }: PointerEvent): { octant: number; radius: number } {
    const { left, top, width, height } = picture.getBoundingClientRect();
    // From page pixels to drawing units around the middle: 180 px into a picture 240 px wide gives
    // (0.75 - 0.5) * 120 = 30.
    const dx = ((clientX - left) / width - 0.5) * 2 * MIDDLE;
    const dy = ((clientY - top) / height - 0.5) * 2 * MIDDLE;
    return { octant: octantAt(dx, dy), radius: Math.hypot(dx, dy) };
  }

  const isOnPetal = (radius: number) => radius >= HIT[0] && radius <= HIT[1];

  picture.addEventListener('pointerdown', (event) => {
    // One pointer at a time: a second finger is ignored until the first sweep ends, and so are
    // other buttons than the main one.
    if (sweep || event.button !== 0) return;
    const { octant, radius } = pointerAt(event);
    // A press in the middle clears, then leaves through the next check without starting a sweep.
    // With nothing chosen it reports nothing.
    if (radius < HIT[0] && hasChoice(states)) clearAll();
    if (!isOnPetal(radius)) return;
    event.preventDefault();
    // With the pointer captured, its moves and its release still arrive here from outside the
    // drawing, so a sweep can end there too.
    picture.setPointerCapture(event.pointerId);
    sweep = { pointerId: event.pointerId, state: cycle(states[octant]!) };
    turn(octant, sweep.state);
  });
  picture.addEventListener('pointermove', (event) => {
    // Without a sweep the right side is undefined, which matches no pointer, so mere hovering
    // changes nothing.
    if (event.pointerId !== sweep?.pointerId) return;
    const { octant, radius } = pointerAt(event);
    // Leaving the ring pauses the sweep; coming back goes on with the same state.
    if (isOnPetal(radius)) turn(octant, sweep.state);
  });
  const release = (event: PointerEvent) => {
    if (event.pointerId !== sweep?.pointerId) return;
    sweep = null;
    changed();
  };
  picture.addEventListener('pointerup', release);
  picture.addEventListener('pointercancel', release);

  // Seven forward is one back on a ring of eight, and keeps the index from going below zero: from
  // petal 0, (0 + 7) % 8 is 7.
  const STEPS: Readonly<Record<string, number>> = {
    ArrowRight: 1,
    ArrowDown: 1,
    ArrowLeft: 7,
    ArrowUp: 7,
  };
  petals.forEach((petal, octant) => {
    petal.addEventListener('focus', () => {
      for (const each of petals) each.setAttribute('tabindex', each === petal ? '0' : '-1');
    });
    onAssistedPress(petal, () => press(octant));
    petal.addEventListener('keydown', (event) => {
      const step = STEPS[event.key];
      const isOff = event.key === 'Backspace' || event.key === 'Delete';
      if (!step && !isOff && !isPress(event)) return;
      event.preventDefault();
      if (step) {
        petals[(octant + step) % petals.length]!.focus();
        return;
      }
      if (!isOff) return press(octant);
      turn(octant, 0);
      changed();
    });
  });
  onAssistedPress(clear, clearAll);
  clear.addEventListener('keydown', (event) => {
    if (!isPress(event)) return;
    event.preventDefault();
    clearAll();
  });

  paint();
  host.append(el);
  return {
    el,
    get: () => [...states],
    set(next, quiet = false) {
      // Missing entries become 0, so `states` keeps its eight places. Setting from outside calls
      // onChange unless quiet, and onInput in neither case.
      states = OFF.map((off, octant) => next[octant] ?? off);
      paint();
      if (!quiet) changed();
    },
    setShade(values, label = shade.label) {
      shade = { values, label };
      paint();
    },
    setFlags(values, label = flags.label) {
      flags = { values, label };
      paint();
    },
    destroy: () => el.remove(),
  };
}

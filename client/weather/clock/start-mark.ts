// A mark on the clock's hours for a good time to start, with a sentence of its own.
import { h } from '../../core/dom.ts';
import { clockText } from './clock-text.ts';

const DAY_MIN = 1440;
/** Percent of the track from which its sentence stands on the other side. */
const TIP_TURNS = 60;
const TIP_SHIFT = 8;

export interface StartMark {
  readonly el: HTMLButtonElement;
  readonly tip: HTMLElement;
  /** Null takes it away. `words` are its sentence. True when it stands elsewhere than before, or reads otherwise. */
  place(minutes: number | null, label: string, words: string, press: () => void): boolean;
  closeTip(): void;
}

export function createStartMark(cls = ''): StartMark {
  const label = h('span');
  const el = h('button', `dc-best ${cls}`, h('i'), label);
  el.hidden = true;
  const tip = h('div', 'dc-tip');
  tip.hidden = true;
  let press = () => {};
  let shown = '';
  const showTip = (isShown: boolean) => {
    tip.hidden = !isShown || el.hidden;
  };
  el.addEventListener('pointerenter', ({ pointerType }) => {
    if (pointerType === 'mouse') showTip(true);
  });
  el.addEventListener('pointerleave', ({ pointerType }) => {
    if (pointerType === 'mouse') showTip(false);
  });
  el.addEventListener('click', (event) => {
    // Only a mouse has seen the sentence by then.
    if ((event as PointerEvent).pointerType !== 'mouse') {
      showTip(true);
      addEventListener('pointerdown', () => showTip(false), { capture: true, once: true });
    }
    press();
  });

  return {
    el,
    tip,
    closeTip: () => showTip(false),

    place(minutes, text, words, act) {
      const isNew = shown !== `${minutes} ${text}`;
      shown = `${minutes} ${text}`;
      el.hidden = !Number.isFinite(minutes ?? Number.NaN);
      press = el.hidden ? () => {} : act;
      if (el.hidden) {
        showTip(false);
        return isNew;
      }
      const x = (100 * minutes!) / DAY_MIN;
      el.style.left = `${x}%`;
      label.textContent = text;
      el.dataset.time = clockText(minutes!);
      el.ariaLabel = text;
      el.ariaDescription = words;
      tip.textContent = words;
      const isFar = x > TIP_TURNS;
      tip.style.left = isFar ? 'auto' : `${Math.max(0, x - TIP_SHIFT)}%`;
      tip.style.right = isFar ? `${Math.max(0, 100 - TIP_SHIFT - x)}%` : 'auto';
      return isNew;
    },
  };
}

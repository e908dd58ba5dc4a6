// The signs of the notes over the map, each with its text when it is asked for.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { textButton, withId } from '../panel/panel-frame.ts';

/** Of the window's height, from its top: there a text above its sign would lie under the legend. */
const HIGH = 1 / 3;

export interface NoteLabel {
  readonly id: string;
  /** Its place in the lists of notes, from 1: on paper that ties the two together. */
  readonly number: number;
  readonly text: string;
  readonly at: LonLat;
  readonly isOn: boolean;
  readonly canEdit: boolean;
}

interface LabelActs {
  readonly canvas: HTMLElement;
  /** The mouse, or the keyboard's focus, is on a note's sign or text; null: no longer. */
  point(id: string | null): void;
  toggle(id: string): void;
  select(id: string): void;
  edit(id: string): void;
}

interface Made {
  readonly el: HTMLElement;
  readonly sign: HTMLButtonElement;
  readonly text: HTMLElement;
  readonly edit: HTMLButtonElement;
  at: LonLat;
}

export interface NoteLabels {
  draw(labels: readonly NoteLabel[]): void;
  /** Null where a place can't be seen. */
  place(toScreen: (at: LonLat) => readonly [x: number, y: number] | null): void;
}

export function createNoteLabels(acts: LabelActs): NoteLabels {
  const layer = withId('teNotes', h('div'));
  document.getElementById('overMap')!.append(layer);
  const made = new Map<string, Made>();

  function make(id: string): Made {
    const sign = h('button', 'te-nl-sign', h('i', 'i i-alert'));
    const text = h('span');
    const edit = textButton(t('Edit'), t('Edit or delete this note'), 'link');
    const bubble = h('div', 'te-nl-text', text, edit);
    bubble.role = 'note';
    const el = h('div', 'te-nl', sign, bubble);
    el.addEventListener('pointerdown', (event) => event.stopPropagation());
    // The map zooms under it all the same.
    el.addEventListener('wheel', (event) => {
      event.preventDefault();
      acts.canvas.dispatchEvent(new WheelEvent('wheel', event));
    });
    el.addEventListener('pointerenter', ({ pointerType }) => {
      if (pointerType === 'mouse') acts.point(id);
    });
    el.addEventListener('pointerleave', ({ pointerType }) => {
      if (pointerType === 'mouse') acts.point(null);
    });
    sign.addEventListener('focus', () => {
      if (sign.matches(':focus-visible')) acts.point(id);
    });
    sign.addEventListener('blur', () => acts.point(null));
    sign.addEventListener('click', () => acts.toggle(id));
    bubble.addEventListener('click', ({ target }) => {
      if (target !== edit) acts.select(id);
    });
    edit.addEventListener('click', () => acts.edit(id));
    layer.append(el);
    return { el, sign, text, edit, at: [0, 0] };
  }

  return {
    draw(labels) {
      const ids = new Set(labels.map(({ id }) => id));
      for (const [id, { el }] of made) {
        if (ids.has(id)) continue;
        made.delete(id); // before its blur, which draws again
        el.remove();
      }
      for (const { id, number, text, at, isOn, canEdit } of labels) {
        const label = made.get(id) ?? make(id);
        made.set(id, label);
        label.at = at;
        label.text.textContent = text;
        label.sign.dataset.number = String(number);
        label.sign.ariaLabel = t('note: {text}', { text });
        label.el.classList.toggle('on', isOn);
        label.edit.hidden = !canEdit;
      }
    },

    place(toScreen) {
      layer.style.setProperty('--map-w', String(acts.canvas.clientWidth));
      for (const { el, at } of made.values()) {
        const point = toScreen(at);
        el.hidden = !point;
        if (!point) continue;
        el.classList.toggle('high', point[1] < HIGH * innerHeight);
        el.style.setProperty('--x', String(Math.round(point[0])));
        el.style.setProperty('--y', String(Math.round(point[1])));
      }
    },
  };
}

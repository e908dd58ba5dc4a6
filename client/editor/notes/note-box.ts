// The box in which a note's text is written.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { NOTE_MAX } from '../../route/document/types.ts';
import { textButton, withId } from '../panel/panel-frame.ts';

/** CSS pixels to the window's edge, and to the drawing. */
const MARGIN_PX = 12;
const OFFSET_PX = 18;
/** Without a place on the screen. */
const HIGH = 0.3;

export interface NoteBox {
  readonly isOpen: boolean;
  /** Saves what is written; false when there is nothing. */
  finish(): boolean;
  open(
    title: string,
    text: string,
    isKnown: boolean,
    at: readonly [x: number, y: number] | null,
  ): void;
  close(): void;
}

export interface NoteBoxActs {
  save(text: string): void;
  remove(): void;
  cancel(): void;
}

export function createNoteBox(acts: NoteBoxActs): NoteBox {
  const title = h('b');
  const text = withId('teNoteT', h('textarea', 'field'));
  text.maxLength = NOTE_MAX;
  text.rows = 3;
  text.spellcheck = true;
  text.ariaLabel = t('note text');
  text.placeholder = t("big rock field - avoid, stay skier's right");
  const remove = textButton(t('Delete'), t('Delete this note'), 'btn quiet');
  const cancel = textButton(t('Cancel'));
  const save = textButton(t('Save'), 'Enter', 'btn main');
  const el = withId(
    'teNoteBox',
    h(
      'div',
      'g-read',
      h('div', 'te-nb-head', h('i', 'i i-alert'), title),
      text,
      h('div', 'te-nb-acts', remove, cancel, save),
      h('p', 'hint', t('Shift + Enter for a new line, Esc to give up.')),
    ),
  );
  el.role = 'dialog';
  el.ariaLabel = t('Note');
  el.hidden = true;
  document.body.append(el);

  const sync = () => {
    save.disabled = !text.value.trim();
  };
  function finish(): boolean {
    const written = el.hidden ? '' : text.value.trim();
    if (written) acts.save(written);
    return written !== '';
  }
  text.addEventListener('input', sync);
  text.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    finish();
  });
  save.addEventListener('click', finish);
  cancel.addEventListener('click', acts.cancel);
  remove.addEventListener('click', acts.remove);
  for (const type of ['pointerdown', 'wheel'] as const) {
    el.addEventListener(type, (event) => event.stopPropagation());
  }

  function place(at: readonly [x: number, y: number] | null): void {
    const { width, height } = el.getBoundingClientRect();
    const inside = (value: number, most: number) =>
      Math.round(Math.max(MARGIN_PX, Math.min(value, most - MARGIN_PX)));
    const below = at ? at[1] + OFFSET_PX : HIGH * innerHeight;
    const isTooLow = at && below + height > innerHeight - MARGIN_PX;
    const top = isTooLow ? at[1] - OFFSET_PX - height : below;
    el.style.left = `${inside((at?.[0] ?? innerWidth / 2) - width / 2, innerWidth - width)}px`;
    el.style.top = `${inside(top, innerHeight - height)}px`;
  }

  function focus(): void {
    if (el.hidden || document.activeElement === text) return;
    text.focus({ preventScroll: true });
    text.setSelectionRange(text.value.length, text.value.length);
  }

  return {
    get isOpen() {
      return !el.hidden;
    },

    finish,

    open(heading, written, isKnown, at) {
      title.textContent = heading;
      text.value = written;
      remove.hidden = !isKnown;
      el.hidden = false;
      sync();
      place(at);
      focus();
      // The click that ends a stroke takes the focus away.
      setTimeout(focus);
    },

    close() {
      if (el.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
      el.hidden = true;
    },
  };
}

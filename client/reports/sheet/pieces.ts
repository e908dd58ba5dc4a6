// The pieces that the sheet's screens are made of.
import { button, h } from '../../core/dom.ts';
import type { Desk, Screen } from './view.ts';

/** Files a report: what is an `rp-send` rests while one is being stored or sent. */
export const sendButton = (text: string, press: () => void) =>
  button(text, 'btn main rp-send', press);

export const nextButton = (press: () => void) => button('Next', 'btn main rp-next', press);

export interface Choice<Word> {
  readonly word: Word;
  readonly text: string;
  readonly more?: string;
}

export const choices = <Word extends string | number>(
  ...rows: readonly (readonly [word: Word, text: string, more?: string])[]
): readonly Choice<Word>[] => rows.map(([word, text, more]) => ({ word, text, more }));

/** `isOn`: null for one that leads on to another screen. */
export function chip(text: string, isOn: boolean | null, press: () => void, more?: string) {
  const element = button('', isOn ? 'rp-chip on' : 'rp-chip', press);
  element.append(h('b', '', text), ...(more ? [h('small', '', more)] : []));
  if (isOn !== null) element.ariaPressed = String(isOn);
  return element;
}

export function chipRow<Word>(
  question: string,
  list: readonly Choice<Word>[],
  isOn: (word: Word) => boolean,
  press: (word: Word) => void,
): HTMLElement {
  const row = h(
    'div',
    'rp-chips',
    ...list.map(({ word, text, more }) => chip(text, isOn(word), () => press(word), more)),
  );
  row.role = 'group';
  row.ariaLabel = question;
  return h('section', '', h('h3', '', question), row);
}

export const line = (label: string, value: string) =>
  h('div', 'kv', h('span', '', label), h('b', '', value));

export const note = (text: string) => h('p', 'rp-note', text);
export const hint = (text: string) => h('p', 'hint', text);

/** A − and a + around what they change. */
export function stepper(
  [less, more]: readonly [less: string, more: string],
  middle: HTMLElement,
  install: (button: HTMLElement, by: number) => void,
): HTMLElement {
  const sides = [
    ['−', less, -1],
    ['+', more, 1],
  ] as const;
  const [minus, plus] = sides.map(([sign, label, by]) => {
    const side = h('button', 'rp-step', sign);
    side.ariaLabel = label;
    install(side, by);
    return side;
  });
  return h('div', 'rp-stepper', minus, middle, plus);
}

/** For a form of two pages; `back` leads away from the first. */
export function createPages({ repaint }: Pick<Desk, 'repaint'>, back: () => void) {
  let page = 1;
  function turnTo(next: number): void {
    page = next;
    repaint();
  }
  return {
    turnTo,
    isFirst: () => page === 1,
    /** What stands around a page. The second one ends with `last`. */
    frame: (last: Node): Pick<Screen, 'half' | 'back' | 'foot'> => ({
      half: page,
      back: { go: () => (page === 1 ? back() : turnTo(1)) },
      foot:
        page === 1 ? [nextButton(() => turnTo(2))] : [button('Back', 'btn', () => turnTo(1)), last],
    }),
  };
}

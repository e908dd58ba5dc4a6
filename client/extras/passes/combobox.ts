// A field with a list of choices below it, which typing searches. The list lies in the flow of the page, so that
// a sheet around it scrolls to it and a phone's keyboard leaves it room.
import './combobox.css';
import { h } from '../../core/dom.ts';
import type { Clock } from '../../core/runtime.ts';
import { normalizeSearchText } from '../../core/search-text.ts';

export interface Choice {
  readonly id: string;
  readonly label: string;
  /** Stands at the end of its line. */
  readonly meta?: string;
  /** A heading, for all choices in a row that have it. */
  readonly group?: string;
  /** Further words that find it. */
  readonly keywords?: string;
}

export interface ComboboxOptions {
  readonly root: HTMLElement;
  readonly clock: Pick<Clock, 'after' | 'nextFrame'>;
  readonly words: {
    /** What is chosen here. */
    readonly label: string;
    readonly placeholder: string;
    /** Names the button that opens the list. */
    readonly toggle: string;
    none(typed: string): string;
    found(count: number): string;
  };
  /** Also for what was chosen before. */
  onSelect(id: string): void;
}

export interface Combobox {
  setChoices(choices: readonly Choice[], value: string): void;
}

/** After a finger was lifted, its click is still to come. */
const CLICK_MS = 400;

let made = 0;

/** Every word of the query may stand anywhere, also within a word. */
function matching(choices: readonly Choice[], query: string): readonly Choice[] {
  const words = normalizeSearchText(query).split(' ');
  return choices.filter(({ label, group, meta, keywords }) => {
    const text = normalizeSearchText([label, group, meta, keywords].join(' '));
    return words.every((word) => text.includes(word));
  });
}

export function createCombobox({ root, clock, words, onSelect }: ComboboxOptions): Combobox {
  const uid = `cb${++made}`;
  const input = h('input', 'cb-in');
  const toggle = h('button', 'cb-btn', h('i', 'i i-up'));
  const list = h('div', 'cb-list');
  const news = h('div', 'heard');
  let choices: readonly Choice[] = [];
  let value = '';
  let isOpen = false;
  let query = '';
  let shown: readonly Choice[] = [];
  /** The place in `shown` of the choice that Enter takes; -1 for none. */
  let active = -1;
  /** On touch the field may lose the focus before the click on a choice comes. */
  let isPressed = false;

  Object.assign(input, {
    type: 'text',
    role: 'combobox',
    ariaLabel: words.label,
    ariaHasPopup: 'listbox',
    ariaAutoComplete: 'list',
    ariaExpanded: 'false',
    placeholder: words.placeholder,
    autocomplete: 'off',
    autocapitalize: 'off',
    spellcheck: false,
    enterKeyHint: 'go',
  });
  input.setAttribute('autocorrect', 'off');
  input.setAttribute('aria-controls', `${uid}-list`);
  Object.assign(toggle, { tabIndex: -1, ariaLabel: words.toggle });
  Object.assign(list, { id: `${uid}-list`, role: 'listbox', ariaLabel: words.label, hidden: true });
  news.role = 'status';
  root.classList.add('cb');
  root.replaceChildren(h('div', 'cb-field field', input, toggle), list, news);

  const elementAt = (at: number) => list.querySelector<HTMLElement>(`#${uid}-o${at}`);
  const writeChosen = () => {
    input.value = choices.find(({ id }) => id === value)?.label ?? '';
  };

  function choiceElement({ id, label, meta }: Choice, at: number): HTMLElement {
    const isChosen = id === value;
    const element = h('div', 'cb-o', h('span', 'cb-t', label), meta && h('small', 'cb-m', meta));
    element.classList.toggle('sel', isChosen);
    element.id = `${uid}-o${at}`;
    element.role = 'option';
    element.ariaSelected = String(isChosen);
    element.dataset.at = String(at);
    return element;
  }

  function groupElement(title: string, members: readonly HTMLElement[]): HTMLElement {
    const heading = h('div', 'cb-g', title);
    heading.ariaHidden = 'true';
    const group = h('div', '', heading, ...members);
    group.role = 'group';
    group.ariaLabel = title;
    return group;
  }

  function mark(at: number, { scroll = true } = {}): void {
    elementAt(active)?.classList.remove('act');
    active = at;
    const element = elementAt(at);
    if (!element) {
      input.removeAttribute('aria-activedescendant');
      return;
    }
    element.classList.add('act');
    input.setAttribute('aria-activedescendant', element.id);
    if (scroll) element.scrollIntoView({ block: 'nearest' });
  }

  function render(): void {
    shown = matching(choices, query);
    const elements = shown.map(choiceElement);
    const groups = Map.groupBy(shown.keys(), (at) => shown[at].group ?? '');
    const nodes = [...groups].flatMap(([title, places]) => {
      const members = places.map((at) => elements[at]);
      return title ? groupElement(title, members) : members;
    });
    const none = h('p', 'cb-none', words.none(query));
    none.role = 'presentation';
    list.replaceChildren(...(nodes.length ? nodes : [none]));
  }

  function open(typed = ''): void {
    query = typed;
    render();
    if (isOpen) return;
    isOpen = true;
    list.hidden = false;
    input.ariaExpanded = 'true';
    const chosenAt = shown.findIndex(({ id }) => id === value);
    mark(Math.max(0, chosenAt));
    clock.nextFrame(() => {
      if (isOpen) root.scrollIntoView({ block: 'nearest' });
    });
  }

  function close(): void {
    if (!isOpen) return;
    isOpen = false;
    list.hidden = true;
    input.ariaExpanded = 'false';
    mark(-1);
    news.textContent = '';
    writeChosen();
    // What is typed next replaces it.
    if (document.activeElement === input) input.select();
  }

  function choose(choice: Choice | undefined): void {
    if (!choice) return;
    value = choice.id;
    close();
    // The screen's keyboard would stay.
    if (matchMedia('(pointer: coarse)').matches) input.blur();
    onSelect(choice.id);
  }

  /** What each key does; others are left to the field. */
  function actionOf({ key, ctrlKey }: KeyboardEvent): (() => void) | null {
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (!isOpen) return step || key === 'Enter' ? () => open() : null;
    const last = shown.length - 1;
    if (step) return () => mark(last < 0 ? -1 : (active + step + shown.length) % shown.length);
    if (ctrlKey && key === 'Home') return () => mark(0);
    if (ctrlKey && key === 'End') return () => mark(last);
    if (key === 'Enter') return () => choose(shown[active]);
    return key === 'Escape' ? close : null;
  }

  input.addEventListener('keydown', (event) => {
    const act = event.isComposing ? null : actionOf(event);
    if (!act) return;
    event.preventDefault();
    // Escape closes the list, and not the sheet around it.
    event.stopPropagation();
    act();
  });
  input.addEventListener('input', () => {
    open(input.value);
    mark(shown.length ? 0 : -1, { scroll: false });
    list.scrollTop = 0;
    news.textContent = shown.length ? words.found(shown.length) : words.none(query);
  });
  input.addEventListener('focus', () => input.select());
  input.addEventListener('click', () => {
    if (!isOpen) open();
    input.select();
  });
  for (const element of [toggle, list]) {
    // The field keeps the focus.
    element.addEventListener('mousedown', (event) => event.preventDefault());
  }
  toggle.addEventListener('click', () => {
    if (isOpen) {
      close();
      return;
    }
    input.focus();
    open();
  });
  list.addEventListener('pointerdown', () => {
    isPressed = true;
  });
  for (const type of ['pointerup', 'pointercancel']) {
    document.addEventListener(type, () => {
      if (!isPressed) return;
      clock.after(CLICK_MS, () => {
        isPressed = false;
      });
    });
  }
  const choiceUnder = ({ target }: Event) => {
    const { at } = (target as Element).closest<HTMLElement>('.cb-o')?.dataset ?? {};
    return at === undefined ? -1 : Number(at);
  };
  list.addEventListener('pointermove', (event) => {
    const at = choiceUnder(event);
    if (event.pointerType === 'mouse' && at >= 0 && at !== active) mark(at, { scroll: false });
  });
  list.addEventListener('click', (event) => choose(shown[choiceUnder(event)]));
  root.addEventListener('focusout', () => {
    clock.after(0, () => {
      if (!isPressed && !root.contains(document.activeElement)) close();
    });
  });
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (!root.contains(target as Node)) close();
    },
    { capture: true },
  );

  return {
    setChoices(given, chosen) {
      choices = given;
      value = chosen;
      if (isOpen) {
        // Choices that come late move the others: Enter still takes the one that was marked.
        const marked = shown[active]?.id;
        render();
        const at = Math.max(
          0,
          shown.findIndex(({ id }) => id === marked),
        );
        mark(shown.length ? at : -1, { scroll: at !== active });
      } else writeChosen();
    },
  };
}

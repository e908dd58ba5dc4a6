// The menu's Offline row and its panel: space, kept and automatic saves, and the Wi-Fi rule.
import './saves.css';
import { button, h } from '../../../core/dom.ts';
import { number, sense, t } from '../../../core/language/i18n.ts';
import { isOpen } from '../../../core/panel-focus.ts';
import { GB, LIMIT_STOPS } from '../../index/budget.ts';
import type { PanelView, SaveRow } from './panel-view.ts';

/**
 * The panel decides nothing itself: its buttons call these, and what came of it returns through
 * show.
 */
export interface PanelActions {
  open(): void;
  setLimit(bytes: number): void;
  setWifiOnly(on: boolean): void;
  /** All that the person started. */
  downloadNow(): void;
  downloadArea(): void;
  clearAutomatic(): void;
  openSave(id: string): void;
  keep(id: string): void;
  remove(id: string): void;
}

export const PANEL = 'sheetOffline';

export interface Panel {
  readonly isOpen: boolean;
  showUsed(text: string): void;
  show(view: PanelView): void;
}

/** Null for a page without a menu, and for one that has the row already. */
export function mountPanel(actions: PanelActions): Panel | null {
  const group = document.getElementById('languageRow')?.closest('.mset');
  // The row's own id serves as the mark that mounting has been done, so a second call adds
  // nothing.
  if (!group || document.getElementById('offlineRow')) return null;

  const used = h('small', '', '–');
  used.id = 'offSum';
  const open = button('', 'lrow', actions.open);
  open.id = 'offOpen';
  open.append(h('span', '', h('b', '', t('Offline')), used));
  const row = h('div', 'mset', open);
  row.id = 'offlineRow';
  group.before(row);

  // The rule as last shown. A press asks for the opposite but leaves the switch alone: it turns
  // only when show brings the new rule.
  let isOn = true;
  const wifi = button('', 'switch', () => actions.setWifiOnly(!isOn));
  wifi.role = 'switch';
  wifi.ariaLabel = t('Download only on Wi-Fi');
  const waitingText = h('span');
  const start = button(t('Download now'), 'btn', actions.downloadNow);
  const waiting = h('div', 'row', waitingText, start);

  const space = h('p');
  const kept = h('i', 'kept');
  const auto = h('i', 'auto');
  const bar = h('div', 'off-bar', kept, auto);
  bar.role = 'img';
  bar.ariaLabel = t('offline space used');
  // In the order of LIMIT_STOPS, since show finds the present one by its position.
  const stops = LIMIT_STOPS.map((bytes) =>
    button(`${number(bytes / GB)} GB`, 'chip', () => actions.setLimit(bytes)),
  );
  const limits = h('div', 'chips', ...stops);
  limits.role = 'group';
  limits.ariaLabel = t('offline space limit');

  // Takes the button that differs between the two lists and returns the maker of their rows. The
  // small element stays empty here, because the list fills in its text at each render.
  const saveRow =
    (action: string, run: (id: string) => void) =>
    ({ id, name }: SaveRow) => {
      /** Screen readers tell one row's button from the next one's. */
      const named = (word: string, press: () => void) =>
        Object.assign(button(word, 'chip', press), { ariaLabel: `${word} ${name}` });
      return h(
        'div',
        'off-save',
        h('span', '', h('b', '', name), h('small')),
        named(sense('Open (a button)'), () => actions.openSave(id)),
        named(action, () => run(id)),
      );
    };
  const keptList = list(
    t('Nothing kept yet: save a tour, or download an area.'),
    saveRow(t('Remove'), actions.remove),
  );
  const autoList = list(
    t('Tours you open are cached automatically until space is needed.'),
    saveRow(t('Keep'), actions.keep),
  );
  const loose = h('span');
  const state = h('p');
  const connection = h('p', 'hint');

  const body = h(
    'div',
    'sheet-body',
    h('h3', '', t('Wi-Fi')),
    h('label', 'row', h('span', '', t('Download only on Wi-Fi')), wifi),
    waiting,
    h('h3', '', t('Space')),
    space,
    bar,
    limits,
    h('h3', '', t('Kept')),
    keptList.element,
    button(t('Download an area'), 'btn', actions.downloadArea),
    h('h3', '', t('Automatic')),
    h('div', 'row', loose, button(t('Clear automatic'), 'btn', actions.clearAutomatic)),
    autoList.element,
    h('h3', '', t('State')),
    state,
    connection,
  );
  body.id = 'offBody';
  const close = h('button', 'x', h('i', 'i i-close'));
  close.ariaLabel = t('close');
  const head = h('div', 'sheet-head', h('h2', '', t('Offline')), close);
  const sheet = h('section', 'sheet g-read shut', head, body);
  sheet.id = PANEL;
  sheet.role = 'dialog';
  sheet.ariaLabel = t('Offline');
  document.getElementById('sheetMenu')?.after(sheet);
  open.setAttribute('aria-controls', PANEL);

  function show(view: PanelView): void {
    isOn = view.wifiOnly;
    wifi.ariaChecked = String(isOn);
    waiting.hidden = !view.waiting;
    waitingText.textContent = view.waiting?.text ?? '';
    // The row may show without its button, as when only automatic downloads wait.
    start.hidden = !view.waiting?.canStart;
    space.textContent = view.space;
    kept.style.width = `${view.keptShare}%`;
    auto.style.width = `${view.autoShare}%`;
    // Sets every chip, not just the new one, so that the former choice loses its mark.
    for (const [i, stop] of stops.entries()) {
      stop.classList.toggle('on', i === view.stop);
      stop.ariaPressed = String(i === view.stop);
    }
    keptList.render(view.kept);
    autoList.render(view.automatic);
    loose.textContent = view.loose;
    state.textContent = view.state;
    connection.textContent = view.connection;
  }

  return {
    get isOpen() {
      // Asked of the sheet itself, as it can be opened and closed from outside this panel.
      return isOpen(sheet);
    },
    showUsed(text) {
      used.textContent = text;
    },
    show,
  };
}

/** Rows that are made anew only for other saves: a finger may be on one of them while its download goes on. */
function list(empty: string, make: (row: SaveRow) => HTMLElement) {
  const element = h('div');
  // Undefined before the first render, so that even an empty list, whose key is "[]", differs from
  // it and gets its hint.
  let shown: string | undefined;

  function remake(rows: readonly SaveRow[]): void {
    // Looked up anew at each call, since the buttons found before the change are gone after it.
    const buttons = () => [...element.querySelectorAll('button')];
    const focused = buttons().findIndex((each) => each.matches(':focus'));
    element.replaceChildren(...(rows.length ? rows.map(make) : [h('p', 'hint', empty)]));
    // Focus goes to the button at the same position. With two buttons to a row, Remove in the
    // second row is number 3: after its removal that is Remove in the row that moved up, or, if
    // there is none, the last button left. An empty list has no button to take it.
    if (focused >= 0) (buttons()[focused] ?? buttons().at(-1))?.focus({ preventScroll: true });
  }

  return {
    element,
    render(rows: readonly SaveRow[]): void {
      // Only id and name count, in their order. The text changes with each percent of a download
      // and must not cause new buttons.
      const next = JSON.stringify(rows.map(({ id, name }) => [id, name]));
      if (next !== shown) remake(rows);
      shown = next;
      // Each row has exactly one small element, so the positions match those of the rows. The hint
      // of an empty list has none.
      for (const [i, small] of element.querySelectorAll('small').entries()) {
        small.textContent = rows[i]?.text ?? '';
      }
    },
  };
}

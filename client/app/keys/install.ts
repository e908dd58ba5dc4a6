// Listens for the page's shortcuts, and tells them in tooltips and on the help page.
import type { Clock } from '../../core/runtime.ts';
import { TEXT_FIELDS } from '../../core/text-fields.ts';
import type { FindElement } from '../page-elements.ts';
import { helpHTML } from './help-page.ts';
import {
  act,
  conflicts,
  findRow,
  HOTKEYS,
  type HotkeyApi,
  type HotkeyContext,
  isOffered,
} from './hotkeys.ts';
import { type KeyboardLayout, setKeyboardLayout } from './key-labels.ts';
import { tagControls, watchControls } from './tag-controls.ts';
import { installTooltip } from './tooltip.ts';
import './help-page.css';

type LayoutNavigator = Navigator & { keyboard?: { getLayoutMap?(): Promise<KeyboardLayout> } };

/** Sliders move by them, and choices. */
const STEPS = /^(Arrow|Page|Home|End)/;

/** `field`: where the key was pressed, or what has the focus by now, as after an early "/". */
function isFieldsOwn(field: EventTarget | null, key: string): boolean {
  if (!(field instanceof HTMLElement)) return false;
  return field.matches(TEXT_FIELDS)
    ? key !== 'Escape'
    : field instanceof HTMLInputElement && STEPS.test(key);
}

const isForField = ({ target, key }: KeyboardEvent): boolean =>
  isFieldsOwn(target, key) || isFieldsOwn(document.activeElement, key);

/** Escape first empties the search that it is pressed in. Firefox leaves that to the page. */
function hasEmptied({ target, key }: KeyboardEvent): boolean {
  if (key !== 'Escape' || !(target instanceof HTMLInputElement)) return false;
  if (target.type !== 'search' || !target.value) return false;
  target.value = '';
  target.dispatchEvent(new InputEvent('input', { bubbles: true }));
  return true;
}

export interface Hotkeys {
  /** The help page, of what the page offers at that time. */
  writeHelp(): void;
  /** A key from before anybody listened. */
  hearKey(event: KeyboardEvent): void;
}

export function installHotkeys(
  api: HotkeyApi,
  $: FindElement,
  clock: Pick<Clock, 'after'>,
): Hotkeys {
  const claimed = conflicts();
  if (claimed.length) console.warn('hotkeys: one key on two rows:', claimed);

  let mouse: HotkeyContext['mouse'] = null;
  window.addEventListener(
    'pointermove',
    ({ pointerType, clientX: x, clientY: y }) => {
      if (pointerType === 'mouse') mouse = { x, y };
    },
    { passive: true },
  );

  function hearKey(event: KeyboardEvent): void {
    if (event.isComposing || event.defaultPrevented || isForField(event)) return;
    if (!$('units').hidden) return;
    if (hasEmptied(event)) {
      event.preventDefault();
      return;
    }
    const row = findRow(event);
    if (!row || !isOffered(row) || (event.repeat && !row.repeat)) return;
    if (!row.passive) event.preventDefault();
    act(row, { api, mouse });
  }
  window.addEventListener('keydown', hearKey);

  tagControls();
  watchControls(tagControls);
  installTooltip($('hkTip'), clock);
  (navigator as LayoutNavigator).keyboard?.getLayoutMap?.().then(
    (map) => {
      setKeyboardLayout(map);
      tagControls();
    },
    () => {}, // the keys keep the names of their places
  );
  const touch = matchMedia('(hover: none) and (pointer: coarse)');
  return {
    writeHelp() {
      if (!api.helpEl) return;
      api.helpEl.innerHTML = helpHTML(HOTKEYS.filter(isOffered), touch.matches);
      api.helpEl.tabIndex = 0; // keys can scroll only what can have the focus
    },
    hearKey,
  };
}

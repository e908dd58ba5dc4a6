// Listens for the page's shortcuts, and tells them in tooltips and on the help page.
import type { Clock } from '../../core/runtime.ts';
import type { FindElement } from '../page-elements.ts';
import { installFullscreen } from './fullscreen.ts';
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

let isInstalled = false;

/** For controls that have changed what they add to their tooltip. */
export function refreshTips(): void {
  if (isInstalled) tagControls();
}

const isField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input, select, textarea'));

/** Escape means a field only while there is something in it to clear. */
const isTyping = ({ target, key }: KeyboardEvent) =>
  isField(target) &&
  (key !== 'Escape' || target.matches('[type="search"]:not(:placeholder-shown)'));

/** Returns what writes the help page, of what the page offers at that time. */
export function installHotkeys(
  api: HotkeyApi,
  $: FindElement,
  clock: Pick<Clock, 'after'>,
): () => void {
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

  window.addEventListener('keydown', (event) => {
    if (event.isComposing || event.defaultPrevented || isTyping(event)) return;
    if (!$('units').hidden) return;
    const row = findRow(event);
    if (!row || !isOffered(row) || (event.repeat && !row.repeat)) return;
    if (!row.passive) event.preventDefault();
    act(row, { api, mouse });
  });

  isInstalled = true;
  installFullscreen($('ctlFull'), tagControls);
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
  return () => {
    if (!api.helpEl) return;
    api.helpEl.innerHTML = helpHTML(HOTKEYS.filter(isOffered), touch.matches);
    api.helpEl.tabIndex = 0; // keys can scroll only what can have the focus
  };
}

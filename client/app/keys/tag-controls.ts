// Writes on each control what its tooltip says and which keys press it.
import { t } from '../../core/language/i18n.ts';
import { HOTKEYS, type Hotkey, type Tip } from './hotkeys.ts';
import { ariaKeys, isReliable, labelsOf } from './key-labels.ts';

const tipsOf = ({ tips, click }: Hotkey): readonly Tip[] => tips ?? (click ? [{ on: click }] : []);

/** A control may choose a name for itself (`data-tip-name`) and add a text of its own (`data-tip-extra`). */
export function tagControls(): void {
  const tagged = new Map<HTMLElement, { texts: Set<string>; keys: Set<string> }>();
  for (const row of HOTKEYS) {
    const labels = labelsOf(row.keys.filter(({ quiet }) => !quiet));
    for (const tip of tipsOf(row)) {
      const keys = tip.keys ?? labels.join(` ${t('or')} `);
      for (const control of document.querySelectorAll<HTMLElement>(tip.on)) {
        const name = t(control.dataset.tipName ?? tip.name ?? row.name);
        const tag = tagged.get(control) ?? { texts: new Set(), keys: new Set() };
        tagged.set(control, tag);
        tag.texts.add(keys ? `${name} (${keys})` : name);
        for (const spec of row.keys.filter(isReliable)) tag.keys.add(ariaKeys(spec));
      }
    }
  }
  for (const [control, { texts, keys }] of tagged) {
    const { tipExtra } = control.dataset;
    const tip = [...texts].join('; ') + (tipExtra ? ` · ${tipExtra}` : '');
    if (control.dataset.tip !== tip) control.dataset.tip = tip;
    control.setAttribute('aria-keyshortcuts', [...keys].join(' '));
    control.removeAttribute('title'); // the browser would show a second one
  }
}

const CONTROL = 'button, input, a, [role="switch"]';
/** They change all the time and hold no controls of ours. */
const UNWATCHED = '#labels, #hkTip, #toast, #bubble';

const bringsControls = (node: Node): boolean =>
  node instanceof Element &&
  !node.closest(UNWATCHED) &&
  (node.matches(CONTROL) || node.querySelector(CONTROL) !== null);

/** Tells of controls that were built later or have another name or text, once a frame at most. */
export function watchControls(found: () => void): void {
  let isAsked = false;
  new MutationObserver((changes) => {
    const isNews = ({ type, addedNodes }: MutationRecord) =>
      type === 'attributes' || [...addedNodes].some(bringsControls);
    if (isAsked || !changes.some(isNews)) return;
    isAsked = true;
    requestAnimationFrame(() => {
      isAsked = false;
      found();
    });
  }).observe(document.body, {
    childList: true,
    subtree: true,
    attributeFilter: ['data-tip-name', 'data-tip-extra'],
  });
}

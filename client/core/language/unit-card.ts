// The card on which a person declares the length of one d. Its markup stands in the page.
import { outsideLink } from '../dom.ts';
import type { PanelFocus } from '../panel-focus.ts';
import { BETA_HOST_NAME } from '../site.ts';
import { number, t } from './i18n.ts';
import {
  declared,
  describe,
  dNum,
  EUROPEAN_MEAN,
  FREEDOM,
  METRIC,
  onChange,
  refCm,
  setRef,
} from './units.ts';

/** The example that the card reads out. */
const POWDER_CM = 23;
const FADE_MS = 260;
/** On-screen keyboards slide in after the field got the focus. */
const KEYBOARD_MS = 350;
/** Browser bars come and go below this height; keyboards are taller. */
const KEYBOARD_MIN_PX = 80;
const SCALE_STEP = 0.02;
const STUDY = { url: 'https://doi.org/10.5534/wjmh.220203', citation: 'Belladelli et al., 2023' };

const element = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;

/** A field that gets the focus on a phone brings the keyboard up, over the card. */
export function focusFieldOnOpen(
  mm: ((query: string) => { matches: boolean }) | undefined = globalThis.matchMedia,
  touchPoints: number = navigator.maxTouchPoints,
): boolean {
  return !mm || (mm('(hover: hover) and (pointer: fine)').matches && touchPoints === 0);
}

/** Pixels of the window that an on-screen keyboard covers. */
export function keyboardInset(
  innerH: number,
  viewport: { height: number } | null | undefined,
): number {
  const covered = viewport && viewport.height > 0 ? innerH - viewport.height : 0;
  return covered > KEYBOARD_MIN_PX ? covered : 0;
}

/** As the reader writes it: "2,54" where decimals have a comma. */
const lengthText = (cm: number) =>
  number(cm, { minimumFractionDigits: 2, maximumFractionDigits: 2, useGrouping: false });

const withPoint = (text: string) => text.trim().replace(',', '.');

/** Empty is no value, and so valid. */
export function isLength(text: string): boolean {
  const typed = withPoint(text);
  if (typed === '') return true;
  const cm = Number(typed);
  const steps = (cm - 0.01) / 0.01;
  return (
    Number.isFinite(cm) &&
    cm >= 0.01 &&
    Math.abs(steps - Math.round(steps)) < 1e-9 * Math.max(1, steps)
  );
}

/** Lets the browser's back button close the card. */
interface BackButton {
  opened(id: 'units', close: () => void): void;
  closed(id: 'units'): void;
}

interface Card {
  open(onDone?: () => void): void;
}

/** Makes the card when it first opens. */
let card: (() => Card) | undefined;

/** Opens the card; `onDone` runs after it closes. */
export const openModal = (onDone?: () => void) => card?.().open(onDone);

/** Connects the card and the trust sheet's row; once, at start. */
export function wire(panelFocus: PanelFocus, backButton: BackButton): void {
  let made: Card | undefined;
  card = () => {
    made ??= createCard(panelFocus, backButton);
    return made;
  };
  const now = element('unitsNow');
  const paintNow = () => {
    now.textContent = describe();
  };
  paintNow();
  onChange(paintNow);
  element('unitsChange').addEventListener('click', () => openModal());
  element<HTMLAnchorElement>('unitsApk').href = `https://${BETA_HOST_NAME}/app/velmora-beta.apk`;
}

function createCard(panelFocus: PanelFocus, backButton: BackButton): Card {
  const dialog = element('units');
  const sheet = dialog.querySelector<HTMLElement>('.u-card') ?? dialog;
  const field = element<HTMLInputElement>('unitsLen');
  const chips = [...element('unitsPick').querySelectorAll<HTMLButtonElement>('[data-cm]')];
  const box = field.closest('label');
  let isOpen = false;
  let afterClose: (() => void) | undefined;
  let hiding: ReturnType<typeof setTimeout> | undefined;
  // A press beside the controls must not take the keys out of the card.
  for (const each of [dialog, sheet]) each.tabIndex = -1;

  function chosenCm(): number {
    const cm = Number.parseFloat(withPoint(field.value));
    return cm > 0 && cm < Infinity ? cm : EUROPEAN_MEAN;
  }

  function validate(): boolean {
    const isValid = isLength(field.value);
    field.setCustomValidity(
      isValid ? '' : t('Enter a length of at least 0.01 cm (in 0.01 cm steps).'),
    );
    return isValid;
  }

  function paint(): void {
    validate();
    const cm = chosenCm();
    for (const chip of chips) {
      const isOn = Number(chip.dataset.cm) === cm;
      chip.classList.toggle('on', isOn);
      chip.setAttribute('aria-pressed', String(isOn));
    }
    element('unitsPreview').textContent =
      cm === METRIC ? `${POWDER_CM} cm` : `${dNum(POWDER_CM / cm)} d`;
    element('unitsOwnCap').textContent = t(
      cm === EUROPEAN_MEAN ? 'European mean' : 'type your own',
    );
    box?.classList.toggle('on', cm !== METRIC && cm !== FREEDOM);
    field.style.width = `${Math.max(4, field.value.length + 0.5)}ch`;
    element('unitsHint').replaceChildren(...hint(cm));
    if (!dialog.hidden) fitCard();
  }

  function write(text: string): void {
    field.value = text;
    paint();
  }

  const overflows = () => sheet.scrollHeight > sheet.clientHeight + 1;

  /** Smaller type before fewer words. A card that scrolls all the same has type that reads well. */
  function fitCard(): void {
    sheet.classList.remove('scrolls');
    for (const [isTight, least] of [
      [false, 0.82],
      [true, 0.72],
    ] as const) {
      sheet.classList.toggle('tight', isTight);
      let scale = 1;
      sheet.style.setProperty('--k', '1');
      while (overflows() && scale > least) {
        scale = Number((scale - SCALE_STEP).toFixed(2));
        sheet.style.setProperty('--k', scale.toFixed(2));
      }
      if (!overflows()) return;
    }
    sheet.style.setProperty('--k', '1');
    sheet.classList.add('scrolls');
  }

  /** Keeps the card in the part of the window that an on-screen keyboard leaves free. */
  function fitViewport(): void {
    if (dialog.hidden) return;
    const viewport = window.visualViewport;
    const isCovered = keyboardInset(window.innerHeight, viewport) > 0 && viewport !== null;
    const height = isCovered ? `${Math.round(viewport.height)}px` : '';
    dialog.style.top = isCovered ? `${Math.round(viewport.offsetTop)}px` : '';
    dialog.style.height = height;
    dialog.style.bottom = isCovered ? 'auto' : '';
    dialog.style.setProperty('--uvh', height || null);
    fitCard();
    const focused = document.activeElement;
    if (isCovered && focused instanceof HTMLInputElement && dialog.contains(focused)) {
      focused.scrollIntoView({ block: 'center' });
    }
  }

  function open(onDone?: () => void): void {
    clearTimeout(hiding);
    afterClose = onDone;
    isOpen = true;
    write(lengthText(declared() ? refCm() : EUROPEAN_MEAN));
    dialog.hidden = false;
    fitViewport();
    requestAnimationFrame(() => dialog.classList.toggle('open', isOpen));
    panelFocus.enter(dialog);
    panelFocus.setModal(dialog, true);
    backButton.opened('units', () => close(declared() ? refCm() : METRIC));
    if (focusFieldOnOpen()) {
      field.focus();
      field.select();
    } else {
      sheet.focus({ preventScroll: true });
    }
  }

  function close(cm: number): void {
    if (!isOpen) return;
    isOpen = false;
    setRef(cm);
    dialog.classList.remove('open');
    hiding = setTimeout(() => {
      dialog.hidden = true;
    }, FADE_MS);
    const done = afterClose;
    afterClose = undefined;
    backButton.closed('units');
    panelFocus.setModal(dialog, false);
    panelFocus.leave(dialog);
    if (dialog.contains(document.activeElement)) element('menuBtn').focus(); // it opened by itself
    done?.();
  }

  function commit(): void {
    if (validate()) close(chosenCm());
    else field.reportValidity();
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key === 'Escape') {
      event.stopPropagation();
      close(METRIC);
      return;
    }
    const isTyping = /^[\d.,]$/.test(event.key) || event.key === 'Backspace';
    const hasModifier = event.metaKey || event.ctrlKey || event.altKey;
    if (!isTyping || hasModifier || document.activeElement === field) return;
    event.preventDefault();
    field.focus();
    write(event.key === 'Backspace' ? '' : event.key);
  }

  for (const chip of chips) {
    const length = lengthText(Number(chip.dataset.cm));
    chip.querySelector('b')!.textContent = `${length} cm`;
    chip.addEventListener('click', () => {
      write(length);
      close(chosenCm());
    });
  }
  field.addEventListener('input', paint);
  field.addEventListener('focus', () => setTimeout(fitViewport, KEYBOARD_MS));
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    // Else the same press also clicks the button that gets the focus back.
    event.preventDefault();
    commit();
  });
  element('unitsGo').addEventListener('click', commit);
  element('unitsClose').addEventListener('click', () => close(METRIC));
  dialog.addEventListener('keydown', onKey);
  // The second press of a double click meets a fading card, and must not take the focus back.
  dialog.addEventListener('mousedown', (event) => {
    if (!isOpen) event.preventDefault();
  });
  new ResizeObserver(fitViewport).observe(dialog);
  window.addEventListener('resize', fitViewport);
  window.visualViewport?.addEventListener('resize', fitViewport);
  window.visualViewport?.addEventListener('scroll', fitViewport);
  return { open };
}

function hint(cm: number): (string | Node)[] {
  if (cm === METRIC) return [t('The metric system: depths in centimetres and metres.')];
  if (cm === FREEDOM) return [t('Freedom units: one d is one inch.')];
  if (cm !== EUROPEAN_MEAN) {
    return [t('Depths will be shown as multiples of {n} cm.', { n: number(cm) })];
  }
  const study = outsideLink(STUDY.url, STUDY.citation);
  const line = t('The European mean ({study}, Table 2). Adjust as required.').split('{study}');
  return line.flatMap((text, i) => (i ? [study, text] : [text]));
}

// On a phone held upright the card of a webcam is a sheet that a finger pulls lower, until picture and times alone
// are left of it, and then away.
import { h } from '../../core/dom.ts';
import { followFinger } from '../../core/finger-drag.ts';
import { t } from '../../core/language/i18n.ts';

/** A finger that moves less has tapped. */
const TAP_PX = 4;
/** What may be pulled below the window of the low sheet before it closes. */
const CLOSE_SHARE = 0.38;

export interface FoldingFacts {
  readonly element: HTMLElement;
  readonly grab: HTMLElement;
  /** Leaves the room to the map. */
  fold(): void;
}

export function foldingFacts(facts: readonly (Node | string)[], close: () => void): FoldingFacts {
  const inner = h('div', 'cam-facts', ...facts);
  const element = h('div', 'cam-fold', inner);
  const grab = h('button', 'cam-grab');
  grab.ariaLabel = t('drag to resize');
  let isFolded = false;
  /** What a finger sees of the facts, and how far it has pulled the whole sheet down. */
  let start = 0;
  let sheet: HTMLElement | null = null;

  function settle(folded: boolean): void {
    isFolded = folded;
    element.classList.toggle('folded', folded);
    element.style.height = '';
    sheet?.style.removeProperty('translate');
  }

  followFinger(grab, {
    begins() {
      sheet = grab.closest('section');
      start = isFolded ? 0 : inner.offsetHeight;
      return true;
    },
    moves(_, dy) {
      const seen = Math.min(inner.offsetHeight, start - dy);
      element.classList.remove('folded');
      element.style.height = `${Math.max(0, seen)}px`;
      if (sheet) sheet.style.translate = `0 ${Math.max(0, -seen)}px`;
    },
    ends(_, dy, isReleased) {
      const seen = start - dy;
      const lowPx = (sheet?.offsetHeight ?? 0) - element.offsetHeight;
      if (Math.abs(dy) <= TAP_PX) settle(isReleased ? !isFolded : isFolded);
      else settle(seen < inner.offsetHeight / 2);
      if (-seen > CLOSE_SHARE * lowPx) close();
      return true;
    },
    holdsPage: () => true,
  });
  grab.addEventListener('click', () => settle(!isFolded));

  return { element, grab, fold: () => settle(true) };
}

// Where the keyboard's focus goes as panels open and close: into what the keys have opened, not out of a
// modal panel, and back to where it was.

/** A press beside a modal panel closes it, and notices are told as ever. */
const BESIDE_MODAL = '#scrim, #toast, #dayStatus';
const STOPS =
  ':is(a[href], button, input, select, textarea, summary, [tabindex]):not(:disabled, [tabindex="-1"])';

/** A drawing may hold controls of its own, as the compass of aspects does. */
type Control = HTMLElement | SVGElement;

/** Sheets, drawers and cards alike. */
export const isOpen = (panel: Element): boolean => panel.classList.contains('open');

export interface PanelFocus {
  /** The panel shows, and others have made way for it. */
  enter(panel: HTMLElement): void;
  /** The panel has gone, and what made way for it is back. */
  leave(panel: HTMLElement): void;
  /** Nothing but the last modal panel can be reached. */
  setModal(panel: HTMLElement, isModal: boolean): void;
}

export function createPanelFocus(): PanelFocus {
  const openers = new Map<HTMLElement, Control>();
  const modal = new Set<HTMLElement>();
  /** Out of reach. Another panel may take them in before the modal one closes. */
  let behind: readonly Element[] = [];
  /** Screen readers press buttons without either. */
  let isByPointer = false;
  /** Nobody has touched the page yet: an address has opened what shows. */
  let isUntouched = true;

  const topModal = () => [...modal].at(-1);
  const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true });

  /** Null on the page's body, where nothing has it. */
  function focused(): Control | null {
    const { activeElement, body } = document;
    const isControl = activeElement instanceof HTMLElement || activeElement instanceof SVGElement;
    return isControl && activeElement !== body ? activeElement : null;
  }

  /** Read out as a whole, with no control picked out: a ring would be the first thing that one sees. */
  function hear(panel: HTMLElement): void {
    const isFocusable = panel.hasAttribute('tabindex');
    if (!isFocusable) panel.tabIndex = -1;
    panel.focus({ preventScroll: true });
    if (isFocusable) return;
    panel.addEventListener('blur', () => panel.removeAttribute('tabindex'), { once: true });
  }

  /** After the last control comes the first again, not the browser's own bar. */
  function goRound(event: KeyboardEvent): void {
    const stops = [...(topModal()?.querySelectorAll<Control>(STOPS) ?? [])].filter(isSeen);
    if (event.key !== 'Tab' || stops.length === 0) return;
    const [edge, other] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
    const from = focused();
    if (from && from !== edge && stops.includes(from)) return;
    event.preventDefault();
    other?.focus();
  }

  /** A button that its own press has hidden or put to rest would lose the keys: the one before it takes them. */
  function handOn(pressed: Control): void {
    const from = focused();
    if ((from && from !== pressed) || (isSeen(pressed) && !pressed.matches(':disabled'))) return;
    for (let room = pressed.parentElement; room; room = room.parentElement) {
      const stops = [...room.querySelectorAll<Control>(STOPS)].filter(isSeen);
      const before = stops.findLast(
        (stop) => stop.compareDocumentPosition(pressed) & Node.DOCUMENT_POSITION_FOLLOWING,
      );
      const next = before ?? stops[0];
      next?.focus();
      if (next) return;
    }
  }

  const early = { capture: true };
  window.addEventListener(
    'pointerdown',
    () => {
      isByPointer = true;
      isUntouched = false;
    },
    early,
  );
  window.addEventListener(
    'keydown',
    (event) => {
      isByPointer = false;
      isUntouched = false;
      goRound(event);
    },
    early,
  );
  window.addEventListener(
    'click',
    () => {
      const pressed = focused();
      if (pressed && !isByPointer) setTimeout(handOn, 0, pressed); // once the press has done its work
    },
    early,
  );

  return {
    enter(panel) {
      const from = focused();
      if (panel.contains(from)) return;
      if (from) openers.set(panel, from);
      else openers.delete(panel);
      if (isByPointer) return; // nobody looks for a ring there
      if (isUntouched) hear(panel);
      else panel.querySelector<HTMLElement>('.x')?.focus({ preventScroll: true });
    },

    leave(panel) {
      const opener = openers.get(panel);
      openers.delete(panel);
      // What was opened from this panel goes back past it.
      for (const [other, from] of openers) {
        if (!panel.contains(from)) continue;
        if (opener) openers.set(other, opener);
        else openers.delete(other);
      }
      const from = focused();
      const isLost = from ? panel.contains(from) : !isByPointer;
      if (!opener || !isLost) return;
      const isReachable = !opener.closest('.sheet:not(.open)') && isSeen(opener);
      const back = isReachable ? opener : document.getElementById('menuBtn');
      back?.focus({ preventScroll: true });
    },

    setModal(panel, isModal) {
      if (modal.has(panel) === isModal) return;
      if (isModal) modal.add(panel);
      else modal.delete(panel);
      panel.ariaModal = isModal ? 'true' : null;
      const top = topModal();
      for (const each of behind) each.removeAttribute('inert');
      behind = [...document.body.children].filter(
        (each) => top && !each.contains(top) && !each.matches(BESIDE_MODAL),
      );
      for (const each of behind) each.setAttribute('inert', '');
    },
  };
}

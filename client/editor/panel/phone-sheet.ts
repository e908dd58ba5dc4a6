// Where the editor's pieces stand. On a phone held upright it is one sheet over the map with three heights: its row of
// numbers, the profile, and all of it. On its side the phone keeps the panel, in which the profile scrolls with the
// legs. Without a route there is no profile: the map keeps the room.
import './phone-sheet.css';
import { onceAFrame } from '../../core/once-a-frame.ts';
import type { Clock } from '../../core/runtime.ts';
import { WINDOWS } from '../../core/windows.ts';
import type { PanelFrame } from './panel-frame.ts';
import { createPulledSheet } from './pulled-sheet.ts';
import { HEAD_PX, type SheetState, SIDE_STRIP_PX, STRIP_PX } from './sheet-heights.ts';

export interface PhoneSheet {
  setState(state: SheetState): void;
  /** The window, the strip or the editor's own state is another. */
  layout(): void;
}

export interface PhoneSheetHost {
  readonly clock: Clock;
  isOpen(): boolean;
  hasRoute(): boolean;
  /** The profile has come over the map, and the sheet rests. */
  onRaised(): void;
}

export function createPhoneSheet(
  frame: PanelFrame,
  strip: HTMLElement,
  { clock, isOpen, hasRoute, onRaised }: PhoneSheetHost,
): PhoneSheet {
  const { panel, head, line, slot, scroll, files, open } = frame;
  const { body } = document;
  const phone = matchMedia(WINDOWS.phone);
  const upright = matchMedia(WINDOWS.upright);
  /** It was at its lowest, and has not shown the profile alone since. */
  let wasLow = true;

  const isSheet = () => isOpen() && upright.matches;
  const extraPx = () => (strip.classList.contains('ts-head-on') ? HEAD_PX : 0);
  const pulled = createPulledSheet(panel, head, {
    clock,
    isSheet,
    below: slot,
    extraPx,
    moved(ridePx, look) {
      body.style.setProperty('--teSheetH', `${ridePx}px`);
      body.classList.toggle('te-sheetfull', look === 'full');
    },
    released(next) {
      const isFromLow = wasLow;
      setState(next);
      // Once for each time that it comes up: after that, the map is where the person wants it.
      if (isFromLow && next === 'peek') void tellRaised();
    },
  });

  const hideList = onceAFrame(clock, () => {
    if (pulled.state === 'line' || (pulled.state === 'peek' && pulled.hasMiddle)) {
      scroll.scrollTop = 0;
    }
  });

  function setState(next: SheetState): void {
    if (next !== 'full') wasLow = next === 'line';
    pulled.setState(next);
    hideList();
  }

  async function tellRaised(): Promise<void> {
    await Promise.allSettled(panel.getAnimations().map(({ finished }) => finished));
    const isMapSeen = pulled.state === 'peek' && pulled.hasMiddle;
    if (isMapSeen && !pulled.isPulled && isSheet()) onRaised();
  }

  function layout(): void {
    const isPhone = isOpen() && phone.matches;
    const isBare = isOpen() && !hasRoute();
    const isFirstRoute = isOpen() && !isBare && body.classList.contains('te-bare');
    body.classList.toggle('te-phone', isSheet());
    body.classList.toggle('te-bare', isBare);
    // A phone has no height to spare for them.
    const place = isPhone ? scroll : panel;
    if (files.parentElement !== place) place.append(files);
    // The lowest sheet shows it too: a tour that somebody has sent is what an empty editor is often opened for.
    if (isBare && isSheet()) line.after(open);
    else if (open.parentElement !== files) files.prepend(open);
    if (isPhone) {
      const isFixed = isSheet() && pulled.hasMiddle;
      if (strip.parentElement !== slot) slot.append(strip);
      if (isFixed) scroll.before(slot);
      else scroll.prepend(slot);
      slot.style.height = `${(isFixed ? STRIP_PX : SIDE_STRIP_PX) + extraPx()}px`;
    } else if (strip.parentElement === slot) body.append(strip);
    if (isSheet()) setState(pulled.state);
    else {
      pulled.clear();
      body.style.removeProperty('--teSheetH');
      body.classList.remove('te-sheetfull');
    }
    if (isFirstRoute) onRaised();
  }

  addEventListener('resize', () => {
    if (isOpen()) layout();
  });
  // Keys reach what lies under the window's edge.
  scroll.addEventListener('focusin', () => {
    if (pulled.state !== 'full') setState('full');
  });

  return { setState, layout };
}

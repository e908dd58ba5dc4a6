// The sheet of the tour on show, moved by a finger. A phone's has two heights: low, it leaves the tour in sight; pulled
// up, one reads on. A measured line has less to say, and a tablet shows all at once: there it only closes.
import { followFinger } from '../../core/finger-drag.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { ShellContext } from '../shell-context.ts';
import { HANDLE_PX, isControl, LANDSCAPE_PHONE } from './sheet-gestures.ts';

const TAP_PX = 8;
const FLICK_PX = 30;
const CLOSE_PX = 60;

export function createTourSheet(ctx: ShellContext): void {
  const { $, mqPhone } = ctx;
  const sheet = $('sheetMeasure');
  const mqLandscape = matchMedia(LANDSCAPE_PHONE);
  /** Behind it on tablets, whose sheet has no ground of its own. */
  const frost = $('dockFrost');
  const canRise = () => mqPhone.matches && sheet.querySelector('.tv') !== null;
  const isRaised = () => sheet.matches('.raised') && canRise();
  const raise = (isWanted: boolean) => sheet.classList.toggle('raised', isWanted && canRise());

  function pullDown(downPx: number): void {
    for (const part of [sheet, frost]) {
      part.style.transform = downPx > 0 ? `translateY(${downPx}px)` : '';
    }
  }

  followFinger(sheet, {
    begins(event) {
      const fromTop = event.clientY - sheet.getBoundingClientRect().top;
      const begins =
        !mqLandscape.matches && isOpen(sheet) && !isControl(event) && fromTop <= HANDLE_PX;
      if (begins) for (const part of [sheet, frost]) part.classList.add('drag');
      return begins;
    },
    moves(_, dy) {
      // The styles keep it between its two heights.
      sheet.style.setProperty('--pulled', `${-dy}px`);
      pullDown(isRaised() ? 0 : dy);
    },
    ends(_, dy, isReleased) {
      for (const part of [sheet, frost]) part.classList.remove('drag');
      sheet.style.removeProperty('--pulled');
      pullDown(0);
      if (Math.abs(dy) <= TAP_PX) {
        if (isReleased) raise(!isRaised());
      } else if (dy < -FLICK_PX) raise(true);
      else if (dy > FLICK_PX && isRaised()) raise(false);
      else if (dy > CLOSE_PX) ctx.closeSheets();
      else return false;
      return true;
    },
    holdsPage: () => true,
  });
  ctx.onSheetOpening('sheetMeasure', () => raise(false));
}

// A phone's sheet for the tour on show. Low, it leaves the tour in sight; pulled up, one reads on. The same sheet tells
// of a measured line, which has less to say: that one only closes.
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
  const hasTour = () => sheet.querySelector('.tv') !== null;
  const isRaised = () => sheet.matches('.raised') && hasTour();
  const raise = (isWanted: boolean) => sheet.classList.toggle('raised', isWanted && hasTour());

  followFinger(sheet, {
    begins(event) {
      const fromTop = event.clientY - sheet.getBoundingClientRect().top;
      const isUpright = mqPhone.matches && !mqLandscape.matches;
      const begins = isUpright && isOpen(sheet) && !isControl(event) && fromTop <= HANDLE_PX;
      if (begins) sheet.classList.add('drag');
      return begins;
    },
    moves(_, dy) {
      // The styles keep it between its two heights.
      sheet.style.setProperty('--pulled', `${-dy}px`);
      sheet.style.transform = dy > 0 && !isRaised() ? `translateY(${dy}px)` : '';
    },
    ends(_, dy, isReleased) {
      sheet.classList.remove('drag');
      sheet.style.removeProperty('--pulled');
      sheet.style.transform = '';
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

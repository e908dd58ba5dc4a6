// Sheets that a finger moves: pulled down to close, the menu's drawer swept away, the spot raised and
// lowered.
import { type FingerDrag, followFinger } from '../../core/finger-drag.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { dragLeft } from '../../core/sheet-stops.ts';
import { WINDOWS } from '../../core/windows.ts';
import type { ShellContext } from '../shell-context.ts';
import { isLeftPanel } from './sheet-rules.ts';
import { SHEETS } from './sheet-table.ts';
import type { Sheet } from './sheets.ts';

/** The height from a sheet's top that it is pulled by. */
export const HANDLE_PX = 48;
/**
 * Compared with a strict greater-than: a pull of 60 springs back, one of 61 closes.
 */
const CLOSE_PX = 60;
const AXIS_PX = 8;
const TAP_PX = 8;
const FLICK_PX = 30;
const FOLLOW_PX = 6;

/** A profile is one too: the finger reads it. */
export const isControl = ({ target }: Event): boolean =>
  target instanceof Element && target.closest('button, input, a, canvas') !== null;

export function createSheetGestures(ctx: ShellContext): void {
  const { $, mqPhone } = ctx;
  const sideways = matchMedia(WINDOWS.sideways);

  function release(sheet: HTMLElement): void {
    sheet.classList.remove('drag');
    sheet.style.transform = '';
  }

  // The grip is decided once, when the finger lands: the sheet must be open, not a left drawer on
  // desktops, and touched within HANDLE_PX of its top, off any control. From then on the sheet
  // follows downwards only, and ends either closes it or lets it spring back.
  function pullDown(sheet: Sheet): FingerDrag {
    let pulledPx = 0;
    return {
      begins(event) {
        const fromTop = event.clientY - sheet.getBoundingClientRect().top;
        const begins =
          isOpen(sheet) &&
          !isLeftPanel(sheet.id, mqPhone.matches) &&
          !sideways.matches &&
          !isControl(event) &&
          fromTop <= HANDLE_PX;
        if (begins) sheet.classList.add('drag');
        pulledPx = 0;
        return begins;
      },
      moves(_, dy) {
        // An upward pull is held at 0, so the sheet never rises above its place and holdsPage
        // stays false for it.
        pulledPx = Math.max(0, dy);
        // Desktops centre a sheet by a shift.
        const x = mqPhone.matches ? '0' : '-50%';
        sheet.style.transform = `translate(${x}, ${pulledPx}px)`;
      },
      ends(_, dy) {
        // The inline shift has to go before closing, or it would override the styles that place
        // the sheet when shut.
        release(sheet);
        const closes = dy > CLOSE_PX;
        if (closes) ctx.closeSheet(sheet.id);
        return closes;
      },
      holdsPage: () => pulledPx > 0,
    };
  }

  // The drawer moves only once the finger has chosen a direction. The first move that reaches
  // AXIS_PX settles it for the whole gesture: 9 across and 4 down gives x, while a tie such as 8
  // and 8 gives y and leaves the drawer still.
  function sweepAway(drawer: HTMLElement): FingerDrag {
    let axis: 'x' | 'y' | undefined;
    return {
      begins() {
        // The object serves every gesture on the drawer, so the axis of the last one must be
        // forgotten here.
        axis = undefined;
        return mqPhone.matches && !sideways.matches && isOpen(drawer);
      },
      moves(dx, dy) {
        const [across, along] = [Math.abs(dx), Math.abs(dy)];
        if (!axis && Math.max(across, along) >= AXIS_PX) axis = across > along ? 'x' : 'y';
        if (axis !== 'x') return;
        drawer.classList.add('drag');
        drawer.style.transform = `translateX(${dragLeft(dx).offset}px)`;
      },
      ends(dx) {
        // Nothing to release: without the x axis, moves never set the class or the shift.
        if (axis !== 'x') return false;
        release(drawer);
        if (dragLeft(dx).close) ctx.closeSheet('sheetMenu');
        return true;
      },
      holdsPage: () => axis === 'x',
    };
  }

  function raiseSpot(): void {
    const sheet = $('sheetSpot');
    const isPeek = () => sheet.classList.contains('peek');
    const toggle = () => ctx.neighbours.spot.setSpotBig(isPeek());
    /** Pulled by like the rest of the row, but a tap is theirs. */
    let coords: HTMLElement | null = null;

    followFinger($('spotGrab'), {
      begins({ target }) {
        const pressed = target as Element;
        coords = pressed.closest<HTMLElement>('.coords');
        return mqPhone.matches && isOpen(sheet) && !pressed.closest('.x');
      },
      moves(_, dy) {
        // Only a downward pull is followed. Coming back to 6 or less drops the shift again, so the
        // sheet returns under the finger.
        const isFollowing = dy > FOLLOW_PX;
        sheet.classList.toggle('drag', isFollowing);
        sheet.style.transform = isFollowing ? `translateY(${dy}px)` : '';
      },
      ends(_, dy, isReleased) {
        release(sheet);
        // Up to 8 either way is a tap. Beyond that, -31 raises the spot, while -20 or 20 is too
        // short and returns false. At 31 the low card closes, and the big one becomes low.
        if (Math.abs(dy) <= TAP_PX) {
          // When isReleased is false a short move does nothing, yet still ends with true.
          if (isReleased) coords ? coords.click() : toggle();
        } else if (dy < -FLICK_PX) ctx.neighbours.spot.setSpotBig(true);
        else if (dy <= FLICK_PX) return false;
        else if (isPeek()) ctx.closeSheet('sheetSpot');
        else ctx.neighbours.spot.setSpotBig(false);
        return true;
      },
      holdsPage: () => true,
    });
    $('spotUp').addEventListener('click', toggle);
  }

  // Sheets whose row says hasOwnPull are left out, such as the spot, which raiseSpot serves. The
  // menu's row does not say so, and it gets both the pull and the sweep.
  for (const sheet of document.querySelectorAll<Sheet>('.sheet')) {
    if (!SHEETS[sheet.id].hasOwnPull) followFinger(sheet, pullDown(sheet));
  }
  followFinger($('sheetMenu'), sweepAway($('sheetMenu')));
  raiseSpot();
}

// The phone's layers sheet: it stops at a peek that leaves half the map in view, and at its full height.
import { followFinger } from '../../core/finger-drag.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { settleHeight, sheetHeights } from '../../core/sheet-stops.ts';
import { WINDOWS } from '../../core/windows.ts';
import type { ShellContext } from '../shell-context.ts';
import { HANDLE_PX, isControl } from './sheet-gestures.ts';

type Stop = 'peek' | 'full';

const SNAP_MS = 260;
const LEAST_PX = 80;
/**
 * For a drag by the body of the sheet: 81 px down closes it, 80 does not.
 */
const CLOSE_PX = 80;
/** By then the head has its own ground. */
const UNDER_HEAD_PX = 24;

export interface LayersSheet {
  /** Before the sheet opens. */
  open(): void;
  /** The window has another size. */
  refresh(): void;
  reset(): void;
  heights(): { readonly peek: number; readonly full: number };
}

export function createLayersSheet(ctx: ShellContext): LayersSheet {
  const { $, runtime, mqPhone } = ctx;
  const sheet = $('sheetLayers');
  const low = matchMedia(WINDOWS.low);
  const sideways = matchMedia(WINDOWS.sideways);
  // A `full` of 0 means not measured yet; `stopAt` and the start of a drag then measure first.
  let heights = { peek: 0, full: 0 };
  let cancelSnap: (() => void) | undefined;

  function measure(): void {
    // The height set for a stop has to go first, as `scrollHeight` is never less than the box
    // itself.
    sheet.style.height = '';
    const { top: sheetTop } = sheet.getBoundingClientRect();
    // A row that is cut in half tells that there is more.
    const middles = [...sheet.querySelectorAll('.lp-sec button')].map((row) => {
      // Counted from the top of the content, so scrolling does not matter: a row at 520, 40 high,
      // in a sheet at 400 that is scrolled by 100 has its middle at 240. A hidden row has no
      // height and gives 0.
      const { top, height } = row.getBoundingClientRect();
      return height && top - sheetTop + sheet.scrollTop + height / 2;
    });
    // The peek ends at the lowest middle in the first half window: of 180, 380 and 430 in a window
    // 800 high, 380.
    heights = sheetHeights({
      top: Math.max(0, ...middles.filter((middle) => middle <= innerHeight / 2)),
      rowH: 0,
      contentH: sheet.scrollHeight,
      vh: innerHeight,
    });
  }

  function stopAt(stop: Stop, isAnimated: boolean): void {
    // An older timer would otherwise take the `snap` class away in the middle of the new movement.
    cancelSnap?.();
    if (!heights.full) measure();
    // In a low window, or with both stops within a pixel of each other, the style sheet alone sets
    // the height.
    if (low.matches || heights.full <= heights.peek + 1) {
      sheet.style.height = '';
      return;
    }
    sheet.classList.toggle('snap', isAnimated);
    if (isAnimated) {
      cancelSnap = runtime.after(SNAP_MS, () => sheet.classList.remove('snap'));
    }
    sheet.style.height = `${Math.round(heights[stop])}px`;
    sheet.dataset.snap = stop;
  }

  function settle(releasedPx: number): void {
    const { peek, full } = heights;
    const { stop, h } = settleHeight({ peek, full, h: releasedPx });
    if (stop === 'close') ctx.closeSheet('sheetLayers');
    else if (stop) stopAt(stop, true);
    else {
      // Stays where it was let go, and notes the nearer stop for `refresh`: between 300 and 700, a
      // height of 450 counts as peek and 500 as full.
      sheet.style.height = `${h}px`;
      sheet.dataset.snap = h - peek < (full - peek) / 2 ? 'peek' : 'full';
    }
  }

  let isHandle = false;
  let startPx = 0;
  let movedPx = 0;
  // Upwards is negative: from 300, a `dy` of -150 gives 450, and 260 gives 40, raised to 80.
  const draggedPx = (dy: number) => Math.max(LEAST_PX, Math.min(heights.full, startPx - dy));

  followFinger(sheet, {
    begins(event) {
      const { top, height } = sheet.getBoundingClientRect();
      isHandle = event.clientY - top <= HANDLE_PX;
      // Away from the handle, a drag begins only with the content at its top; further down the
      // finger scrolls.
      const begins =
        mqPhone.matches &&
        !sideways.matches &&
        isOpen(sheet) &&
        !isControl(event) &&
        (isHandle || sheet.scrollTop <= 0);
      if (!begins) return false;
      if (!heights.full) measure();
      startPx = height;
      movedPx = 0;
      sheet.classList.add('drag');
      return true;
    },
    moves(_, dy) {
      movedPx = dy;
      // By the handle the height follows. Elsewhere the whole sheet slides down, and an upward
      // move is left to scrolling.
      if (isHandle) sheet.style.height = `${draggedPx(dy)}px`;
      else sheet.style.transform = dy > 0 ? `translateY(${dy}px)` : '';
    },
    ends(_, dy) {
      sheet.classList.remove('drag');
      sheet.style.transform = '';
      if (isHandle) settle(draggedPx(dy));
      else if (dy > CLOSE_PX) ctx.closeSheet('sheetLayers');
      return isHandle || dy > CLOSE_PX;
    },
    holdsPage: () => isHandle || movedPx > 0,
  });

  // Not by an animation that follows the scrolling: browsers without those would show its end.
  const head = sheet.querySelector<HTMLElement>('.sheet-head');
  const shadeHead = () => {
    // From 0 to 1 over the first 24 px: 6 px gives 0.25. A bounce above the top, where `scrollTop`
    // is negative, stays at 0.
    const share = Math.min(1, Math.max(0, sheet.scrollTop / UNDER_HEAD_PX));
    head?.style.setProperty('--under', share.toFixed(2));
  };
  sheet.addEventListener('scroll', shadeHead, { passive: true });

  return {
    open() {
      measure();
      stopAt('peek', false);
      sheet.scrollTop = 0;
    },
    refresh() {
      if (!isOpen(sheet)) return;
      // A height between the stops is given up here for the nearer one.
      const stop = sheet.dataset.snap === 'full' ? 'full' : 'peek';
      measure();
      stopAt(stop, false);
    },
    /** Keeps its height while it slides out: `open` measures anew. */
    reset() {
      cancelSnap?.();
      sheet.classList.remove('snap', 'drag');
      sheet.style.transform = '';
      delete sheet.dataset.snap;
    },
    heights: () => heights,
  };
}

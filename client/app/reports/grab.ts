// The handle of the report's sheet: it sizes the sheet, and pulled low it closes it.
import { isOpen } from '../../core/panel-focus.ts';
import type { Reports } from '../../neighbours/reports.ts';

/** Shares of the window's height. */
const LOWEST = 0.12;
const HIGHEST = 0.85;
/**
 * Lies above LOWEST, so that a sheet held at its lowest still closes when let go.
 */
const CLOSES_BELOW = 0.2;
const TALL_ABOVE = 0.5;

/**
 * Pulling down is positive and makes the sheet lower. In a window of 1000 px, 350 px pulled down
 * by 900 stops at 120, and pulled up by 900 at 850.
 */
export const draggedHeight = (startPx: number, downPx: number, windowPx: number) =>
  Math.min(HIGHEST * windowPx, Math.max(LOWEST * windowPx, startPx - downPx));

/**
 * Both bounds themselves count as short: a share of exactly 0.2 stays open, and one of exactly 0.5
 * is not yet tall.
 */
export function restingSize(heightPx: number, windowPx: number): 'closed' | 'short' | 'tall' {
  const share = heightPx / windowPx;
  if (share < CLOSES_BELOW) return 'closed';
  return share > TALL_ABOVE ? 'tall' : 'short';
}

export function followGrab(
  grab: HTMLElement,
  sheet: HTMLElement,
  reports: Pick<Reports, 'setBig' | 'close'>,
): void {
  // Null while nobody drags. The id ties the drag to one pointer, so a second finger neither moves
  // the sheet nor ends the drag.
  let drag: { id: number; y: number; startPx: number; heightPx: number } | null = null;

  grab.addEventListener('pointerdown', ({ pointerId, clientY }) => {
    if (drag || !isOpen(sheet)) return;
    const { offsetHeight } = sheet;
    drag = { id: pointerId, y: clientY, startPx: offsetHeight, heightPx: offsetHeight };
    sheet.classList.add('drag');
    // Moves keep coming to the handle when the pointer has slid off it.
    grab.setPointerCapture(pointerId);
  });
  grab.addEventListener('pointermove', ({ pointerId, clientY }) => {
    if (drag?.id !== pointerId) return;
    drag.heightPx = draggedHeight(drag.startPx, clientY - drag.y, innerHeight);
    sheet.style.height = `${drag.heightPx}px`;
    // Set along with the height, or a lower maximum from the stylesheet would hold the sheet back.
    sheet.style.maxHeight = sheet.style.height;
  });
  for (const end of ['pointerup', 'pointercancel'] as const) {
    grab.addEventListener(end, ({ pointerId }) => {
      if (drag?.id !== pointerId) return;
      const size = restingSize(drag.heightPx, innerHeight);
      drag = null;
      sheet.classList.remove('drag');
      // With the inline sizes gone, the stylesheet sizes the sheet again at rest.
      sheet.style.height = '';
      sheet.style.maxHeight = '';
      if (size === 'closed') reports.close();
      else reports.setBig(size === 'tall');
    });
  }
}

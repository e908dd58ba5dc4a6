// The heights of the editor's sheet on a phone that is held upright. Pure; CSS pixels.
export const STATES = ['line', 'peek', 'full'] as const;
export type SheetState = (typeof STATES)[number];
export type SheetHeights = Readonly<Record<SheetState, number>>;

const LINE_PX = 62;
const PEEK_PX = 350;
const FULL_SHARE = 0.78;
/** What is read below the profile, and the least that is worth a height of its own. */
const BELOW_PX = 200;
const LEAST_BELOW_PX = 90;
/** What lies on top of the map stays in reach. */
const TOP_PX = 62;
const FLICK_PX_MS = 0.6;
/** The profile in the sheet, and what its row of variants and clock adds. */
export const STRIP_PX = 272;
export const HEAD_PX = 34;
/** The profile in the panel of a phone on its side, which is low. */
export const SIDE_STRIP_PX = 230;

/** A low window has two: below the profile there would be no room, so it scrolls with the rest. */
export function sheetHeights(windowPx: number, extraPx = 0): SheetHeights {
  const peek = PEEK_PX + extraPx;
  const most = windowPx - TOP_PX;
  const full = Math.max(Math.round(FULL_SHARE * windowPx), Math.min(most, peek + BELOW_PX));
  if (full >= peek + LEAST_BELOW_PX) return { line: LINE_PX, peek, full };
  return { line: LINE_PX, peek: most, full: most };
}

export const hasMiddle = ({ peek, full }: SheetHeights): boolean => peek < full;

/** Where a released sheet goes. The speed is in pixels a millisecond, positive while it grows. */
export function sheetSnap(height: number, speed: number, heights: SheetHeights): SheetState {
  if (Math.abs(speed) < FLICK_PX_MS) {
    const away = (state: SheetState) => Math.abs(heights[state] - height);
    return STATES.reduce((best, state) => (away(state) < away(best) ? state : best));
  }
  return speed > 0
    ? (STATES.find((state) => heights[state] > height + 1) ?? 'full')
    : (STATES.findLast((state) => heights[state] < height - 1) ?? 'line');
}

export function sheetTap(state: SheetState, heights: SheetHeights): SheetState {
  const isUp = state === 'peek' || (state === 'full' && !hasMiddle(heights));
  return isUp ? 'line' : 'peek';
}

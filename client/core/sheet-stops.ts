// Where a phone's sheet stops, and when a finger closes it. Pure; all lengths are CSS pixels.

const PEEK_ROWS = 1.5;
/** Of the window's height. */
const MAX_SHARE = 0.78;
const MIN_PEEK = 96;
/** Released at or under this share of the peek, a sheet closes. */
const CLOSE_AT = 0.72;
/** A stop pulls what is released this near. */
const MAGNET = 12;

/** `top` is where the first row begins, `vh` the height of the window. */
export function sheetHeights({
  top,
  rowH,
  contentH,
  vh,
  rows = PEEK_ROWS,
  maxShare = MAX_SHARE,
}: {
  top: number;
  rowH: number;
  contentH: number;
  vh: number;
  rows?: number;
  maxShare?: number;
}): { peek: number; full: number } {
  const share = Math.round(Math.max(0, vh) * maxShare);
  const full = Math.min(share, Math.round(Math.max(0, contentH)) || share);
  const wanted = Math.round(Math.max(0, top) + rows * Math.max(0, rowH));
  const peek = Math.max(Math.min(MIN_PEEK, full), Math.min(wanted, full));
  return { peek, full: Math.max(full, peek) };
}

/** Where a released sheet goes; without a `stop` it stays at `h`. */
export function settleHeight({
  peek,
  full,
  h,
  magnet = MAGNET,
}: {
  peek: number;
  full: number;
  h: number;
  magnet?: number;
}): { stop: 'peek' | 'full' | 'close' | null; h: number } {
  const top = Math.max(full, peek);
  const least = CLOSE_AT * peek;
  if (h <= least) return { stop: 'close', h };
  if (top - peek < 2 || Math.abs(h - peek) <= magnet) return { stop: 'peek', h: peek };
  if (Math.abs(top - h) <= magnet) return { stop: 'full', h: top };
  return { stop: null, h: Math.round(Math.max(least, Math.min(top, h))) };
}

/** For a sheet that always ends on a stop: the nearer one. */
export function snapHeight({ peek, full, h }: { peek: number; full: number; h: number }) {
  if (h <= CLOSE_AT * peek) return 'close';
  const room = Math.max(full, peek) - peek;
  return room < 2 || h - peek < room / 2 ? 'peek' : 'full';
}

/** A drawer follows a finger to the left alone. */
export const dragLeft = (dx: number, closeAt = 60): { offset: number; close: boolean } => {
  const offset = Math.min(0, dx);
  return { offset, close: offset <= -Math.abs(closeAt) };
};

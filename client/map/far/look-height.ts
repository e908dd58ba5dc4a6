// The look point rides the ground under it while the relief rises and sinks, but ground that is not loaded
// cannot carry it. Pure.

/**
 * The exaggeration that the look point's height stands for after a step of the relief, when it stood for
 * `look` before. What it missed of a fall it misses of the next rise, and the other way round; once the
 * relief is at rest, it is lifted out of the ground that rose over it.
 */
export function carriedTo(look: number, from: number, to: number): number {
  if (look === from) return to;
  if (to === from) return Math.max(look, to);
  const isToward = to > from === look > from;
  if (!isToward) return look + to - from;
  return to > from ? Math.max(look, to) : Math.min(look, to);
}

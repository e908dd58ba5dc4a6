// Which label lies under a pointer. Asks only what was drawn last: no projection, no ray.
import type { Label } from './label.ts';

/** By how many a box has to grow on every side to reach a point. */
const pixelsAway = (x: number, y: number, x0: number, y0: number, x1: number, y1: number) =>
  Math.max(0, x0 - x, x - x1, y0 - y, y - y1);

/**
 * The one that the pointer is on, or the nearest within `pad` CSS pixels. Of several as near, the one whose
 * middle is.
 */
export function hitTest(drawn: readonly Label[], x: number, y: number, pad: number): Label | null {
  let hit: Label | null = null;
  let least = pad;
  let nearest = Infinity;
  for (const label of drawn) {
    const { hoverable, letters, bx0, by0, bx1, by1 } = label;
    if (!hoverable) continue;
    let away = pixelsAway(x, y, bx0, by0, bx1, by1);
    if (away > least) continue;
    // Lines between the letters keep their tap.
    if (letters) away = Math.min(...letters.map((box) => pixelsAway(x, y, ...box)));
    const distance = Math.hypot((bx0 + bx1) / 2 - x, (by0 + by1) / 2 - y);
    if (away > least || (away === least && distance >= nearest)) continue;
    least = away;
    nearest = distance;
    hit = label;
  }
  return hit;
}

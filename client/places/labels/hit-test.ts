// Which label lies under a pointer. Asks only what was drawn last: no projection, no ray.
import type { Label } from './label.ts';

/** Of several labels the one whose middle is nearest; `pad` widens each box, in CSS pixels. */
export function hitTest(drawn: readonly Label[], x: number, y: number, pad: number): Label | null {
  let hit: Label | null = null;
  let nearest = Infinity;
  for (const label of drawn) {
    const { hoverable, bx0, by0, bx1, by1 } = label;
    if (!hoverable || x < bx0 - pad || x > bx1 + pad || y < by0 - pad || y > by1 + pad) continue;
    const distance = Math.hypot((bx0 + bx1) / 2 - x, (by0 + by1) / 2 - y);
    if (distance >= nearest) continue;
    nearest = distance;
    hit = label;
  }
  return hit;
}

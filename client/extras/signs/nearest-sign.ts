// Which sign a point of the window means, of all that the last frame shows. Pure.
import type { PlacedSign, Sign, SignKind } from './sign-layer.ts';

export interface SignAt {
  readonly kind: SignKind;
  readonly sign: Sign;
}

/** 0 on its name too. */
function pixelsAway({ sx, sy, caption }: PlacedSign, x: number, y: number): number {
  const isOnName =
    caption && x >= caption[0] && y >= caption[1] && x <= caption[2] && y <= caption[3];
  return isOnName ? 0 : Math.hypot(sx - x, sy - y);
}

/** Its middle lies closer than `radius` CSS pixels. Of two as near, that of the kind that stands first. */
export function nearestSign(
  kinds: readonly SignKind[],
  x: number,
  y: number,
  radius: number,
): SignAt | null {
  let nearest: SignAt | null = null;
  let nearestPx = radius;
  for (const kind of kinds) {
    for (const placed of kind.layer.placed as readonly PlacedSign[]) {
      const awayPx = pixelsAway(placed, x, y);
      if (awayPx >= nearestPx) continue;
      nearestPx = awayPx;
      nearest = { kind, sign: placed.s };
    }
  }
  return nearest;
}

// Which sign a point of the window means, of all that the last frame shows. Pure.
import type { PlacedSign, Sign, SignKind } from './sign-layer.ts';

export interface SignAt {
  readonly kind: SignKind;
  readonly sign: Sign;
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
    for (const { s, sx, sy } of kind.layer.placed as readonly PlacedSign[]) {
      const awayPx = Math.hypot(sx - x, sy - y);
      if (awayPx >= nearestPx) continue;
      nearestPx = awayPx;
      nearest = { kind, sign: s };
    }
  }
  return nearest;
}

// Which holes a cut may keep while panels move. A pressed button shrinks and springs back; to follow it, the
// browser would mask every layer anew thirty times, which phones show as flickering names. Pure.
import { type Box, hasArea } from '../box.ts';
import { cappedCorners, type GlassHole } from './cut-path.ts';

/** Pixels by which a panel may stick out of the hole that it keeps. */
const KEEP_PX = 0.5;
const SAME_PX = 0.05;
const ARC_STEPS = 16;

/** Negative inside. */
function holeSdf({ box, rad }: GlassHole, x: number, y: number): number {
  const [x0, y0, x1, y1] = box;
  const [qx, qy] = [x - (x0 + x1) / 2, y - (y0 + y1) / 2];
  const [tl, tr, br, bl] = rad;
  const [upper, lower] = qx < 0 ? [tl, bl] : [tr, br];
  const r = qy < 0 ? upper : lower;
  const [dx, dy] = [Math.abs(qx) - (x1 - x0) / 2 + r, Math.abs(qy) - (y1 - y0) / 2 + r];
  return Math.hypot(Math.max(dx, 0), Math.max(dy, 0)) + Math.min(Math.max(dx, dy), 0) - r;
}

/** Points along the rounded corners; what lies between them is straight. */
function* outline({ box, rad }: GlassHole): Generator<readonly [number, number]> {
  const [x0, y0, x1, y1]: Box = box;
  for (const [at, r] of cappedCorners(rad, box).entries()) {
    const isRight = at === 1 || at === 2;
    const isLower = at >= 2;
    for (let step = 0; step <= ARC_STEPS; step++) {
      const angle = ((Math.PI / 2) * step) / ARC_STEPS;
      const [x, y] = [r - r * Math.cos(angle), r - r * Math.sin(angle)];
      yield [isRight ? x1 - x : x0 + x, isLower ? y1 - y : y0 + y];
    }
  }
}

function holeInside(a: GlassHole, b: GlassHole, tolerancePx = KEEP_PX): boolean {
  if (!hasArea(a.box)) return true;
  for (const [x, y] of outline(a)) if (holeSdf(b, x, y) > tolerancePx) return false;
  return true;
}

/**
 * The hole to cut for each panel, given those of the last cut. Null for a panel without one, and for one that
 * another hole holds already. `mayKeep` tells it of each panel.
 */
export function keepHoles(
  before: readonly GlassHole[],
  holes: readonly (GlassHole | null)[],
  mayKeep: (panel: number) => boolean = () => true,
): (GlassHole | null)[] {
  const chosen = holes.map(
    (hole, at) => hole && ((mayKeep(at) && before.find((old) => holeInside(hole, old))) || hole),
  );
  for (const [at, hole] of chosen.entries()) {
    const isHeld = chosen.some((other, otherAt) => {
      if (!hole || !other || other === hole) return hole !== null && other === hole && otherAt < at;
      return holeInside(hole, other, 0) && (otherAt < at || !holeInside(other, hole, 0));
    });
    if (isHeld) chosen[at] = null;
  }
  return chosen;
}

/** It cuts more than the panels need. */
export const cutIsLoose = (
  kept: readonly (GlassHole | null)[],
  holes: readonly (GlassHole | null)[],
): boolean =>
  holes.some((hole, at) => {
    if (!hole || kept[at] === hole) return false;
    const keptHole = kept[at];
    return !keptHole || !holeInside(keptHole, hole, SAME_PX);
  });

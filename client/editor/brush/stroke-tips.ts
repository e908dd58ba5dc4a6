// Lets a stroke begin or end at the place whose name or sign the pointer was on. Names stand above their places, so
// that the ray through one meets ground far behind. Pure, given the ground.
import { apart, toSegment } from '../../geo/segment.ts';
import type { GroundPoint, ScreenPoint } from '../map/drawn-ground.ts';
import { BRUSH_PX, type BrushGround } from './brush-ground.ts';
import type { BrushStroke } from './brush-walk.ts';

/** Brush radii between a place and a stroke to it. Names of places farther away merely lie over the painted ground. */
const NEAR = 3;

/** Where the pointer pressed or let go, and the place that is named there. */
export interface Tip {
  readonly pointer: ScreenPoint;
  readonly place: GroundPoint;
}

/** The path up to where it came nearest to the place, on its way to the name, and from there to the place. */
export function endAtPlace(
  pts: readonly GroundPoint[],
  radius: number,
  { pointer, place }: Tip,
  { toScreen }: Pick<BrushGround, 'toScreen'>,
): readonly GroundPoint[] {
  const mark = toScreen(place);
  let kept = pts.length;
  let nearestM = apart(pts[kept - 1], place);
  if (!mark || nearestM === 0) return pts;
  const reachPx = apart(mark, pointer) + BRUSH_PX;
  for (let i = pts.length - 1; i > 0; i--) {
    const shown = toScreen(pts[i]);
    if (!shown || apart(shown, mark) > reachPx) break;
    const { d, t } = toSegment(place, pts[i - 1], pts[i]);
    if (d >= nearestM) continue;
    nearestM = d;
    kept = t < 1 ? i : i + 1;
  }
  return nearestM <= NEAR * radius ? [...pts.slice(0, kept), place] : pts;
}

export const beginAtPlace: typeof endAtPlace = (pts, ...rest) => {
  const back = pts.toReversed();
  const ended = endAtPlace(back, ...rest);
  return ended === back ? pts : ended.toReversed();
};

/** Whether the brush has stayed on the ground behind a name, while the pointer went down from the place itself. */
export function isLeftBehind(
  { dot, length, radius }: BrushStroke,
  place: GroundPoint,
  pointer: ScreenPoint,
  ground: Pick<BrushGround, 'pick'>,
): boolean {
  if (length > NEAR * radius) return false;
  const hit = ground.pick(...pointer);
  return hit !== null && apart(hit, place) < apart(hit, dot);
}

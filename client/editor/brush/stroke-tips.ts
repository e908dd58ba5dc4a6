// Lets a stroke begin or end at the place whose name or sign the pointer was on. Names stand above their places, so
// that the ray through one meets ground far behind. Pure, given the ground.
import { apart, toSegment } from '../../geo/segment.ts';
import type { GroundPoint, ScreenPoint } from '../map/drawn-ground.ts';
import { BRUSH_PX, type BrushGround } from './brush-ground.ts';

/** Where the pointer pressed or let go, and the place that is named there. */
export interface Tip {
  readonly pointer: ScreenPoint;
  readonly place: GroundPoint;
}

/** Brush radii between a place and a stroke to it. Names of places farther away merely lie over the painted ground. */
const NEAR = 4;
/** Metres nearer to the place that are worth a metre of paint. */
const DETOUR = 0.5;

/** By the brush as it is at the place: it is larger on ground farther away. */
const nearM = ({ place }: Tip, { local }: Pick<BrushGround, 'local'>): number =>
  NEAR * local(place).radius;

export const isNearPlace = (at: GroundPoint, tip: Tip, ground: Pick<BrushGround, 'local'>) =>
  apart(at, tip.place) <= nearM(tip, ground);

/** Whether a point of the window lies between the name and its place, or beside them. */
export function isAroundName(
  at: ScreenPoint | null,
  { pointer, place }: Tip,
  { toScreen }: Pick<BrushGround, 'toScreen'>,
): boolean {
  const mark = toScreen(place);
  return mark !== null && at !== null && apart(at, mark) <= apart(pointer, mark) + BRUSH_PX;
}

/** The path for as long as it led towards the place, and from there on to it: not over the ground behind its name. */
export function endAtPlace(
  pts: readonly GroundPoint[],
  tip: Tip,
  ground: Pick<BrushGround, 'local' | 'toScreen'>,
): readonly GroundPoint[] {
  const { place } = tip;
  const last = pts.length - 1;
  let first = last;
  while (first > 0 && isAroundName(ground.toScreen(pts[first]), tip, ground)) first--;
  let kept = first + 1;
  let leftM = apart(pts[first], place);
  let least = leftM;
  let walkedM = 0;
  for (let i = first + 1; i <= last; i++) {
    const stepM = apart(pts[i - 1], pts[i]);
    const { d, t } = toSegment(place, pts[i - 1], pts[i]);
    const cost = d + DETOUR * (walkedM + t * stepM);
    walkedM += stepM;
    if (cost >= least) continue;
    least = cost;
    leftM = d;
    kept = t < 1 ? i : i + 1;
  }
  return leftM <= nearM(tip, ground) ? [...pts.slice(0, kept), place] : pts;
}

/** The same for the other end, also of a path that has begun at the place and then followed the pointer behind it. */
export function beginAtPlace(
  pts: readonly GroundPoint[],
  tip: Tip,
  ground: Pick<BrushGround, 'local' | 'toScreen'>,
): readonly GroundPoint[] {
  const back = (pts[0] === tip.place ? pts.slice(1) : pts).toReversed();
  const ended = endAtPlace(back, tip, ground);
  return ended === back ? pts : ended.toReversed();
}

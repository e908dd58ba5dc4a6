// Letters a name along a line, as paper maps do: each letter belongs to one point of the ground, and
// only its size on the screen stays. Pure.
import type { ScreenBox } from '../../map/ports/glass.ts';
import type { CurveGlyph } from '../../map/ports/labels.ts';

export type Point = readonly [x: number, y: number];
export type Polyline = readonly Point[];

export interface PinnedLayout {
  readonly glyphs: readonly CurveGlyph[];
  /** Tightest distance of two neighbours over the room that they need: below 1 they overlap. */
  readonly ratio: number;
  /** A chain of small boxes, so that a slanted name takes no more room than it covers. */
  readonly rects: readonly ScreenBox[];
}

export interface LayoutOptions {
  /** CSS pixels between two letters, and around each box. */
  readonly gap?: number;
  readonly pad?: number;
  /** Radians that a name may turn from its first letter to its last. */
  readonly maxTurn?: number;
  /** Letters a box. */
  readonly chunk?: number;
}

export const spacedCaps = (name: unknown): string => String(name).toUpperCase();

/** Passes through every point, with `perSeg` points from one to the next. */
export function catmullRom(pts: Polyline, perSeg = 8): [x: number, y: number][] {
  const last = pts.length - 1;
  if (last < 1) return pts.map(([x, y]) => [x, y]);
  if (last === 1) {
    const [[ax, ay], [bx, by]] = pts;
    return Array.from({ length: perSeg + 1 }, (_, k) => {
      const t = k / perSeg;
      return [ax + (bx - ax) * t, ay + (by - ay) * t];
    });
  }
  const smooth: [number, number][] = [];
  for (let i = 0; i < last; i++) {
    const [p0, p1, p2, p3] = [i - 1, i, i + 1, i + 2].map(
      (at) => pts[Math.min(last, Math.max(0, at))],
    );
    const along = (axis: 0 | 1, t: number) =>
      0.5 *
      (2 * p1[axis] +
        (p2[axis] - p0[axis]) * t +
        (2 * p0[axis] - 5 * p1[axis] + 4 * p2[axis] - p3[axis]) * t ** 2 +
        (3 * p1[axis] - p0[axis] - 3 * p2[axis] + p3[axis]) * t ** 3);
    for (let k = 0; k < perSeg; k++) smooth.push([along(0, k / perSeg), along(1, k / perSeg)]);
  }
  const [x, y] = pts[last];
  smooth.push([x, y]);
  return smooth;
}

const segmentLength = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1]);

export function polylineLength(pts: Polyline): number {
  let length = 0;
  for (let i = 1; i < pts.length; i++) length += segmentLength(pts[i - 1], pts[i]);
  return length;
}

/** The point at an arc length, held to the line's ends, and the heading there in radians. */
export function pointAt(pts: Polyline, s: number): { x: number; y: number; a: number } {
  const last = pts.length - 1;
  if (last < 1) return { x: pts[0][0], y: pts[0][1], a: 0 };
  let before = 0;
  let i = 0;
  let length = segmentLength(pts[0], pts[1]);
  while (before + length < s && i < last - 1) {
    before += length;
    i++;
    length = segmentLength(pts[i], pts[i + 1]);
  }
  const [[ax, ay], [bx, by]] = [pts[i], pts[i + 1]];
  const t = length > 0 ? Math.min(1, Math.max(0, (s - before) / length)) : 0;
  return { x: ax + (bx - ax) * t, y: ay + (by - ay) * t, a: Math.atan2(by - ay, bx - ax) };
}

const LEVEL = 1e-9;

/** Turned round when text along it would stand on its head. On the screen y points down. */
function readLeftToRight<P extends Point>(pts: readonly P[]): readonly P[] {
  const [ax, ay] = pts[0];
  const [bx, by] = pts[pts.length - 1];
  const isBackward = bx - ax < -LEVEL || (bx - ax <= LEVEL && by < ay);
  return isBackward ? pts.toReversed() : pts;
}

/** Where each letter's middle lies as a share of the name's width `W`, in pixels as `adv` and `gap`. */
export function pinFractions(adv: ArrayLike<number>, gap: number): { f: number[]; W: number } {
  const middles: number[] = [];
  let W = 0;
  for (let i = 0; i < adv.length; i++) {
    const slot = adv[i] + gap;
    middles.push(W + slot / 2);
    W += slot;
  }
  return { f: middles.map((middle) => middle / W), W };
}

/** The letters' places x, y, x, y, … on the middle `span` of a path. */
export function pinOnPath(pts: Polyline, f: readonly number[], span: number): number[] {
  const length = polylineLength(pts);
  return f.flatMap((share) => {
    const { x, y } = pointAt(pts, length * (0.5 + span * (share - 0.5)));
    return [x, y];
  });
}

/**
 * A name's letters on the screen, from where their pins are seen: `P` in CSS pixels, null for a pin out
 * of sight, which hides the whole name. So does too sharp a turn.
 */
export function layoutPinned(
  P: readonly (Point | null)[],
  adv: ArrayLike<number>,
  { gap = 1, maxTurn = 1.6, pad = 6, chunk = 3 }: LayoutOptions = {},
): PinnedLayout | null {
  if (!P.length || P.length !== adv.length) return null;
  if (!P.every((point): point is Point => !!point)) return null;
  const pts = readLeftToRight(P);
  const last = pts.length - 1;
  const glyphs = pts.map(([x, y], i) => {
    const [from, to] = [pts[Math.max(0, i - 1)], pts[Math.min(last, i + 1)]];
    return { i, x, y, a: Math.atan2(to[1] - from[1], to[0] - from[0]) };
  });
  const turn = glyphs[last].a - glyphs[0].a;
  if (Math.abs(Math.atan2(Math.sin(turn), Math.cos(turn))) > maxTurn) return null;
  let ratio = Infinity;
  for (let i = 0; i < last; i++) {
    const room = (adv[i] + adv[i + 1]) / 2 + gap;
    ratio = Math.min(ratio, segmentLength(pts[i], pts[i + 1]) / room);
  }
  const rects: ScreenBox[] = [];
  for (let i = 0; i <= last; i += chunk) {
    rects.push(boxAround(pts, i, Math.min(i + chunk, pts.length), pad));
  }
  return { glyphs, ratio, rects };
}

function boxAround(pts: Polyline, from: number, to: number, pad: number): ScreenBox {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let i = from; i < to; i++) {
    const x = pts[i][0];
    const y = pts[i][1];
    if (x < left) left = x;
    if (x > right) right = x;
    if (y < top) top = y;
    if (y > bottom) bottom = y;
  }
  return [left - pad, top - pad, right + pad, bottom + pad];
}

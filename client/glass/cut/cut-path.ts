// Paths that leave holes in a layer, for a `clip-path` with the rule "evenodd". The browser keeps a mask as
// large as the path, so none reaches far beyond what can show. Pure.
import { type Box, hasArea, overlap, type Point } from '../box.ts';
import type { Corners } from '../panels.ts';
import { boxAround, clipPolyToRect, dedupePoly } from '../read/shape-area.ts';

/** A rounded box. */
export interface GlassHole {
  readonly box: Box;
  readonly rad: Corners;
}
export type CutRegion = GlassHole | { readonly box: Box; readonly pts: readonly Point[] };

/** Holes that overlap take ever more parts. */
const MAX_CUT_REGIONS = 64;
const PAD_PX = 2;

const tenth = (value: number) => Math.round(10 * value) / 10;

/** A corner is at most half as wide as the box. */
export function cappedCorners(rad: Corners, [x0, y0, x1, y1]: Box): Corners {
  const cap = (r: number) => tenth(Math.max(0, Math.min(r, (x1 - x0) / 2, (y1 - y0) / 2)));
  const [tl, tr, br, bl] = rad;
  return [cap(tl), cap(tr), cap(br), cap(bl)];
}

export function rrPath({ box, rad }: GlassHole): string {
  const [x0, y0, x1, y1] = box.map(tenth);
  const [tl, tr, br, bl] = cappedCorners(rad, [x0, y0, x1, y1]);
  const arc = (r: number, x: number, y: number) =>
    r ? `A${r} ${r} 0 0 1 ${tenth(x)} ${tenth(y)}` : '';
  return [
    `M${tenth(x0 + tl)} ${y0}H${tenth(x1 - tr)}`,
    `${arc(tr, x1, y0 + tr)}V${tenth(y1 - br)}`,
    `${arc(br, x1 - br, y1)}H${tenth(x0 + bl)}`,
    `${arc(bl, x0, y1 - bl)}V${tenth(y0 + tl)}`,
    `${arc(tl, x0 + tl, y0)}Z`,
  ].join('');
}

const polyPath = (pts: readonly Point[]): string =>
  `M${pts.map(([x, y]) => `${tenth(x)} ${tenth(y)}`).join('L')}Z`;

const pathOf = (region: CutRegion) => ('pts' in region ? polyPath(region.pts) : rrPath(region));

/** Never along the edge of a hole, which "evenodd" would close. */
function framePath(limit: Box, regions: readonly CutRegion[]): string {
  const boxes = [limit, ...regions.map(({ box }) => box)];
  const x0 = Math.floor(Math.min(...boxes.map((box) => box[0])) - PAD_PX);
  const y0 = Math.floor(Math.min(...boxes.map((box) => box[1])) - PAD_PX);
  const x1 = Math.ceil(Math.max(...boxes.map((box) => box[2])) + PAD_PX);
  const y1 = Math.ceil(Math.max(...boxes.map((box) => box[3])) + PAD_PX);
  return `M${x0} ${y0}H${x1}V${y1}H${x0}Z`;
}

/**
 * Moves sides that lie far outside the limit closer, so far that within it the rounded box stays as it is.
 * Null when nothing of it is there.
 */
export function clampRoundRect({ box, rad }: GlassHole, limit: Box): Box | null {
  if (!hasArea(box) || !hasArea(overlap(box, limit))) return null;
  const corner = Math.max(...rad);
  let [x0, y0, x1, y1] = box;
  x0 = Math.max(x0, Math.min(limit[0] - corner, x1 - 2 * corner));
  x1 = Math.min(x1, Math.max(limit[2] + corner, x0 + 2 * corner));
  y0 = Math.max(y0, Math.min(limit[1] - corner, y1 - 2 * corner));
  y1 = Math.min(y1, Math.max(limit[3] + corner, y0 + 2 * corner));
  return [x0, y0, x1, y1];
}

/** A corner is that of the box which both its sides come from. */
function roundOverlap(a: GlassHole, b: GlassHole): GlassHole | null {
  const box = overlap(a.box, b.box);
  if (!hasArea(box)) return null;
  const corner = (at: number, side: number, end: number) =>
    Math.max(
      0,
      ...[a, b]
        .filter((from) => from.box[side] === box[side] && from.box[end] === box[end])
        .map(({ rad }) => rad[at]),
    );
  return { box, rad: [corner(0, 0, 1), corner(1, 2, 1), corner(2, 2, 3), corner(3, 0, 3)] };
}

export function polyOverlap(shape: readonly Point[], limit: Box): CutRegion | null {
  const pts = dedupePoly(clipPolyToRect(shape, limit));
  const box = boxAround(pts);
  return box && { pts, box };
}

/** Of two polygons the second counts as its box, and so does a rounded box beside a polygon. */
function regionOverlap(a: CutRegion, b: CutRegion): CutRegion | null {
  if ('pts' in a) return polyOverlap(a.pts, b.box);
  if ('pts' in b) return polyOverlap(b.pts, a.box);
  return roundOverlap(a, b);
}

/**
 * The holes, and the overlap of every set of them: with it a point in several holes lies in an even number of
 * parts and the frame, and stays cut. Null without holes.
 */
export function cutPath(limit: Box, holes: readonly CutRegion[]): string | null {
  if (!holes.length) return null;
  const parts = [framePath(limit, holes), ...holes.map(pathOf)];
  function addOverlaps(region: CutRegion, from: number): void {
    for (let at = from; at < holes.length; at++) {
      const shared = regionOverlap(region, holes[at]);
      if (!shared || parts.length > MAX_CUT_REGIONS) continue;
      parts.push(pathOf(shared));
      addOverlaps(shared, at + 1);
    }
  }
  for (const [at, hole] of holes.entries()) addOverlaps(hole, at + 1);
  return parts.join('');
}

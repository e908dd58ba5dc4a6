// What area a clipped panel covers. Pure.
import { type Box, hasArea, type Point } from '../box.ts';
import type { PanelShape } from './clip-shape.ts';

/** More boxes than these are not worth it. */
const MAX_BANDS = 16;
/** Pixels between points that count as one. */
const SAME_PX = 0.001;

/** Corners on an edge of the box may be there twice. */
export function clipPolyToRect(pts: readonly Point[], box: Box): readonly Point[] {
  let ring = pts;
  for (const [axis, edge, sign] of [
    [0, box[0], 1],
    [0, box[2], -1],
    [1, box[1], 1],
    [1, box[3], -1],
  ] as const) {
    const isInside = (point: Point) => sign * (point[axis] - edge) >= 0;
    const other = 1 - axis;
    ring = ring.flatMap((a, at) => {
      const b = ring[(at + 1) % ring.length];
      const kept = isInside(a) ? [a] : [];
      if (isInside(a) === isInside(b)) return kept;
      const share = (edge - a[axis]) / (b[axis] - a[axis]);
      const across = a[other] + share * (b[other] - a[other]);
      return [...kept, (axis === 0 ? [edge, across] : [across, edge]) as Point];
    });
  }
  return ring;
}

/** Without points that repeat the one before. */
export const dedupePoly = (pts: readonly Point[]): readonly Point[] =>
  pts.filter(([x, y], at) => {
    const [beforeX, beforeY] = pts[(at || pts.length) - 1];
    return !(Math.abs(x - beforeX) < SAME_PX && Math.abs(y - beforeY) < SAME_PX);
  });

export function boxAround(pts: readonly Point[]): Box | null {
  const xs = pts.map(([x]) => x);
  const ys = pts.map(([, y]) => y);
  const box: Box = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  return hasArea(box) ? box : null;
}

export function shapeBBox(shape: PanelShape): Box | null {
  if ('pts' in shape) return boxAround(shape.pts);
  return hasArea(shape.rect) ? shape.rect : null;
}

/** The polygon's outermost points on a level. */
function spanAt(pts: readonly Point[], y: number): readonly [number, number] | null {
  const xs = pts.flatMap(([x0, y0], at) => {
    const [x1, y1] = pts[(at + 1) % pts.length];
    if (y < Math.min(y0, y1) || y > Math.max(y0, y1)) return [];
    return y0 === y1 ? [x0, x1] : [x0 + ((y - y0) / (y1 - y0)) * (x1 - x0)];
  });
  return xs.length ? [Math.min(...xs), Math.max(...xs)] : null;
}

/** Boxes that cover the shape, each as wide as it is there: an L gives its two arms. */
export function shapeRects(shape: PanelShape): readonly Box[] {
  if (!('pts' in shape)) return [shape.rect];
  const { pts } = shape;
  const levels = [...new Set(pts.map(([, y]) => Math.round(1e4 * y) / 1e4))].sort((a, b) => a - b);
  const bands: Box[] = [];
  for (const [at, y1] of levels.entries()) {
    const y0 = levels[at - 1] ?? y1;
    const span = y1 - y0 < 1e-6 ? null : spanAt(pts, (y0 + y1) / 2);
    if (!span) continue;
    const [x0, x1] = span;
    const last = bands.at(-1);
    if (last && Math.abs(last[0] - x0) < 0.01 && Math.abs(last[2] - x1) < 0.01) {
      bands[bands.length - 1] = [last[0], last[1], last[2], y1];
    } else bands.push([x0, y0, x1, y1]);
  }
  if (bands.length <= MAX_BANDS) return bands;
  return [boxAround(pts)].filter((box) => box !== null);
}

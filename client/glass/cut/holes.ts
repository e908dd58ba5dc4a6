// What the panels cut out of a layer below them. Pure.
import { type Box, hasArea, lies, overlap, type Point } from '../box.ts';
import { areaOf, covers, type GlassPanel } from '../panels.ts';
import {
  type CutRegion,
  cappedCorners,
  clampRoundRect,
  type GlassHole,
  polyOverlap,
} from './cut-path.ts';

/**
 * Those that no other panel covers whole: a hole in a hole would be filled again. Of two that cover each other
 * the lower one stays.
 */
export function outermost(panels: readonly GlassPanel[]): GlassPanel[] {
  const shown = panels.filter(covers).map((panel) => ({ panel, area: areaOf(panel) }));
  const holds = (a: readonly Box[], b: readonly Box[]) =>
    b.every((part) => a.some((box) => lies(part, box)));
  return shown
    .filter(
      ({ area }, at) =>
        !shown.some(
          (other, otherAt) =>
            otherAt !== at && holds(other.area, area) && (otherAt < at || !holds(area, other.area)),
        ),
    )
    .map(({ panel }) => panel);
}

/** Null for a panel with a shape of its own. */
export function holeOf({ rect, clip, rad, shape }: GlassPanel): GlassHole | null {
  if (shape) return null;
  const box = overlap(rect, clip);
  return hasArea(box) ? { box, rad: cappedCorners(rad, box) } : null;
}

/** A layer that the holes are cut out of, in its own pixels. */
export interface Layer {
  readonly limit: Box;
  /** Of its corner on the map, and how large its pixels are there. */
  readonly origin: Point;
  readonly scale: number;
}

export const wholeWindow = (width: number, height: number): Layer => ({
  limit: [0, 0, width, height],
  origin: [0, 0],
  scale: 1,
});

/** In the layer's pixels, and no larger than what can show there. */
export function regionIn(
  { limit, origin, scale }: Layer,
  { shape, ...panel }: Pick<GlassPanel, 'rect' | 'clip' | 'rad' | 'shape'>,
): CutRegion | null {
  const move = ([x, y]: Point): Point => [(x - origin[0]) / scale, (y - origin[1]) / scale];
  if (shape && 'pts' in shape) return polyOverlap(shape.pts.map(move), limit);
  const [x0, y0, x1, y1] = shape?.rect ?? overlap(panel.rect, panel.clip);
  const box: Box = [...move([x0, y0]), ...move([x1, y1])];
  const [tl, tr, br, bl] = panel.rad;
  const rad = cappedCorners([tl / scale, tr / scale, br / scale, bl / scale], box);
  const clamped = clampRoundRect({ box, rad }, limit);
  return clamped && { box: clamped, rad };
}

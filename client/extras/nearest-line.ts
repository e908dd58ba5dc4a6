// Which line a point of the window means, of all that are drawn.
import type { DrawnLine } from './lines/line-feature.ts';
import type { LineHit, LineOverlay } from './lines/line-overlay.ts';

/** A line on the screen, with the layer that draws it. */
export interface LineAt extends LineHit<DrawnLine> {
  readonly layer: LineOverlay;
}

export interface LineGroup {
  readonly layers: readonly LineOverlay[];
  /** CSS pixels. */
  readonly radius: number;
}

/**
 * The nearest of the first group that has any there. Where two are equally near, the layer that stands first
 * has it.
 */
export function nearestLine(
  groups: readonly LineGroup[],
  x: number,
  y: number,
  isPassedOver: (line: LineAt) => boolean = () => false,
): LineAt | null {
  for (const { layers, radius } of groups) {
    let nearest: LineAt | null = null;
    for (const layer of layers) {
      const hit = layer.pick(x, y, radius);
      if (!hit || (nearest && nearest.dist <= hit.dist)) continue;
      const line = { ...hit, layer };
      if (!isPassedOver(line)) nearest = line;
    }
    if (nearest) return nearest;
  }
  return null;
}

// A panel's own clip path, placed on the map.
import { type Box, overlap, type Point } from '../box.ts';
import { clipShape, type PanelShape } from './clip-shape.ts';
import { clipPolyToRect, dedupePoly } from './shape-area.ts';

/** Corners that the shader reads. */
export const MAX_PTS = 12;
/** In an SVG only. */
const DRAWN_BOX = /(?:fill|stroke|view)-box$/i;
const told = new Set<string>();

function warnOnce(cause: string, text: string): void {
  if (told.has(cause)) return;
  told.add(cause);
  console.warn(`[mapglass] ${text}`);
}

type Style = Pick<CSSStyleDeclaration, 'clipPath' | 'getPropertyValue'>;

/** From the border's outer edge to the box that the clip path is measured in, inward. */
function insets(style: Style, box: string): readonly [number, number, number, number] {
  const [left, top, right, bottom] = ['left', 'top', 'right', 'bottom'].map((side) => {
    const px = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0;
    if (box === 'margin-box') return -px(`margin-${side}`);
    const border = box === 'border-box' ? 0 : px(`border-${side}-width`);
    return border + (box === 'content-box' ? px(`padding-${side}`) : 0);
  });
  return [left, top, right, bottom];
}

function moved(shape: PanelShape, move: (point: Point) => Point): PanelShape {
  if ('pts' in shape) return { pts: shape.pts.map(move), evenodd: shape.evenodd };
  const [x0, y0, x1, y1] = shape.rect;
  return { rect: [...move([x0, y0]), ...move([x1, y1])] };
}

/** In pixels of the element's own border box, which is `w` by `h`. Null for a panel without. */
export function clipOf(style: Style, w: number, h: number): PanelShape | null {
  const value = style.clipPath || style.getPropertyValue('-webkit-clip-path');
  if (!value || value === 'none' || DRAWN_BOX.test(value)) return null;
  const box = /\S+-box$/i.exec(value)?.[0].toLowerCase() ?? 'border-box';
  const [left, top, right, bottom] = insets(style, box);
  const shape = clipShape(value, w - left - right, h - top - bottom);
  if (shape) return moved(shape, ([x, y]) => [x + left, y + top]);
  warnOnce(value, `clip-path not read, the panel is drawn as its box: ${value}`);
  return null;
}

/** `element` is its box on the map, `scale` that of its pixels there. Null for a shape with too many corners. */
export function shapeInCanvas(shape: PanelShape, element: Box, scale: number): PanelShape | null {
  const [left, top] = element;
  const placed = moved(shape, ([x, y]) => [left + scale * x, top + scale * y]);
  if (!('pts' in placed)) return { rect: overlap(placed.rect, element) };
  const pts = dedupePoly(clipPolyToRect(dedupePoly(placed.pts), element));
  if (pts.length <= MAX_PTS) return { pts, evenodd: placed.evenodd };
  const text = `a clip-path polygon of ${pts.length} points is drawn as its box (the limit is ${MAX_PTS})`;
  warnOnce('points', text);
  return null;
}

// Where the panels are just now, and which lie on which.
import { type Box, boxOf, hasArea, overlap } from '../box.ts';
import {
  areaOf,
  type Corners,
  type GlassPanel,
  type GlassVeil,
  type LowerGlass,
} from '../panels.ts';
import { radius } from './css-readers.ts';
import { clipOf, shapeInCanvas } from './own-shape.ts';
import { shapeBBox, shapeRects } from './shape-area.ts';

const FAR_PX = 1e5;
const EVERYWHERE: Box = [-FAR_PX, -FAR_PX, FAR_PX, FAR_PX];
const SQUARE: Corners = [0, 0, 0, 0];
/** Less of a panel or a veil is not seen. */
const LEAST_ALPHA = 0.004;

/** Asks each element once, however many panels lie in it. */
function lookOnce() {
  const styles = new Map<Element, CSSStyleDeclaration>();
  const boxes = new Map<Element, DOMRect>();
  return {
    styleOf(el: Element): CSSStyleDeclaration {
      const style = styles.get(el) ?? getComputedStyle(el);
      styles.set(el, style);
      return style;
    },
    rectOf(el: Element): DOMRect {
      const rect = boxes.get(el) ?? el.getBoundingClientRect();
      boxes.set(el, rect);
      return rect;
    },
  };
}
type Look = ReturnType<typeof lookOnce>;

/** What the elements around a panel leave of it. Null when it is not seen at all. */
function seenThrough(
  el: HTMLElement,
  { styleOf, rectOf }: Look,
): Pick<GlassPanel, 'op' | 'clip' | 'box'> | null {
  if (styleOf(el).visibility !== 'visible') return null;
  let op = 1;
  let box: HTMLElement | null = null;
  let clip = EVERYWHERE;
  for (let each: HTMLElement | null = el; each; each = each.parentElement) {
    const { display, opacity, position, overflowX, overflowY } = styleOf(each);
    op *= Number(opacity);
    if (display === 'none' || op < LEAST_ALPHA) return null;
    if (position === 'fixed') box = each;
    if (each !== el && (overflowX !== 'visible' || overflowY !== 'visible')) {
      clip = overlap(clip, boxOf(rectOf(each)));
    }
  }
  return { op, clip, box };
}

/** Browsers paint a box from one whole device pixel to another: glass beside that leaves a pale line. */
function snapped(box: Box): Box {
  const whole = (px: number) => Math.round(px * devicePixelRatio) / devicePixelRatio;
  return [whole(box[0]), whole(box[1]), whole(box[2]), whole(box[3])];
}

export interface Place {
  /** Of the window, in CSS pixels. */
  readonly size: readonly [width: number, height: number];
  /** The glass has cut the element out itself, so that its clip path is none of its own. */
  isCut(el: Element): boolean;
}

function place(panel: GlassPanel, look: Look, { size, isCut }: Place): void {
  const { el, radii } = panel;
  panel.vis = false;
  const rect = look.rectOf(el);
  if (rect.width < 1 || rect.height < 1) return;
  const seen = seenThrough(el, look);
  if (!seen) return;
  // Its styles count pixels of its own, which a transform or a zoom makes larger or smaller.
  const scale = el.offsetWidth ? rect.width / el.offsetWidth : 1;
  const [w, h] = [rect.width / scale, rect.height / scale];
  const corner = (text: string) => scale * Math.min(radius(text, w, h), w / 2, h / 2);
  panel.rect = snapped(boxOf(rect));
  panel.clip = overlap(seen.clip, [0, 0, ...size]);
  panel.rad = [corner(radii[0]), corner(radii[1]), corner(radii[2]), corner(radii[3])];
  panel.op = seen.op;
  panel.box = seen.box;
  const own = isCut(el) ? null : clipOf(look.styleOf(el), w, h);
  panel.shape = own && shapeInCanvas(own, panel.rect, scale);
  panel.shapeRects = panel.shape && shapeRects(panel.shape);
  const isEmpty =
    panel.shape !== null &&
    (!shapeBBox(panel.shape) ||
      panel.shapeRects?.every(([x0, y0, x1, y1]) => x1 - x0 < 0.5 || y1 - y0 < 0.5));
  panel.vis = !isEmpty && hasArea(panel.clip) && hasArea(overlap(panel.rect, panel.clip));
}

/** The veil as glass without a blur, or null where it does not show. */
function asGlass({ el, bg }: GlassVeil, { styleOf }: Look): LowerGlass | null {
  const { display, visibility, opacity } = styleOf(el);
  const alpha = display === 'none' || visibility !== 'visible' ? 0 : bg[3] * Number(opacity);
  if (alpha <= LEAST_ALPHA) return null;
  const [red, green, blue] = bg;
  return {
    rect: EVERYWHERE,
    rad: SQUARE,
    f: { sigma: 0, ops: [] },
    bg: [red, green, blue, alpha],
  };
}

/** Answers the panels that are seen, from the lowest up. */
export function placePanels(
  panels: readonly GlassPanel[],
  veils: readonly GlassVeil[],
  where: Place,
): GlassPanel[] {
  const look = lookOnce();
  for (const panel of panels) place(panel, look, where);
  const seen = panels.filter(({ vis }) => vis);
  const shownVeils = veils.map((veil) => ({ z: veil.z, glass: asGlass(veil, look) }));
  for (const panel of seen) panel.isUnder = false;
  for (const [at, panel] of seen.entries()) {
    const [x0, y0, x1, y1] = panel.rect;
    const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2];
    const lower = seen
      .slice(0, at)
      .findLast((other) => areaOf(other).some(([l, t, r, b]) => l < x && x < r && t < y && y < b));
    if (lower) lower.isUnder = true;
    const veil = shownVeils.find(({ z, glass }) => glass && z < panel.z);
    panel.under = lower ?? veil?.glass ?? null;
  }
  return seen;
}

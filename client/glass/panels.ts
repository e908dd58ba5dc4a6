// What the map knows of the page's frosted panels. Places are CSS pixels on the map's canvas, which fills
// the window.
import { type Box, overlap } from './box.ts';
import type { GlassKind } from './kinds.ts';
import type { PanelShape } from './read/clip-shape.ts';
import type { Colour, GlassFilter } from './read/css-readers.ts';

/** Top left, top right, bottom right and bottom left. */
export type Corners = readonly [number, number, number, number];

/** What the page's styles say of a panel. It changes with the element's state only. */
export interface GlassReading {
  readonly f: GlassFilter;
  readonly bg: Colour;
  /** As computed. */
  readonly radii: readonly [string, string, string, string];
  readonly kind: GlassKind;
  /** Later panels lie on top; those of one number in the order of the document. */
  readonly z: number;
}

/** Glass under other glass, as far as that shows it. */
export interface LowerGlass {
  readonly rect: Box;
  readonly rad: Corners;
  readonly f: GlassFilter;
  readonly bg: Colour;
  /** Nothing for a veil, which lies over the whole window. */
  readonly el?: Element;
}

export interface GlassPanel extends GlassReading {
  readonly el: HTMLElement;
  rect: Box;
  /** The box that it can show in. */
  clip: Box;
  rad: Corners;
  /** Its own and that of all it lies in. */
  op: number;
  /** What its own clip path leaves, and boxes that cover that. */
  shape: PanelShape | null;
  shapeRects: readonly Box[] | null;
  vis: boolean;
  /** The outermost element around it that is fixed, or itself: it floats as a whole. */
  box: HTMLElement | null;
  under: LowerGlass | null;
  /** Some panel lies on it. */
  isUnder: boolean;
}

/** A colour over the whole window, between the map and the panels above. */
export interface GlassVeil {
  readonly el: HTMLElement;
  readonly z: number;
  readonly bg: Colour;
}

/** A fainter one covers nothing yet. */
export const covers = ({ op }: GlassPanel): boolean => op > 0.5;

/** The boxes in which the panel can be seen. */
export const areaOf = ({ shapeRects, rect, clip }: GlassPanel): readonly Box[] =>
  (shapeRects ?? [rect]).map((box) => overlap(box, clip));

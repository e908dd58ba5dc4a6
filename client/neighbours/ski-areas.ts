// Ski areas as ground: their outlines under a tap or the pointer, and the panel of each.
import type { GroundHit } from '../ground/ground-questions.ts';
import type { PlaceRow } from '../map/ports/places.ts';

export interface SkiAreaPick {
  readonly area: { readonly slug: string; readonly name: string };
  /** The outline is small enough on the screen to be one target. */
  readonly openPanel: boolean;
  /** Whether a tap on a drawn lift or run means the area: on its own ones, until its panel has told of it. */
  standsFor(feature: object): boolean;
}

export interface SkiAreas {
  /**
   * A tap on the area's name: true when its panel opens, now or, if `isNewest` still says so, when its
   * data have come.
   */
  skiAreaLabelTap(place: PlaceRow, isNewest: () => boolean): boolean;
  skiAreaAtHit(hit: GroundHit | null): SkiAreaPick | null;
  openSkiAreaSummary(slug: string): void;
  /** Closes the open panel, and answers whether there was one. */
  dismiss(): boolean;
  /** Lights the outline there, in metres of the range's frame. */
  hoverAt(x: number, z: number): void;
  readonly hovering: boolean;
  hoverClear(): void;
  /** Before each drawn frame; the size in CSS pixels. */
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
}

// Small signs that a layer draws on a canvas over the map: huts, stops, webcams, car parks, toilets. Points
// are CSS pixels of the window.

export interface GlyphLayer<Item = object> {
  setOn(on: boolean): void;
  /** After each drawn frame. `occupied` lists boxes where others stand: x0, y0, x1, y1, x0, … */
  update(w: number, h: number, occupied?: readonly number[]): void;
  /** Another range. */
  relocate(): void;
  /** The nearest sign of the last drawn frame within a radius. */
  pick(x: number, y: number, radius: number): Item | null;
  /** By the item's key; null for none. */
  select(key: string | null): void;
  setHover(key: string | null): void;
}

export const NO_GLYPHS: GlyphLayer<never> = {
  setOn: () => {},
  update: () => {},
  relocate: () => {},
  pick: () => null,
  select: () => {},
  setHover: () => {},
};

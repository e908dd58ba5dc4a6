// How large the desktop's bar is drawn. Pure; all lengths are CSS pixels.

/** The smallest zoom at which it still sits between the round controls. */
const BAR_MIN_BESIDE = 0.8;
/** The widest it gets once it has the whole width. */
const BAR_MAX_WIDE = 920;
const EDGE = 14;

export function barZoom({
  natural,
  available,
  compass,
}: {
  readonly natural: number;
  readonly available: number;
  readonly compass: number;
}): { readonly zoom: number; readonly isWide: boolean } {
  const beside = (available - 2 * (EDGE + compass + EDGE)) / natural;
  const isWide = beside < BAR_MIN_BESIDE;
  const zoom = isWide ? Math.min(BAR_MAX_WIDE, available - 2 * EDGE) / natural : beside;
  return { zoom: Math.min(1, zoom), isWide };
}

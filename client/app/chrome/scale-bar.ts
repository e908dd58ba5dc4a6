// When the map has a scale, and how long its bar is. Pure.

/** Metres. The bar has four quarters, each a whole number. */
const SCALES = [
  20, 40, 100, 200, 400, 1000, 2000, 4000, 10_000, 20_000, 40_000, 100_000, 200_000,
] as const;

/**
 * Only a flat map seen from straight above has one. Once shown it stays a little longer, so that it does
 * not flicker. `flat` runs from 0 to 1, `polarRad` from straight down.
 */
export const scaleWanted = (isShown: boolean, flat: number, polarRad: number): boolean =>
  isShown ? flat >= 0.9 && polarRad <= 0.3 : flat >= 0.97 && polarRad <= 0.2;

export function scaleBar(
  metresPerPx: number,
  longestPx: number,
): { readonly px: number; readonly label: string } {
  const metres = SCALES.findLast((step) => step / metresPerPx <= longestPx) ?? SCALES[0];
  const label = metres < 1000 ? `${metres} m` : `${metres / 1000} km`;
  return { px: Math.round(metres / metresPerPx), label };
}

// The colours of steepness and of ways to travel, wherever they are shown off the ground.
import { SLOPE_BANDS } from '../../shading/slope.ts';
import type { Mode } from '../document/types.ts';

/** Under 30°, where the map's slope layer leaves the ground as it is. */
const STEEP_EASY = '#60a5fa';
/** No ground is known there, or a lift hangs over it; also behind every bar of the profile. */
export const STEEP_NONE = 'rgba(148,163,184,.35)';

/** Degrees, gentle to steep. */
const STEEP_BANDS = SLOPE_BANDS.map(({ from, to, hex, lineHex }, i) => {
  const isLast = i === SLOPE_BANDS.length - 1;
  return [from, isLast ? Number.POSITIVE_INFINITY : to, lineHex ?? hex ?? STEEP_EASY] as const;
});

export function steepColor(deg: number): string {
  if (Number.isNaN(deg)) return STEEP_NONE;
  const [, , colour] = STEEP_BANDS.findLast(([from]) => deg >= from) ?? STEEP_BANDS[0];
  return colour;
}

/** On foot is no orange like climbing: told apart by colour-blind eyes, on snow and on danger colours too. */
export const MODE_COLORS: Readonly<Record<Mode | 'switchbacks' | 'road', string>> = {
  skin: '#fb923c',
  switchbacks: '#facc15',
  boot: '#f97316',
  ski: '#22d3ee',
  piste: '#60a5fa',
  lift: '#e5e7eb',
  walk: '#aa4488',
  road: '#38bdf8',
  transit: '#9ca3af',
  unknown: '#fde047',
};

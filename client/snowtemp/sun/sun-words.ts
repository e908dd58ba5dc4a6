// A sun grid in words: when a place has sun, and what it has now.
import { t } from '../../core/language/i18n.ts';
import { clockText } from '../../weather/clock/clock-text.ts';
import { MOON_SEEN, type SunReading, sunAt } from './sun-colour.ts';
import type { SunGrid } from './sun-grid.ts';

/** Minutes of the day. */
export type Span = readonly [from: number, to: number];

/** Less direct light does not count as sun. */
export const SUNLIT = 0.02;
export const THICK_CLOUD = 0.6;

/** When the terrain lets the sun through, whatever the cloud. */
export function sunSpans(grid: SunGrid, a: number, b: number, t: number, minD = SUNLIT): Span[] {
  const spans: Span[] = [];
  let from = -1;
  for (let k = 0; k <= grid.nT; k++) {
    const seen = k < grid.nT ? sunAt(grid, k, a, b, t) : null;
    const isLit = seen !== null && seen.el > 0 && seen.d > minD;
    if (isLit && from < 0) from = k;
    if (isLit || from < 0) continue;
    spans.push([from * grid.stepMin, k * grid.stepMin]);
    from = -1;
  }
  return spans;
}

export function spansText(spans: readonly Span[]): string {
  if (!spans.length) return t('no direct sun');
  return t('sun {spans}', {
    spans: spans.map(([from, to]) => `${clockText(from)}–${clockText(to)}`).join(', '),
  });
}

/** `moonF` is the lit share of the moon. */
export function sunWord(seen: SunReading | null, moonF: number): string {
  if (!seen || Number.isNaN(seen.c)) return '';
  const isCloudy = seen.c > THICK_CLOUD;
  if (seen.el > 0) {
    if (seen.d <= SUNLIT) return t('shade');
    return t(isCloudy ? 'sun behind cloud' : 'sun');
  }
  if (seen.m <= MOON_SEEN) return t('dark');
  return t(isCloudy ? 'moonlit ({percent} % moon, behind cloud)' : 'moonlit ({percent} % moon)', {
    percent: Math.round(100 * moonF),
  });
}

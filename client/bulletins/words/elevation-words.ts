// Elevations of the bulletins in words.
import type { ElevationBound } from '../day-file.ts';
import type { ElevationRange } from '../elevation-range.ts';

const formats = {
  en: new Intl.NumberFormat('en-US', { maximumFractionDigits: 0 }),
  de: new Intl.NumberFormat('de-AT', { maximumFractionDigits: 0 }),
};

/** Whole metres, grouped by thousands as the language does; any but German reads as English. */
export const wholeMetres = (m: number, lang?: string) =>
  formats[lang === 'de' ? 'de' : 'en'].format(Math.round(m));

export function fmtM(bound: ElevationBound, lang?: string): string {
  if (bound === 'treeline') return lang === 'de' ? 'der Waldgrenze' : 'the treeline';
  return `${wholeMetres(bound, lang)} m`;
}

/** In English, to be put after a place: " above 2,400 m"; empty without a bound. */
export function rangeWords({ lo, hi }: ElevationRange): string {
  if (lo != null && hi != null) return ` between ${fmtM(lo)} and ${fmtM(hi)}`;
  if (lo != null) return ` above ${fmtM(lo)}`;
  return hi != null ? ` below ${fmtM(hi)}` : '';
}

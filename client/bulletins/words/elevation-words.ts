// Elevations of the bulletins in words.
import type { ElevationBound } from '../day-file.ts';
import type { ElevationRange } from '../elevation-range.ts';
import type { SentenceLang } from './sentence-language.ts';

const LOCALES = { en: 'en-US', de: 'de-AT' };

/**
 * Grouped by thousands as the language does. The page starts without a formatter: a browser's first one keeps it
 * busy for some 20 ms.
 */
export const wholeMetres = (m: number, locale: string) => Math.round(m).toLocaleString(locale);

export function fmtM(bound: ElevationBound, lang: SentenceLang = 'en'): string {
  if (bound === 'treeline') return lang === 'de' ? 'der Waldgrenze' : 'the treeline';
  return `${wholeMetres(bound, LOCALES[lang])} m`;
}

/** "above about 2,400 m"; empty without a bound. */
export function rangeWords(
  { lo, hi }: ElevationRange,
  lang: SentenceLang = 'en',
  isApproximate = false,
): string {
  const isGerman = lang === 'de';
  const about = isApproximate ? (isGerman ? 'rund ' : 'about ') : '';
  const height = (bound: ElevationBound) =>
    `${bound === 'treeline' ? '' : about}${fmtM(bound, lang)}`;
  if (lo != null && hi != null) {
    const upper = lo === 'treeline' ? height(hi) : fmtM(hi, lang);
    return isGerman ? `zwischen ${height(lo)} und ${upper}` : `between ${height(lo)} and ${upper}`;
  }
  const bound = lo ?? hi;
  if (bound == null) return '';
  if (!isGerman) return `${lo != null ? 'above' : 'below'} ${height(bound)}`;
  const side = lo != null ? 'oberhalb' : 'unterhalb';
  return `${side} ${bound === 'treeline' ? '' : 'von '}${height(bound)}`;
}

// The aspects of slopes in words, from a set of octants.
import { ALL_ASPECTS, ASPECTS, aspectsOfMask } from '../aspects.ts';
import { listWords, type SentenceLang } from './sentence-language.ts';

const GERMAN: Readonly<Record<string, string>> = {
  N: 'Nord',
  NE: 'Nordost',
  E: 'Ost',
  SE: 'Südost',
  S: 'Süd',
  SW: 'Südwest',
  W: 'West',
  NW: 'Nordwest',
};

/** "N and NE"; three or more neighbours read as one run: "W to E". */
export function aspectWords(mask: number, lang: SentenceLang = 'en'): string {
  if (mask === ALL_ASPECTS) return lang === 'de' ? 'alle Richtungen' : 'all aspects';
  return joined(mask, lang, '');
}

/** "N and NE slopes", "Nord- und Nordosthängen". */
export const aspectSlopes = (mask: number, lang: SentenceLang) =>
  lang === 'de' ? `${joined(mask, lang, '-')}hängen` : `${joined(mask, lang, '')} slopes`;

/** `link` ends every word but the last. */
function joined(mask: number, lang: SentenceLang, link: string): string {
  const ends = runOf(mask);
  const names = (ends ?? aspectsOfMask(mask)).map((name) => (lang === 'de' ? GERMAN[name] : name));
  const linked = names.map((name, i) => (i < names.length - 1 ? name + link : name));
  return ends ? linked.join(lang === 'de' ? ' bis ' : ' to ') : listWords(linked, lang);
}

/** The first and the last, clockwise, of three or more neighbours that are all there are. */
function runOf(mask: number): readonly string[] | null {
  const has = (i: number) => Boolean(mask & (1 << (i % ASPECTS.length)));
  const starts = ASPECTS.map((_, i) => i).filter((i) => has(i) && !has(i + ASPECTS.length - 1));
  const ends = ASPECTS.filter((_, i) => has(i) && !has(i + 1));
  const isRun = starts.length === 1 && aspectsOfMask(mask).length >= 3;
  return isRun ? [ASPECTS[starts[0]], ends[0]] : null;
}

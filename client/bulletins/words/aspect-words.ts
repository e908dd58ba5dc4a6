// The aspects of slopes in words, from a set of octants.
import { ALL_ASPECTS, ASPECTS, aspectsOfMask, popcount8 } from '../aspects.ts';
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

/** So many neighbours that "from W to E" could go either way round. */
const LONG_RUN = 5;

/** "N and NE"; three or more neighbours read as one run: "W to E". */
export function aspectWords(mask: number, lang: SentenceLang = 'en'): string {
  if (mask === ALL_ASPECTS) return lang === 'de' ? 'alle Richtungen' : 'all aspects';
  return joined(mask, lang, false);
}

/** "N and NE slopes", "Nord- und Nordosthängen"; a long run also names its middle: "W to N to E slopes". */
export const aspectSlopes = (mask: number, lang: SentenceLang) =>
  `${joined(mask, lang, true)}${lang === 'de' ? 'hängen' : ' slopes'}`;

function joined(mask: number, lang: SentenceLang, isOfSlopes: boolean): string {
  const run = runOf(mask);
  const middle = isOfSlopes && run.length >= LONG_RUN ? [run[run.length >> 1]] : [];
  const told = run.length ? [run[0], ...middle, ...run.slice(-1)] : aspectsOfMask(mask);
  if (lang === 'en') return run.length ? told.join(' to ') : listWords(told, lang);
  const link = isOfSlopes ? '-' : '';
  const names = told.map((name, i) => GERMAN[name] + (i < told.length - 1 ? link : ''));
  if (!run.length) return listWords(names, lang);
  return `${names.slice(0, -1).join(' über ')} bis ${names.at(-1)}`;
}

/** Three or more neighbours that are all there are, clockwise. */
function runOf(mask: number): readonly string[] {
  const has = (i: number) => Boolean(mask & (1 << (i % ASPECTS.length)));
  const starts = ASPECTS.map((_, i) => i).filter((i) => has(i) && !has(i + ASPECTS.length - 1));
  const count = popcount8(mask);
  if (starts.length !== 1 || count < 3) return [];
  return Array.from({ length: count }, (_, i) => ASPECTS[(starts[0] + i) % ASPECTS.length]);
}

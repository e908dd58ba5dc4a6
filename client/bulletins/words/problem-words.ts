// The avalanche problems of the bulletins in words.
import { ALL_ASPECTS, aspMaskOf } from '../aspects.ts';
import type { ProblemZone } from '../day-file.ts';
import { aspectSlopes } from './aspect-words.ts';
import { rangeWords } from './elevation-words.ts';
import type { InBoth, SentenceLang } from './sentence-language.ts';

const NAMES: Readonly<Record<string, InBoth>> = {
  new_snow: { en: 'new snow', de: 'Neuschnee' },
  wind_slab: { en: 'wind slab', de: 'Triebschnee' },
  persistent_weak_layers: { en: 'persistent weak layers', de: 'Altschneeproblem' },
  wet_snow: { en: 'wet snow', de: 'Nassschnee' },
  gliding_snow: { en: 'gliding snow', de: 'Gleitschnee' },
  cornices: { en: 'cornices', de: 'Wechten' },
  no_distinct_avalanche_problem: {
    en: 'no distinct avalanche problem',
    de: 'kein ausgeprägtes Lawinenproblem',
  },
  favourable_situation: { en: 'favourable situation', de: 'günstige Situation' },
  unspecified: { en: 'avalanche danger', de: 'Lawinengefahr' },
  dry_unspecified: { en: 'avalanche danger', de: 'Lawinengefahr' },
  avalanche_danger: { en: 'avalanche danger', de: 'Lawinengefahr' },
};

/** What threatens, where a problem's name is only that of the snow. */
const HAZARDS: Readonly<Record<string, InBoth>> = {
  new_snow: { en: 'danger of new-snow avalanches', de: 'Gefahr von Neuschneelawinen' },
  wet_snow: { en: 'danger of wet-snow avalanches', de: 'Gefahr von Nassschneelawinen' },
  gliding_snow: { en: 'danger of glide avalanches', de: 'Gefahr von Gleitschneelawinen' },
};

export const ALL_SLOPES: InBoth = { en: 'in all aspects', de: 'in allen Expositionen' };
const ON: InBoth = { en: 'on', de: 'an' };

/** A type that we do not know is named by its own words. */
export function problemName(type: string | null | undefined, lang: SentenceLang = 'en'): string {
  if (!type) return lang === 'de' ? 'Lawinenproblem' : 'avalanche problem';
  return Object.hasOwn(NAMES, type) ? NAMES[type][lang] : type.replaceAll('_', ' ');
}

export const hazardWord = (problem: string, lang: SentenceLang) =>
  Object.hasOwn(HAZARDS, problem) ? HAZARDS[problem][lang] : problemName(problem, lang);

/** "wind slab on NW to E slopes above 2,400 m". */
export function problemLine(problem: ProblemZone, lang: SentenceLang = 'en'): string {
  const aspects = aspMaskOf(problem.asp);
  const isEverywhere = aspects === ALL_ASPECTS;
  const where = isEverywhere ? ALL_SLOPES[lang] : `${ON[lang]} ${aspectSlopes(aspects, lang)}`;
  return [problemName(problem.type, lang), where, rangeWords(problem, lang)]
    .filter(Boolean)
    .join(' ');
}

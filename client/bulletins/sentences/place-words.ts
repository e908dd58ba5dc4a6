// What was measured at a place that makes a statement fit it.
import { ALL_ASPECTS } from '../aspects.ts';
import { SIDE_ASPECTS } from '../site/sun-side.ts';
import type {
  BulletinStatement,
  Dimension,
  EvaluatorSite,
  StatementEvaluation,
} from '../statement.ts';
import { aspectsOf, sunWord } from '../statements/statement-fields.ts';
import { aspectSlopes, aspectWords } from '../words/aspect-words.ts';
import { fmtM } from '../words/elevation-words.ts';
import type { SentenceLang } from '../words/sentence-language.ts';
import { subjectWords } from './subject.ts';

/** The land-cover classes that a bulletin's words for the ground can mean. */
const GERMAN_LANDS: Readonly<Record<number, string>> = {
  10: 'Wald',
  30: 'Grasland',
  70: 'Schnee und Eis',
};

export const landWords = ({ landcover }: EvaluatorSite, lang: SentenceLang) =>
  (lang === 'de' && GERMAN_LANDS[landcover?.code ?? 0]) || (landcover?.name ?? '');

/** Of the aspects here, those that the statement means. */
export function facedAspects(
  rule: BulletinStatement,
  { mask }: Pick<EvaluatorSite, 'mask'>,
): number {
  const sun = sunWord(rule);
  return (mask ?? 0) & (aspectsOf(rule) ?? ALL_ASPECTS) & (sun ? SIDE_ASPECTS[sun] : ALL_ASPECTS);
}

/** "Wind slab above 2,200 m on NW to E slopes (here: 2,450 m, facing N and NE)". */
export function subjectHere(
  rule: BulletinStatement,
  evaluation: StatementEvaluation,
  lang: SentenceLang,
  isNamed = false,
): string {
  const here = hereWords(rule, evaluation, lang);
  return [subjectWords(rule, lang, isNamed), here && `(${here})`].filter(Boolean).join(' ');
}

/** "here: 2,450 m, facing N"; empty where the statement does not hold, or holds everywhere. */
export function hereWords(
  rule: BulletinStatement,
  { state, dims, site }: StatementEvaluation,
  lang: SentenceLang,
): string {
  const names = (...asked: readonly Dimension[]) => dims.some(({ dim }) => asked.includes(dim));
  const facts = [
    dims.some(({ via }) => via === 'landcover') && landWords(site, lang),
    names('elevation', 'altitude') && fmtM(site.z, lang),
    names('aspect', 'sun') && facingWords(rule, site, lang),
    names('slope') && `${lang === 'de' ? 'bis' : 'up to'} ${Math.round(site.msa)}°`,
  ].filter(Boolean);
  const isHere = state === 'applies' && facts.length > 0;
  return isHere ? `${lang === 'de' ? 'hier' : 'here'}: ${facts.join(', ')}` : '';
}

/** "facing N"; of the ground around, which need not face as the very spot does, "N slopes nearby". */
function facingWords(rule: BulletinStatement, site: EvaluatorSite, lang: SentenceLang): string {
  const aspects = facedAspects(rule, site);
  if (!aspects) return '';
  if (site.isAround) {
    const slopes = aspectSlopes(aspects, lang);
    return lang === 'de' ? `nahe ${slopes}` : `${slopes} nearby`;
  }
  return `${lang === 'de' ? 'Exposition' : 'facing'} ${aspectWords(aspects, lang)}`;
}

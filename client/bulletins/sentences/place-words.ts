// What was measured at a place that makes a statement fit it.
import { ALL_ASPECTS } from '../aspects.ts';
import type {
  BulletinStatement,
  Dimension,
  EvaluatorSite,
  StatementEvaluation,
} from '../statement.ts';
import { aspectsOf } from '../statements/statement-fields.ts';
import { aspectWords } from '../words/aspect-words.ts';
import { fmtM } from '../words/elevation-words.ts';
import type { SentenceLang } from '../words/sentence-language.ts';

/** The land-cover classes that a bulletin's words for the ground can mean. */
const GERMAN_LANDS: Readonly<Record<number, string>> = {
  10: 'Wald',
  30: 'Grasland',
  70: 'Schnee und Eis',
};

export const landWords = ({ landcover }: EvaluatorSite, lang: SentenceLang) =>
  (lang === 'de' && GERMAN_LANDS[landcover?.code ?? 0]) || (landcover?.name ?? '');

/** Of the aspects here, those that the statement means. */
export const facedAspects = (rule: BulletinStatement, { mask }: EvaluatorSite) =>
  (mask ?? 0) & (aspectsOf(rule) ?? ALL_ASPECTS);

/** "Wind slab above 2,200 m — here: 2,450 m". */
export function withHere(
  words: string,
  explained: StatementEvaluation & { readonly rule: BulletinStatement },
  lang: SentenceLang,
): string {
  const here = hereWords(explained, lang);
  return `${words}${here && ` — ${lang === 'de' ? 'hier' : 'here'}: ${here}`}`;
}

/** Empty where the statement does not hold, or holds everywhere. */
function hereWords(
  { rule, state, dims, site }: Parameters<typeof withHere>[1],
  lang: SentenceLang,
): string {
  if (state !== 'applies') return '';
  const names = (...asked: readonly Dimension[]) => dims.some(({ dim }) => asked.includes(dim));
  const faces = () =>
    `${lang === 'de' ? 'Hang nach' : 'faces'} ${aspectWords(facedAspects(rule, site), lang)}`;
  return [
    dims.some(({ via }) => via === 'landcover') && landWords(site, lang),
    names('elevation', 'altitude') && fmtM(site.z, lang),
    names('aspect', 'sun') && faces(),
    names('slope') && `${Math.round(site.msa)}°`,
  ]
    .filter(Boolean)
    .join(', ');
}

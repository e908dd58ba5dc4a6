// A statement of the bulletin in plain sentences, from its fields alone: the same statement always
// gives the same words.
import type { BulletinStatement } from '../statement.ts';
import { isLocated } from '../statements/statement-fields.ts';
import { eventWord } from '../words/events.ts';
import { frequencyWord, sizeWords, triggerWord } from '../words/qualifier-words.ts';
import { capital, type SentenceLang } from '../words/sentence-language.ts';
import { subjectWords } from './subject.ts';

/** These tell of the day, or how to plan it, and warn of nothing by themselves. */
const REMARKS: ReadonlySet<string> = new Set([
  'mostly_stable',
  'surface_hoar',
  'reported_no_snow',
  'little_snow',
  'icy',
  'quiet_early',
  'sparse_observations_check_locally',
  'experience_and_restraint',
  'finish_early',
  'start_and_finish_in_time',
  'no_distinct_avalanche_problem',
  'favourable_situation',
]);

export const isNegated = ({ polarity }: BulletinStatement) => polarity === 'negate';

/** What takes a warning back, in part. It is told where nothing else is, but never beside one. */
const REASSURING: ReadonlySet<string> = new Set([
  'hard_to_trigger',
  'fairly_well_bonded',
  'gradual_decrease',
  'loose_activity_decreasing',
  'mostly_stable',
  'quiet_early',
  'supportive_crust',
]);

export const reassures = (rule: BulletinStatement) =>
  isNegated(rule) || REASSURING.has(rule.event ?? '');

function ruleKind(rule: BulletinStatement): 'avoid' | 'caution' | 'info' {
  if (isNegated(rule)) return 'info';
  if (rule.event === 'avoid_deposits') return 'avoid';
  return REMARKS.has(rule.event ?? rule.type ?? '') ? 'info' : 'caution';
}

/** How it is shown: as the prose has it, else by what it says. */
export const kindOf = (rule: BulletinStatement) => rule.kind ?? ruleKind(rule);

/** Its fields have less to say than its text: it is a remark, or names neither place nor time. */
const isRemark = (rule: BulletinStatement) => rule.kind === 'info' || !isLocated(rule);

/**
 * The sentence that was read from the prose. It is English: others read the service's own words where
 * these are in their language, and it only where its fields cannot stand in. What a problem zone has
 * for a text is ours.
 */
export function ownText(rule: BulletinStatement, lang: SentenceLang): string | undefined {
  if (rule.type) return undefined;
  if (lang === 'en') return rule.text;
  const own = rule.text && rule.lang === lang ? rule.quote : undefined;
  return own || (isRemark(rule) ? rule.text : undefined);
}

/** What is said of a place: a first clause, and what is said besides. */
export interface Claim {
  readonly main: string;
  readonly more: readonly string[];
}

const WORDS = {
  en: {
    avoid: 'keep away',
    possible: 'this is possible, not certain',
    uncertain: 'our reading of the bulletin is uncertain here',
    denial: (claim: string) => `“${claim}” does not apply, according to the bulletin`,
  },
  de: {
    avoid: 'dieses Gelände meiden',
    possible: 'das ist möglich, nicht sicher',
    uncertain: 'unsere Lesart des Bulletins ist hier unsicher',
    denial: (claim: string) => `„${claim}“ trifft laut Bulletin nicht zu`,
  },
};

/** Whatever softens a statement belongs to it. */
export function claimOf(rule: BulletinStatement, lang: SentenceLang): Claim {
  const words = WORDS[lang];
  const event = rule.event && eventWord(rule.event, lang, frequencyWord(rule.frequency, lang));
  const main = event || (rule.kind === 'avoid' ? words.avoid : '');
  const facts = [triggerWord(rule.trigger, lang), sizeWords(rule, lang)].filter(Boolean);
  const doubts = [
    rule.modality === 'possible' && !SAYS_POSSIBLE.test(main) ? words.possible : '',
    rule.uncertainty ? words.uncertain : '',
  ].filter(Boolean);
  return isNegated(rule)
    ? { main: words.denial([main, ...facts].join('; ')), more: doubts }
    : { main, more: [...facts, ...doubts] };
}

const SAYS_POSSIBLE = /possibl|\bcan|\bmay\b|möglich|kann|können|auszuschl/;

/** "Wind slab above 2,000 m: a release is possible. A single person can release an avalanche." */
export function sentencesOf(subject: string, claims: readonly Claim[]): string {
  const [main = '', ...others] = new Set(claims.map((claim) => claim.main).filter(Boolean));
  const first = [subject, main].filter(Boolean).join(': ');
  const more = new Set([...others, ...claims.flatMap((claim) => claim.more)]);
  return [first, ...more].map((sentence) => `${capital(sentence)}.`).join(' ');
}

export const ruleLine = (rule: BulletinStatement, lang: SentenceLang) => ({
  text: ownText(rule, lang) ?? sentencesOf(subjectWords(rule, lang), [claimOf(rule, lang)]),
  kind: kindOf(rule),
  quote: rule.quote,
});

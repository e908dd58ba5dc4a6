// One statement of the bulletin as one sentence, and how strongly it warns.
import type { BulletinStatement } from '../statement.ts';
import type { SentenceLang } from '../words/sentence-language.ts';
import { claimWords, isLocated, subjectWords } from './statement-words.ts';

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

export type RuleKind = 'avoid' | 'caution' | 'info';

export const isNegated = ({ polarity }: BulletinStatement) => polarity === 'negate';

export function ruleKind(rule: BulletinStatement): RuleKind {
  if (isNegated(rule)) return 'info';
  if (rule.event === 'avoid_deposits') return 'avoid';
  return REMARKS.has(rule.event ?? rule.type ?? '') ? 'info' : 'caution';
}

/** Its fields have less to say than its text: it is a remark, or names neither place nor time. */
export const isRemark = (rule: BulletinStatement) => rule.kind === 'info' || !isLocated(rule);

/**
 * The sentence that was read from the prose. It is English: other readers get it where its fields
 * cannot stand in. What a problem zone has for a text is ours.
 */
export const ownText = (rule: BulletinStatement, lang: SentenceLang) =>
  rule.type || (lang !== 'en' && !isRemark(rule)) ? undefined : rule.text;

/** Without the full stop. */
export function ruleWords(rule: BulletinStatement, lang: SentenceLang): string {
  const subject = subjectWords(rule, lang);
  const claim = claimWords(rule, lang);
  if (!isNegated(rule)) return [subject, claim].filter(Boolean).join(': ');
  return lang === 'de'
    ? `${subject}: „${claim}“ trifft laut Bulletin nicht zu`
    : `${subject}: “${claim}” does not apply, according to the bulletin`;
}

export const ruleLine = (rule: BulletinStatement, lang: SentenceLang) => ({
  text: ownText(rule, lang) ?? `${ruleWords(rule, lang)}.`,
  kind: rule.kind ?? ruleKind(rule),
  quote: rule.quote,
});

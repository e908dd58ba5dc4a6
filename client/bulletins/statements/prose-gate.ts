// Lets a line of prose through only where the service's own problem zones bear it out, or cannot
// contradict it: a sentence may have been filed under a problem that the service did not mean. The
// forecast pipeline judges by the same rules and terms.
import type { AvalancheDayFile, ProblemZone } from '../day-file.ts';
import { periodKey, periodOfTime } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import type { BulletinStatement } from '../statement.ts';
import { groupOf } from '../words/events.ts';
import { problemLine } from '../words/problem-words.ts';
import { PROBLEM_WORDS } from './problem-terms.ts';
import { isStatement, problemOf } from './statement-fields.ts';

export type GateReason =
  | 'no-structure'
  | 'structure-names-problem'
  | 'unspecified-consequence'
  | 'unspecified-warning'
  | 'quote-names-problem'
  | 'problem-not-in-structure';

export interface GateOptions {
  /** The half of the day that is shown. */
  readonly period?: string | null;
  /** Of the bulletin; without it, every language is searched. */
  readonly lang?: string;
}

export const structureZones = (
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): readonly ProblemZone[] =>
  (ratingBulletin(daily, regionId)?.problems ?? []).filter(({ type }) => type);

export const structureStatement = (zone: ProblemZone): BulletinStatement => ({
  ...zone,
  problem: zone.type,
  text: problemLine(zone),
  structure: true,
  period: zone.per === 'all_day' ? undefined : zone.per,
});

export function gateList(
  lines: readonly BulletinStatement[],
  zones: readonly ProblemZone[],
  options: GateOptions = {},
) {
  const judged = lines
    .filter(isStatement)
    .map((stmt) => ({ stmt, why: gateVerdict(stmt, zones, options) }));
  const isDropped = ({ why }: { readonly why: GateReason }) => why === 'problem-not-in-structure';
  return {
    kept: judged.filter((line) => !isDropped(line)).map(({ stmt }) => stmt),
    dropped: judged.filter(isDropped),
  };
}

/** Only "problem-not-in-structure" holds a line back. */
export function gateVerdict(
  line: BulletinStatement,
  zones: readonly ProblemZone[],
  { period, lang }: GateOptions = {},
): GateReason {
  if (!zones.length) return 'no-structure';
  const asked = periodKey(line.period) ?? periodOfTime(line.time) ?? periodKey(period);
  const problem = problemOf(line);
  const isBacked = zones.some(
    (zone) =>
      problemOf(zone) === problem &&
      (!asked || !zone.per || zone.per === 'all_day' || zone.per === asked),
  );
  if (isBacked) return 'structure-names-problem';
  if (problem === 'unspecified' || problem === 'dry_unspecified') {
    return isAdviceLine(line) ? 'unspecified-consequence' : 'unspecified-warning';
  }
  return quoteNamesProblem(line.quote, problem, lang)
    ? 'quote-names-problem'
    : 'problem-not-in-structure';
}

/** It tells what follows or what to do, and not that something threatens. */
function isAdviceLine({ event, kind }: BulletinStatement): boolean {
  if (!event) return kind === 'info' || kind === 'avoid';
  return ['consequence', 'advice'].includes(groupOf(event));
}

/** Lower case without accents, words parted by one blank. */
const foldWord = (text: string) =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

/** Folded, by language and problem. */
const TERMS = new Map(
  Object.entries(PROBLEM_WORDS.words).map(([lang, problems]) => {
    const folded = Object.entries(problems).map(
      ([problem, terms]) => [problem, terms.map(foldWord)] as const,
    );
    return [lang, new Map(folded)] as const;
  }),
);

const NEGATION =
  / (pas de|pas d|sans|kein|keine|keinen|keiner|keinem|keines|ohne|senza|no|without)( neige| neve| nieve| neu)?$/;

/** A term begins with a word and may run on: "Triebschnee" is in "Triebschneedecke". */
function quoteNamesProblem(quote = '', problem: string, lang = ''): boolean {
  const text = ` ${foldWord(quote)}`;
  const own = TERMS.get(lang.trim().toLowerCase().slice(0, 2));
  return (own ? [own] : [...TERMS.values()])
    .flatMap((problems) => problems.get(problem) ?? [])
    .some((term) => {
      const between = text.split(` ${term}`);
      return between.some((_, i) => i > 0 && !NEGATION.test(between.slice(0, i).join(` ${term}`)));
    });
}

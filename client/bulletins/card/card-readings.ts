// The avalanche card's lines at a place: one for each problem that applies here, and one for what only
// somebody on the spot can tell. What they leave out is told by the statements' own short sentences.
import { kindRank } from '../advice/kind-order.ts';
import { pageHalf } from '../issue/period.ts';
import type { Period } from '../selected-state.ts';
import { hereWords, subjectHere } from '../sentences/place-words.ts';
import {
  claimOf,
  isNegated,
  ownText,
  reassures,
  ruleLine,
  sentencesOf,
} from '../sentences/rule-line.ts';
import type { BulletinStatement, StatementExplanation } from '../statement.ts';
import {
  halfOf,
  isLocated,
  namesProblem,
  problemOf,
  reaches,
} from '../statements/statement-fields.ts';
import { problemName } from '../words/problem-words.ts';
import { capital, type SentenceLang, sentenceLang } from '../words/sentence-language.ts';

export interface ReadingLine {
  /** Where it is English, the table of texts has it in the page's other languages. */
  readonly label: string;
  /** The only half of the day that it speaks of. */
  readonly half: Period | null;
  readonly text: string;
  /** The part of the text without which it still warns: of where this holds, and what was measured here. */
  readonly aside?: string;
  readonly kind: string;
  /** The service's own words. */
  readonly quote?: string;
  /** The statements that the line tells. */
  readonly rules: readonly BulletinStatement[];
  readonly items: readonly StatementExplanation[];
}

export interface CardReadings {
  readonly lines: readonly ReadingLine[];
  /** Null where nothing is left open. */
  readonly check: Pick<ReadingLine, 'label' | 'text' | 'aside' | 'rules'> | null;
}

const MAX_CLAIMS = 2;
const MAX_CHECKS = 3;

export function readingsAt(
  items: readonly StatementExplanation[],
  options: { readonly lang?: string } = {},
): CardReadings {
  const lang = sentenceLang(options.lang);
  const sure = items.filter(({ state }) => state === 'applies');
  return {
    lines: groupsOf(sure)
      .sort((a, b) => rankOf(a) - rankOf(b))
      .map((group) => readingLine(group, lang)),
    check: checkLine(
      items
        .filter(({ state, rule }) => state === 'unresolved' && !standsAlone(rule))
        .filter(({ rule }) => !sure.some((item) => isToldBy(item, rule))),
      lang,
    ),
  };
}

/** A zone that may reach here has nothing to add where its problem surely threatens, and no less. */
const isToldBy = ({ rule, kind }: StatementExplanation, zone: BulletinStatement) =>
  zone.structure &&
  kind !== 'info' &&
  !reassures(rule) &&
  !standsAlone(rule) && // it has no line here
  problemOf(rule) === problemOf(zone) &&
  [null, halfOf(zone)].includes(halfOf(rule)) &&
  (rule.size ?? 0) >= (zone.size ?? 0);

type Group = readonly StatementExplanation[];

/**
 * Of a whole region: each warning of the text that the service's own problems don't tell, the strongest first. Where
 * there is neither, all that the text says.
 */
export function textWarnings(every: Group): Group {
  const problems = every.filter(({ rule }) => rule.structure);
  const text = every.filter(({ rule }) => !rule.structure);
  const warnings = text
    .filter(({ rule, kind }) => kind !== 'info' && !reassures(rule))
    .filter(({ rule }) => !problems.some((problem) => tells(problem.rule, rule)));
  if (!warnings.length && !problems.length) return text;
  return warnings.sort((a, b) => kindRank(a.kind) - kindRank(b.kind));
}

/** What the text says of a problem without a place or a time is said of the problem's own. */
const tells = (problem: BulletinStatement, rule: BulletinStatement) =>
  problemOf(problem) === problemOf(rule) && (!isLocated(rule) || reaches(problem, rule));

/** A denial is not mixed into a warning, and a remark on the whole day not into a place's. */
const standsAlone = (rule: BulletinStatement) =>
  isNegated(rule) || (!namesProblem(problemOf(rule)) && !isLocated(rule));

/**
 * By problem and half of the day: what holds all day is no matter of one half. What threatens without a name and
 * everywhere says nothing of this place.
 */
function groupsOf(items: Group): Group[] {
  const groups = new Map<unknown, StatementExplanation[]>();
  for (const item of items) {
    const { rule } = item;
    const isAlone = standsAlone(rule);
    if (isAlone && rule.event && !isNegated(rule)) continue;
    const problem = problemOf(rule);
    const key = isAlone ? item : `${namesProblem(problem) ? problem : ''} ${halfOf(rule)}`;
    groups.set(key, [...(groups.get(key) ?? []), item]);
  }
  return [...groups.values()];
}

/** The service's own problems first, then others with a name, then those without, then remarks. */
function rankOf(group: Group): number {
  const [{ rule }] = group;
  if (group.some((item) => item.rule.structure)) return 0;
  if (standsAlone(rule)) return 3;
  return namesProblem(problemOf(rule)) ? 1 : 2;
}

function readingLine(group: Group, lang: SentenceLang): ReadingLine {
  const [main, ...others] = [...group].sort(byWeight);
  const { rule, kind } = main;
  const room = MAX_CLAIMS - (claimOf(rule, lang).main ? 1 : 0);
  const own = ownText(rule, lang);
  const joined = others
    .filter((other) => other.kind === kind && isClaimFor(other.rule, rule))
    .slice(0, own ? 0 : room);
  const items = [main, ...joined];
  const rules = items.map((item) => item.rule);
  const subject = subjectHere(rule, main, lang, true);
  const claims = rules.map((told) => claimOf(told, lang));
  const isClaimed = claims.some((claim) => claim.main);
  const here = hereWords(rule, main, lang);
  return {
    label: capital(problemName(problemOf(rule), lang)),
    half: pageHalf(halfOf(rule)),
    text: own ? main.brief : sentencesOf(subject, claims),
    aside: own ? '' : isClaimed ? subject && `${subject}: ` : here && ` (${here})`,
    kind,
    quote: rules.find(({ quote }) => quote)?.quote,
    rules,
    items,
  };
}

/** The strongest, then what the service stresses, then what names its place most closely. */
const byWeight = (a: StatementExplanation, b: StatementExplanation) =>
  Number(reassures(a.rule)) - Number(reassures(b.rule)) ||
  kindRank(a.kind) - kindRank(b.kind) ||
  SCOPES.indexOf(b.rule.scope ?? '') - SCOPES.indexOf(a.rule.scope ?? '') ||
  closeness(b) - closeness(a) ||
  Number(b.rule.structure ?? false) - Number(a.rule.structure ?? false);

const SCOPES = ['', 'also', 'especially'];

const closeness = ({ dims }: StatementExplanation) =>
  dims.filter(({ dim }) => dim !== 'period' && dim !== 'time').length;

/** What is said of a place has to have been said of all of it. */
const isClaimFor = (claim: BulletinStatement, place: BulletinStatement) =>
  claim.event !== undefined && !reassures(claim) && reaches(claim, place);

/** A remark never takes the place of a warning. */
function checkLine(open: Group, lang: SentenceLang): CardReadings['check'] {
  const warnings = open.filter(({ kind }) => kind !== 'info');
  const asked = warnings.length ? warnings : open;
  if (!asked.length) return null;
  const rules = asked.slice(0, MAX_CHECKS).map(({ rule }) => rule);
  const texts = new Set(rules.map((rule) => ruleLine(rule, lang).text));
  const [label, aside] =
    lang === 'de'
      ? ['Vor Ort prüfen', 'Bitte vor Ort beurteilen, ob das hier zutrifft: ']
      : ['Check locally', 'Judge on the spot whether this applies here: '];
  return { label, text: aside + [...texts].join(' '), aside, rules };
}

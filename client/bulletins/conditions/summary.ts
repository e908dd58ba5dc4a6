// A region's conditions in plain words, the same for the same record. What leads them, the danger levels,
// is also written in German.
import { kindRank } from '../advice/kind-order.ts';
import type { PublishedVector, VectorBand, VectorProblem } from '../conditions-document.ts';
import { LEVEL_NAMES, TREELINE } from '../danger/danger-scale.ts';
import type { SubLevel } from '../day-file.ts';
import { boundM } from '../elevation-range.ts';
import { ruleLine } from '../sentences/rule-line.ts';
import { rangeWords } from '../words/elevation-words.ts';
import { problemLine } from '../words/problem-words.ts';
import { capital, type SentenceLang, sentenceLang } from '../words/sentence-language.ts';
import { vectorRules } from './document.ts';

const PERIOD_WORDS: Readonly<Record<string, string>> = {
  earlier: 'in the morning',
  later: 'in the afternoon',
};
const STABILITY_WORDS: Readonly<Record<string, string>> = {
  very_poor: 'very easy to trigger',
  poor: 'easy to trigger',
  fair: 'triggered by a large load',
  good: 'hard to trigger',
};
const FREQUENCY_WORDS: Readonly<Record<string, string>> = {
  many: 'in many places',
  some: 'in some places',
  few: 'in a few places',
  none: 'in hardly any place',
};
const SIZE_WORDS = ['', 'small', 'medium-sized', 'large', 'very large', 'extremely large'];
const TENDENCY_WORDS: Readonly<Record<string, string>> = {
  increasing: 'The danger is rising',
  steady: 'No change expected',
  decreasing: 'The danger is easing',
};

/** Of the title. The levels' names are those of the European scale. */
const TITLE_WORDS = {
  en: {
    ...{ level: 'Danger level', none: 'No danger rating', rest: 'below', names: LEVEL_NAMES },
    ...{ earlier: 'In the morning', later: 'In the afternoon' },
  },
  de: {
    ...{ level: 'Gefahrenstufe', none: 'Keine Gefahrenstufe', rest: 'darunter' },
    ...{ earlier: 'Am Vormittag', later: 'Am Nachmittag' },
    names: ['keine Einstufung', 'gering', 'mäßig', 'erheblich', 'groß', 'sehr groß'],
  },
} as const;

/** What a situation is called that has no problem to describe. */
const QUIET: Readonly<Record<string, string>> = {
  no_distinct_avalanche_problem: 'No distinct avalanche problem.',
  favourable_situation: 'Favourable situation.',
};

/** The service's words as they were read, never rewritten. */
export interface SummaryNote {
  readonly text: string;
  readonly quote?: string;
  readonly kind: string;
}

export interface ConditionsSummary {
  readonly title: string;
  readonly lines: readonly string[];
  readonly tendency: string | null;
  readonly notes: readonly SummaryNote[];
  readonly src: string | undefined;
  readonly diurnal: boolean;
}

export function summaryOf(
  vector: PublishedVector | null | undefined,
  { maxNotes = 2, lang }: { readonly maxNotes?: number; readonly lang?: string } = {},
): ConditionsSummary | null {
  if (!vector) return null;
  const { outlook, tendency, src, diurnal = false } = vector;
  const lines = problemLines(vector.problems ?? []);
  if (outlook) lines.push("A preview issued before the day's own bulletin: level only.");
  const trend = tendency && TENDENCY_WORDS[tendency.type];
  return {
    title: titleOf(vector, sentenceLang(lang)),
    lines,
    tendency: trend ? `${trend} for the day after.` : null,
    notes: strongestNotes(vector.notes ?? ruleNotes(vector), maxNotes),
    src,
    diurnal,
  };
}

const ruleNotes = (vector: PublishedVector) =>
  vectorRules(vector)
    .filter(({ event }) => event)
    .map((rule) => ruleLine(rule, 'en'));

function titleOf({ max = 0, danger = [] }: PublishedVector, lang: SentenceLang): string {
  const words = TITLE_WORDS[lang];
  if (!(max > 0)) return words.none;
  const lineOf = (asked: string) =>
    bandLine(
      danger.filter(({ period }) => period === asked),
      lang,
    );
  const allDay = lineOf('all_day');
  if (allDay) return `${words.level} ${allDay}`;
  const halves = (['earlier', 'later'] as const).flatMap((period) => {
    const line = lineOf(period);
    return line ? [`${words[period]}: ${line}`] : [];
  });
  return halves.join('; ') || `${words.level} ${levelWords({ lvl: max }, lang)}`;
}

function levelWords(
  { lvl, sub = '' }: { readonly lvl: number; readonly sub?: SubLevel | '' },
  lang: SentenceLang,
): string {
  const { names } = TITLE_WORDS[lang];
  return `${lvl}${sub} (${names[lvl] ?? names[0]})`;
}

/** The highest level first: "3 (considerable) above 2,600 m, 2 (moderate) below". */
function bandLine(bands: readonly VectorBand[], lang: SentenceLang): string {
  const startM = ({ lo }: VectorBand) => boundM(lo, TREELINE) ?? 0;
  return [...bands]
    .sort((a, b) => b.lvl - a.lvl || startM(b) - startM(a))
    .map((band, i) => {
      const isRest = i > 0 && band.lo == null && band.hi != null;
      const where = isRest ? TITLE_WORDS[lang].rest : rangeWords(band, lang);
      return [levelWords(band, lang), where].filter(Boolean).join(' ');
    })
    .join(', ');
}

function problemLines(problems: readonly VectorProblem[]): string[] {
  const described = problems.filter(({ type }) => type && !Object.hasOwn(QUIET, type));
  if (described.length) return [...new Set(described.map(problemSentence))];
  const quiet = Object.keys(QUIET).find((quietType) =>
    problems.some(({ type }) => type === quietType),
  );
  return quiet ? [QUIET[quiet]] : [];
}

function problemSentence(problem: VectorProblem): string {
  const { type, period = '', stability = '', frequency = '', size = 0 } = problem;
  const when = PERIOD_WORDS[period] ? ` ${PERIOD_WORDS[period]}` : '';
  const details = [
    STABILITY_WORDS[stability],
    FREQUENCY_WORDS[frequency],
    SIZE_WORDS[size] && `${SIZE_WORDS[size]} avalanches possible`,
  ].filter(Boolean);
  const how = details.length ? `: ${details.join(', ')}` : '';
  return `${capital(problemLine({ ...problem, type: type ?? undefined }))}${when}${how}.`;
}

/** The strongest first. A remark never takes the place of a warning. */
export function strongestNotes(
  notes: readonly { readonly text?: string; readonly quote?: string; readonly kind?: string }[],
  max: number,
): readonly SummaryNote[] {
  const warnings = notes.filter(({ kind }) => kind !== 'info');
  return [...(warnings.length ? warnings : notes)]
    .sort((a, b) => kindRank(a.kind) - kindRank(b.kind))
    .slice(0, max)
    .map(({ text = '', quote, kind = 'caution' }) => ({ text, quote, kind }));
}

// A region's conditions in plain words, the same for the same record.
import type { PublishedVector, VectorProblem } from '../conditions-document.ts';
import { problemLine } from '../words/problem-words.ts';
import { capital, type SentenceLang, sentenceLang } from '../words/sentence-language.ts';
import { dangerTitle, previewWords } from './danger-title.ts';

const TENDENCY_WORDS: Readonly<Record<string, string>> = {
  increasing: 'The danger is rising',
  steady: 'No change expected',
  decreasing: 'The danger is easing',
};

type Words = Readonly<Record<string, string>>;

/** Of the problems' lines. */
const PROBLEM_WORDS: Readonly<
  Record<
    SentenceLang,
    {
      readonly period: Words;
      readonly stability: Words;
      readonly frequency: Words;
      readonly size: readonly string[];
      /** What a situation is called that has no problem to describe. */
      readonly quiet: Words;
    }
  >
> = {
  en: {
    period: { earlier: 'in the morning', later: 'in the afternoon' },
    stability: {
      very_poor: 'very easy to trigger',
      poor: 'easy to trigger',
      fair: 'triggered by a large load',
      good: 'hard to trigger',
    },
    frequency: {
      many: 'in many places',
      some: 'in some places',
      few: 'in a few places',
      none: 'in hardly any place',
    },
    size: ['', 'small', 'medium-sized', 'large', 'very large', 'extremely large'].map(
      (size) => size && `${size} avalanches possible`,
    ),
    quiet: {
      no_distinct_avalanche_problem: 'No distinct avalanche problem.',
      favourable_situation: 'Favourable situation.',
    },
  },
  de: {
    period: { earlier: 'am Vormittag', later: 'am Nachmittag' },
    stability: {
      very_poor: 'sehr leicht auslösbar',
      poor: 'leicht auslösbar',
      fair: 'bei großer Zusatzbelastung auslösbar',
      good: 'schwer auslösbar',
    },
    frequency: {
      many: 'an vielen Stellen',
      some: 'an einigen Stellen',
      few: 'an wenigen Stellen',
      none: 'an kaum einer Stelle',
    },
    size: ['', 'kleine', 'mittlere', 'große', 'sehr große', 'extrem große'].map(
      (size) => size && `${size} Lawinen möglich`,
    ),
    quiet: {
      no_distinct_avalanche_problem: 'Kein ausgeprägtes Lawinenproblem.',
      favourable_situation: 'Günstige Situation.',
    },
  },
};

export interface ConditionsSummary {
  readonly title: string;
  readonly lines: readonly string[];
  readonly tendency: string | null;
  readonly src: string | undefined;
  readonly diurnal: boolean;
}

export function summaryOf(
  vector: PublishedVector | null | undefined,
  { lang }: { readonly lang?: string } = {},
): ConditionsSummary | null {
  if (!vector) return null;
  const { outlook, tendency, src, diurnal = false } = vector;
  const words = sentenceLang(lang);
  const lines = problemLines(vector.problems ?? [], words);
  if (outlook) lines.push(previewWords(lang));
  const trend = tendency && TENDENCY_WORDS[tendency.type];
  return {
    title: dangerTitle(vector, lang),
    lines,
    tendency: trend ? `${trend} for the day after.` : null,
    src,
    diurnal,
  };
}

function problemLines(problems: readonly VectorProblem[], lang: SentenceLang): string[] {
  const { quiet } = PROBLEM_WORDS[lang];
  const described = problems.filter(({ type }) => type && !Object.hasOwn(quiet, type));
  if (described.length) {
    return [...new Set(described.map((problem) => problemSentence(problem, lang)))];
  }
  const found = Object.keys(quiet).find((type) => problems.some((each) => each.type === type));
  return found ? [quiet[found]] : [];
}

function problemSentence(problem: VectorProblem, lang: SentenceLang): string {
  const { type, period = '', stability = '', frequency = '', size = 0 } = problem;
  const words = PROBLEM_WORDS[lang];
  const when = words.period[period] ? ` ${words.period[period]}` : '';
  const details = [words.stability[stability], words.frequency[frequency], words.size[size]].filter(
    Boolean,
  );
  const how = details.length ? `: ${details.join(', ')}` : '';
  return `${capital(problemLine({ ...problem, type: type ?? undefined }, lang))}${when}${how}.`;
}

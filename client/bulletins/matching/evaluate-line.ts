// How many metres of a route lie where the bulletin names something: never a verdict, and no
// probability.
import { kindOf, ruleLine } from '../sentences/rule-line.ts';
import { siteOf } from '../site/site-of.ts';
import type { BulletinStatement, EvaluatorSite, LooseSite } from '../statement.ts';
import { isStatement } from '../statements/statement-fields.ts';
import { type SentenceLang, sentenceLang } from '../words/sentence-language.ts';
import { evaluate } from './evaluate.ts';

export interface LineSample extends Pick<LooseSite, 'z' | 'msa' | 'mask' | 'sun' | 'terrain'> {
  /** The metres of the line that it stands for. */
  readonly w?: number;
}

export interface LineOptions {
  /** Metres: a route has no forest edge of its own to go by. */
  readonly treeline: number;
  readonly period?: string | null;
  readonly lang?: string;
}

export interface StatementMetres {
  readonly stmt: BulletinStatement;
  readonly applies: number;
  readonly unresolved: number;
  readonly line: string;
}

export interface LineEvaluation {
  /** Of the single statement that reaches furthest, since several can speak of the same stretch. */
  readonly metres: {
    readonly applies: number;
    readonly unresolved: number;
    readonly total: number;
  };
  readonly byRule: readonly StatementMetres[];
  /** At most two, of the warnings that reach furthest. */
  readonly lines: readonly string[];
}

const MAX_LINES = 2;

export function evaluateLine(
  statements: readonly BulletinStatement[],
  samples: readonly LineSample[],
  options: LineOptions,
): LineEvaluation {
  const lang = sentenceLang(options.lang);
  const treeline = { z: options.treeline, source: 'given', band: null } as const;
  const stretches = samples
    .filter(({ z }) => Number.isFinite(z))
    .map(({ w = 0, ...sample }) => ({
      site: siteOf({ ...sample, treeline, period: options.period }),
      metres: Math.max(w, 0),
    }));
  const byRule = statements
    .filter(isStatement)
    .map((stmt) => ({ stmt, ...metresOf(stmt, stretches), line: ruleLine(stmt, lang).text }))
    .filter(({ applies, unresolved }) => applies > 0 || unresolved > 0);
  const most = (share: 'applies' | 'unresolved') =>
    Math.max(0, ...byRule.map((each) => each[share]));
  return {
    metres: {
      applies: most('applies'),
      unresolved: most('unresolved'),
      total: stretches.reduce((sum, { metres }) => sum + metres, 0),
    },
    byRule,
    lines: byRule
      .filter(({ stmt, applies }) => applies > 0 && kindOf(stmt) !== 'info')
      .sort((a, b) => b.applies - a.applies)
      .slice(0, MAX_LINES)
      .map(({ applies, line }) => routeLine(applies, line, lang)),
  };
}

interface Stretch {
  readonly site: EvaluatorSite;
  readonly metres: number;
}

function metresOf(stmt: BulletinStatement, stretches: readonly Stretch[]) {
  const sum = { applies: 0, unresolved: 0, outside: 0 };
  for (const { site, metres } of stretches) sum[evaluate(stmt, site).state] += metres;
  return { applies: sum.applies, unresolved: sum.unresolved };
}

const routeLine = (metres: number, line: string, lang: SentenceLang) =>
  lang === 'de'
    ? `${lengthWords(metres, lang)} der Route liegen in einem Bereich, den das Bulletin nennt: ${line}`
    : `${lengthWords(metres, lang)} of the route lies where the bulletin names this: ${line}`;

/** To ten metres, and never none. */
function lengthWords(metres: number, lang: SentenceLang): string {
  if (metres < 995) return `${Math.max(10, Math.round(metres / 10) * 10)} m`;
  const km = (metres / 1000).toFixed(1);
  return `${lang === 'de' ? km.replace('.', ',') : km} km`;
}

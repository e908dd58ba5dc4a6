// How many metres of a route lie where the bulletins name a problem: never a verdict, and no
// probability.
import type { ProblemZone } from '../day-file.ts';
import { mayHold } from '../elevation-range.ts';
import { kindOf, ruleLine } from '../sentences/rule-line.ts';
import { siteOf } from '../site/site-of.ts';
import type { LooseSite } from '../statement.ts';
import { type SentenceLang, sentenceLang } from '../words/sentence-language.ts';
import { evaluate } from './evaluate.ts';

export interface LineSample extends Pick<LooseSite, 'z' | 'msa' | 'mask'> {
  /** The metres of the line that it stands for. */
  readonly w: number;
}

/** The part of a route that may lie in one warning region. */
export interface RegionStretch {
  readonly problems: readonly ProblemZone[];
  readonly samples: readonly LineSample[];
  /** Metres: a route has no forest edge of its own to go by. */
  readonly treeline: number;
}

export interface LineOptions {
  readonly period?: string | null;
  readonly lang?: string;
}

/** A sentence for each problem that the route meets, first the one that reaches furthest. */
export function evaluateLine(
  regions: readonly RegionStretch[],
  { period, lang: language }: LineOptions = {},
): readonly string[] {
  const lang = sentenceLang(language);
  /** Neighbouring regions often say the same, and may share samples. */
  const namedBy = new Map<string, Set<LineSample>>();
  for (const { problems, samples, treeline } of regions) {
    const places = samples
      .filter((sample) => Number.isFinite(sample.z))
      .map((sample) => ({ sample, site: siteOf({ ...sample, treeline: null, period }) }));
    const warnings = problems.filter((each) => kindOf(each) !== 'info');
    const byText = new Map(warnings.map((each) => [ruleLine(each, lang).text, each]));
    for (const [text, { lo, hi, ...problem }] of byText) {
      const named = namedBy.get(text) ?? new Set();
      namedBy.set(text, named);
      for (const { sample, site } of places) {
        if (!mayHold({ lo, hi }, site.z, treeline)) continue;
        if (evaluate(problem, site).state === 'applies') named.add(sample);
      }
    }
  }
  return [...namedBy]
    .map(([text, named]) => [text, [...named].reduce((sum, { w }) => sum + w, 0)] as const)
    .filter(([, metres]) => metres > 0)
    .sort(([, a], [, b]) => b - a)
    .map(([text, metres]) => routeLine(metres, text, lang));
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

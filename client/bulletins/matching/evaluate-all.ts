// All that the bulletin says of a region, asked about one place: what counts most there comes first.
import { kindRank } from '../advice/kind-order.ts';
import { reassures } from '../sentences/rule-line.ts';
import type {
  AllExplanations,
  BulletinStatement,
  EvaluatorSite,
  MatchState,
  StatementExplanation,
} from '../statement.ts';
import { isStatement } from '../statements/statement-fields.ts';
import { sentenceLang } from '../words/sentence-language.ts';
import { explain } from './explain.ts';

export interface EvaluateOptions {
  /** Any but German reads English. */
  readonly lang?: string;
  /** How many items at most. */
  readonly max?: number;
  /** The same place by other measurements: what holds by any of them holds there, unless it reassures. */
  readonly also?: readonly EvaluatorSite[];
}

const SURENESS: Readonly<Record<MatchState, number>> = { applies: 2, unresolved: 1, outside: 0 };

export const isSurer = (state: MatchState, than: MatchState = 'outside') =>
  SURENESS[state] > SURENESS[than];

export function evaluateAll(
  statements: readonly BulletinStatement[],
  site: EvaluatorSite,
  { lang, max, also = [] }: EvaluateOptions = {},
): AllExplanations {
  const words = sentenceLang(lang);
  const all = statements.filter(isStatement).map((statement) => {
    let surest = explain(statement, site, words);
    for (const each of reassures(statement) ? [] : also) {
      if (surest.state === 'applies') break;
      const found = explain(statement, each, words);
      if (isSurer(found.state, surest.state)) surest = found;
    }
    return surest;
  });
  const here = all.filter(({ state }) => state !== 'outside').sort(byWeight);
  const count = (asked: MatchState) => here.filter(({ state }) => state === asked).length;
  return {
    items: here.slice(0, max),
    all,
    applies: count('applies'),
    unresolved: count('unresolved'),
    site,
  };
}

const byWeight = (a: StatementExplanation, b: StatementExplanation) =>
  tier(a) - tier(b) ||
  Number(namesGround(b)) - Number(namesGround(a)) ||
  kindRank(a.kind) - kindRank(b.kind) ||
  fits(b) - fits(a);

/** Warnings, then remarks, what is certain first; last what speaks of no place. */
function tier({ dims, state, kind }: StatementExplanation): number {
  if (!dims.length) return 4;
  return (state === 'applies' ? 0 : 1) + (kind === 'info' ? 2 : 0);
}

/** The very ground of this place was named. */
const namesGround = ({ dims }: StatementExplanation) =>
  dims.some(({ dim, state }) => dim === 'terrain' && state === 'applies');

const fits = ({ dims }: StatementExplanation) =>
  dims.filter(({ state }) => state === 'applies').length;

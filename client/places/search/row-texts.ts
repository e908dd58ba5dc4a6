// The folded texts of a list of rows, made once for each list. Whoever changes a list makes a new one.
import { normalizeSearchText } from '../../core/search-text.ts';
import { holdsSmall } from './small-words.ts';
import { type Candidates, candidatesOf } from './typo-score.ts';

export interface SearchRow {
  readonly name: string;
  readonly kind: string;
  readonly terms?: string;
  readonly tier?: number;
  readonly ele?: number;
  readonly prom?: number;
  readonly iso_km?: number;
}

export interface RowTexts {
  /** In the order of the rows. */
  readonly terms: readonly string[];
  /** Names of the ski areas among them; empty for other rows. */
  readonly skiAreas: readonly string[];
  /** Places in the list of rows with a word that people leave out. Made when first asked for. */
  readonly withSmall: readonly number[];
  /** Of all but tours, whose names must be typed right. Made when first asked for: most texts have no errors. */
  readonly candidates: Candidates;
}

const madeFor = new WeakMap<readonly SearchRow[], RowTexts>();
const FOLDED = /^[a-z0-9 |]*$/;

/** A name such as "St. Anton/Stuben" is found as a whole and by each of its parts. */
function foldTerms(terms: string): string {
  if (FOLDED.test(terms)) return terms;
  const spellings = terms
    .split('|')
    .flatMap((term) => (term.includes('/') ? [term, ...term.split('/')] : [term]))
    .map(normalizeSearchText);
  return [...new Set(spellings)].filter(Boolean).join('|');
}

export function textsOf(rows: readonly SearchRow[]): RowTexts {
  let texts = madeFor.get(rows);
  if (!texts) {
    const skiAreas = rows.map(({ kind, name }) =>
      kind === 'ski' ? normalizeSearchText(name) : '',
    );
    const folded = rows.map(({ terms = '' }) => foldTerms(terms));
    let candidates: Candidates | undefined;
    let withSmall: readonly number[] | undefined;
    texts = {
      terms: folded,
      skiAreas,
      get withSmall() {
        withSmall ??= folded.flatMap((terms, i) => (holdsSmall(terms) ? [i] : []));
        return withSmall;
      },
      get candidates() {
        candidates ??= candidatesOf(
          folded.map((terms, i) => (rows[i]!.kind === 'tour' ? '' : terms)),
        );
        return candidates;
      },
    };
    madeFor.set(rows, texts);
  }
  return texts;
}

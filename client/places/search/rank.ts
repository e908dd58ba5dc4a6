// Which rows answer a text, best first. Pure, and fast enough for every key press over all ranges.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { RegionId } from '../../geo/regions.ts';
import { isNamedAfter } from './named-after.ts';
import { firstOf, type ScoredRow } from './order.ts';
import { type SearchRow, textsOf } from './row-texts.ts';
import { MATCH, plainScore } from './text-score.ts';
import { scoreTypos, typosAllowed } from './typo-score.ts';
import { searchVariants } from './variants.ts';

const LIMIT = 12;
const SHORTEST = 2;
const SHORTEST_WITH_TYPOS = 3;
/** For `slack`: a text has to match as it stands. */
export const NO_TYPOS = Number.NEGATIVE_INFINITY;

/** Each row once, with its lowest score, in the order in which they were first found. */
class Found<Row extends SearchRow> {
  readonly #rows = new Map<Row, ScoredRow<Row>>();

  get isEmpty(): boolean {
    return this.#rows.size === 0;
  }

  add(item: Row, s: number, lead: boolean): void {
    const known = this.#rows.get(item);
    if (known && known.s <= s) return;
    this.#rows.set(item, { item, s, lead: lead || known?.lead === true });
  }

  first(count: number): ScoredRow<Row>[] {
    return firstOf(this.#rows.values(), count);
  }
}

function findPlain<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
  exact: boolean,
  found: Found<Row>,
): void {
  const { terms, skiAreas } = textsOf(rows);
  for (let i = 0; i < rows.length; i++) {
    const row = rows[i]!;
    const rowTerms = terms[i]!;
    const area = row.kind === 'ski' && rowTerms ? skiAreas.get(i) : undefined;
    const lead = area !== undefined && (exact ? area === text : isNamedAfter(area, text));
    if (rowTerms.includes(text)) found.add(row, plainScore(text, rowTerms), lead);
    else if (lead) found.add(row, MATCH.word, true); // only the adjective of its name is the text
  }
}

function findWithTypos<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
  slack: number,
  found: Found<Row>,
): void {
  const { terms, candidates } = textsOf(rows);
  scoreTypos(text, typosAllowed(text) + slack, terms, candidates, (at, score) => {
    const row = rows[at]!;
    if (row.kind !== 'tour') found.add(row, score, false);
  });
}

/**
 * `slack` allows so many more typing errors. `exact` lets a ski area lead only by its whole name, else
 * one that is named after the text leads too.
 */
export function rankScored<Row extends SearchRow>(
  rows: readonly Row[],
  query: string,
  limit = LIMIT,
  slack = 0,
  exact = false,
): ScoredRow<Row>[] {
  const text = normalizeSearchText(query);
  if (text.length < SHORTEST) return [];
  const variants = searchVariants(text);
  const found = new Found<Row>();
  for (const variant of variants) findPlain(rows, variant, exact, found);
  if (found.isEmpty && slack !== NO_TYPOS) {
    for (const variant of variants) {
      if (variant.length >= SHORTEST_WITH_TYPOS) findWithTypos(rows, variant, slack, found);
    }
  }
  return found.first(limit);
}

export const rankPlaces = <Row extends SearchRow>(
  rows: readonly Row[],
  query: string,
  limit = LIMIT,
): Row[] => rankScored(rows, query, limit).map(({ item }) => item);

/** The range's own rows, and those of the others, each range ranked by itself. */
export function rankGroups<Row extends SearchRow & { readonly region?: RegionId }>(
  rows: readonly Row[],
  query: string,
  { region = null, limit = LIMIT }: { region?: RegionId | null; limit?: number } = {},
) {
  const isMine = (row: Row) => !row.region || row.region === region;
  const ids = new Set(rows.filter((row) => !isMine(row)).map((row) => row.region));
  const others = [...ids].flatMap((id) => {
    const theirs = rows.filter((row) => row.region === id);
    return rankScored(theirs, query, limit).map((row) => ({ ...row, region: id }));
  });
  return { mine: rankScored(rows.filter(isMine), query, limit), others: firstOf(others, limit) };
}

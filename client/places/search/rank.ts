// Which rows answer a text, best first. Pure, and fast enough for every key press over all ranges.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { RegionId } from '../../geo/regions.ts';
import { findOfKind, findWithoutSmall } from './loose-words.ts';
import { isNamedAfter } from './named-after.ts';
import { BAND, firstOf, type ScoredRow } from './order.ts';
import { type SearchRow, textsOf } from './row-texts.ts';
import { MATCH, plainScore } from './text-score.ts';
import { scoreTypos, typosAllowed } from './typo-score.ts';
import { searchVariants, spellingsOf } from './variants.ts';

const LIMIT = 12;
const SHORTEST = 2;
const SHORTEST_WITH_TYPOS = 3;
/** For `slack`: a text has to match as it stands. */
export const NO_TYPOS = Number.NEGATIVE_INFINITY;

/**
 * Rows that hold the text in one of its spellings, each with its lowest score. A short text stands in tens of
 * thousands of them, of which only as many are looked at more closely as can be among the first.
 */
function findPlain<Row extends SearchRow>(
  rows: readonly Row[],
  variants: readonly string[],
  spellings: readonly string[],
  isAddress: boolean,
  count: number,
): ScoredRow<Row>[] {
  const { terms, skiAreas } = textsOf(rows);
  const found: ScoredRow<Row>[] = [];
  const byScore = Array.from({ length: MATCH.typos }, (): number[] => []);
  // One pattern costs less than a look for each.
  const anySpelling = new RegExp(spellings.join('|'));
  for (let i = 0; i < terms.length; i++) {
    const rowTerms = terms[i]!;
    if (!rowTerms) continue;
    const area = skiAreas[i]!;
    const isHeld = anySpelling.test(rowTerms);
    if (!isHeld && !area) continue;
    // Names that have a number as it was typed come first.
    let s = isHeld ? MATCH.typos - 1 : Number.POSITIVE_INFINITY;
    let lead = false;
    for (const text of variants) {
      const leads = area !== '' && (isAddress ? isNamedAfter(area, text) : area === text);
      // Of an area that leads, the text may be only the adjective in its name.
      const held = isHeld ? plainScore(text, rowTerms) : Number.POSITIVE_INFINITY;
      const score = leads && held === Number.POSITIVE_INFINITY ? MATCH.word : held;
      if (score >= s) continue;
      s = score;
      lead ||= leads;
    }
    if (lead) found.push({ item: rows[i]!, s, lead });
    else if (s < byScore.length) byScore[s]!.push(i);
  }
  for (let s = 0; s < byScore.length; s++) {
    if (s % BAND === 0 && found.length >= count) break;
    for (const at of byScore[s]!) found.push({ item: rows[at]!, s, lead: false });
  }
  return firstOf(found, count);
}

function findWithTypos<Row extends SearchRow>(
  rows: readonly Row[],
  spellings: readonly string[],
  slack: number,
  count: number,
): ScoredRow<Row>[] {
  const { terms, candidates } = textsOf(rows);
  const best = new Map<number, number>();
  for (const text of spellings) {
    if (text.length < SHORTEST_WITH_TYPOS) continue;
    scoreTypos(text, typosAllowed(text) + slack, terms, candidates, (at, score) => {
      if (!(best.get(at)! <= score)) best.set(at, score);
    });
  }
  const found = Array.from(best, ([at, s]) => ({ item: rows[at]!, s, lead: false }));
  return firstOf(found, count);
}

/** Each row once, with its lowest score. */
function merged<Row extends SearchRow>(lists: readonly ScoredRow<Row>[][]): ScoredRow<Row>[] {
  const best = new Map<Row, ScoredRow<Row>>();
  for (const row of lists.flat()) {
    const known = best.get(row.item);
    if (!known || row.s < known.s) best.set(row.item, row);
  }
  return [...best.values()];
}

/**
 * `slack` allows so many more typing errors. `isAddress`: a ski area leads also when it is only named after the
 * text, and numbers are read as they stand.
 */
export function rankScored<Row extends SearchRow>(
  rows: readonly Row[],
  query: string,
  limit = LIMIT,
  slack = 0,
  isAddress = false,
): ScoredRow<Row>[] {
  const text = normalizeSearchText(query);
  if (text.length < SHORTEST) return [];
  const variants = searchVariants(text);
  const spellings = isAddress ? variants : spellingsOf(text);
  const plain = findPlain(rows, variants, spellings, isAddress, limit);
  const ofKind = merged(spellings.map((form) => findOfKind(rows, form)));
  const isOfKind = new Set(ofKind.map(({ item }) => item));
  const others = plain.filter(({ item }) => !isOfKind.has(item));
  // Who types a whole name means that, whatever kind one of its words would say.
  const isNamed = ofKind.length > 0;
  const led = others.map((row) =>
    isNamed && row.s === MATCH.whole ? { ...row, lead: true } : row,
  );
  const found = firstOf([...ofKind, ...led], limit);
  if (found.length) return found;
  const loose = merged([
    ...variants.map((form) => findWithoutSmall(rows, form)),
    ...spellings.map((form) => findOfKind(rows, form, true)),
  ]);
  if (loose.length || slack === NO_TYPOS) return firstOf(loose, limit);
  return findWithTypos(rows, variants, slack, limit);
}

export const rankPlaces = <Row extends SearchRow>(
  rows: readonly Row[],
  query: string,
  limit = LIMIT,
): Row[] => rankScored(rows, query, limit).map(({ item }) => item);

/**
 * The range's own rows, and those of the others, each range ranked by itself. The search box goes by `rankBlocks`
 * instead.
 */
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

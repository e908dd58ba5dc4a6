// The one order of search results, and of namesakes that an address may mean.
import type { SearchRow } from './row-texts.ts';

export interface ScoredRow<Row extends SearchRow = SearchRow> {
  readonly item: Row;
  /** How well the text matches, by `MATCH`: lower is better. */
  readonly s: number;
  /** The ski area that the text names. */
  readonly lead: boolean;
}

const KIND_ORDER: Readonly<Record<string, number>> = {
  ski: 0,
  peak: 1,
  summit: 1,
  town: 2,
  village: 2,
  area: 2,
  hut: 3,
  glacier: 4,
  valley: 5,
  pass: 6,
  lake: 7,
  place: 8,
};

/** Metres of prominence that a peak of a tier typically has. */
const TIER_SCORE = [0, 1700, 370, 230, 150];
/** Scores within one of these are equally good: what the rows are decides. */
export const BAND = 5;

/** Made with the first search: the page starts sooner without it. */
let german: Intl.Collator | undefined;

export const kindRank = (kind: string): number => KIND_ORDER[kind] ?? 9;

/** In metres; isolation and height count as some. */
function prominence({ prom = 0, iso_km = 0, ele = 0, tier }: SearchRow): number {
  if (prom || iso_km || ele) return prom + 60 * iso_km + 0.12 * Math.max(0, ele - 1500);
  return TIER_SCORE[tier ?? -1] ?? 100;
}

export function compareNames(a: SearchRow, b: SearchRow): number {
  german ??= new Intl.Collator('de');
  return german.compare(a.name, b.name);
}

/** Negative when `a` comes first: a closer match beats a more important kind. */
function rankCompare(a: ScoredRow, b: ScoredRow): number {
  const one = a.item;
  const other = b.item;
  return (
    Number(b.lead) - Number(a.lead) ||
    Math.floor(a.s / BAND) - Math.floor(b.s / BAND) ||
    kindRank(one.kind) - kindRank(other.kind) ||
    (one.kind === 'peak' && other.kind === 'peak' ? prominence(other) - prominence(one) : 0) ||
    (one.tier ?? 3) - (other.tier ?? 3) ||
    (other.ele ?? 0) - (one.ele ?? 0) ||
    a.s - b.s ||
    compareNames(one, other)
  );
}

/** The first `count` in order; equal ones keep theirs. */
export function firstOf<Row extends ScoredRow>(rows: Iterable<Row>, count: number): Row[] {
  const first: Row[] = [];
  for (const row of rows) {
    if (first.length === count && !(rankCompare(row, first[count - 1]!) < 0)) continue;
    let at = first.length;
    while (at > 0 && rankCompare(row, first[at - 1]!) < 0) at--;
    first.splice(at, 0, row);
    if (first.length > count) first.pop();
  }
  return first;
}

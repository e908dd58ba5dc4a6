// The orders in which tours are listed. Pure.

import { greatCircleM } from '../../geo/great-circle.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { aspectScore, petalWeights } from './aspects.ts';
import type { AspectStates } from './finder-filter.ts';
import type { FinderTour } from './finder-tour.ts';
import { newSnowCm } from './new-snow.ts';
import { isUncheckedHigh, mayPropose, rankedScore, type TourDayAnswer } from './tour-day.ts';
import { FLAG } from './tour-kinds.ts';

/** As they are offered, with their English names. */
export const GRAPH_SORTS = {
  best: 'Best conditions',
  aspect: 'Best aspect match',
  fun: 'Most skiing',
  effort: 'Least effort',
  powder: 'Most new snow',
  asc: 'Most climbing',
  near: 'Nearest',
  car: 'Shortest drive',
  transit: 'Shortest by bus & train',
} as const;

export type SortMode = keyof typeof GRAPH_SORTS;

export interface OrderContext {
  /** `i`: the tour's place among those that are to be sorted. */
  readonly day?: (tour: FinderTour, i: number) => TourDayAnswer;
  /** The danger that the bulletins have for it by now; 0 for not known. */
  readonly level?: (tour: FinderTour) => number;
  /** Where the reader is. */
  readonly from?: LonLat | null;
  /** Minutes to the start. */
  readonly travel?: (tour: FinderTour) => number | null | undefined;
  readonly rose?: AspectStates;
}

/** Smaller goes first. */
type Key = (tour: FinderTour, day: TourDayAnswer, score: number) => number;

const LAST = 1e9;
const FRAGMENT = 100;

export const km = (lon1: number, lat1: number, lon2: number, lat2: number): number =>
  greatCircleM(lon1, lat1, lon2, lat2) / 1000;

function bitCount(mask: number): number {
  let count = 0;
  for (let left = mask; left; left &= left - 1) count++;
  return count;
}

/** Where the day says nothing: whole tours before fragments, then the better known. Lower goes first. */
function staticRank({ s, asc, len, flags, name }: FinderTour): number {
  const isWhole = (asc ?? 0) >= 250 && (len ?? 0) >= 400;
  const isDescribed = typeof flags === 'number' && (flags & FLAG.text) > 0;
  return (isWhole ? 0 : FRAGMENT) - bitCount(s || 1) - (isDescribed ? 2 : 0) - (name ? 1 : 0);
}

const byTitle = (a: FinderTour, b: FinderTour) =>
  Number(a.title > b.title) - Number(a.title < b.title);

/**
 * The parts of every order, whatever the reader asks for first: tours that may be proposed for the day, then all others,
 * and in the end those that were taken off for their danger, or that nobody has checked against a high one.
 */
function partOf(day: TourDayAnswer, level?: number): number {
  if (mayPropose(day, level)) return 0;
  return day?.why === 'avalanche' || isUncheckedHigh(day, level) ? 2 : 1;
}

/**
 * What each tour is sorted by is worked out once, into lists of plain numbers: a record for each would cost more.
 */
function sortBy(
  tours: readonly FinderTour[],
  { day, level }: OrderContext,
  keyOf: Key,
): FinderTour[] {
  const parts = new Uint8Array(tours.length);
  const keys = new Float64Array(tours.length);
  const scores = new Float64Array(tours.length);
  const ranks = new Float64Array(tours.length);
  const order = new Uint32Array(tours.length);
  tours.forEach((tour, i) => {
    const record = day?.(tour, i);
    const now = level?.(tour);
    const score = record ? rankedScore(record, now) : -LAST;
    parts[i] = partOf(record, now);
    keys[i] = keyOf(tour, record, score);
    scores[i] = score;
    ranks[i] = staticRank(tour);
    order[i] = i;
  });
  order.sort(
    (a, b) =>
      parts[a]! - parts[b]! ||
      keys[a]! - keys[b]! ||
      scores[b]! - scores[a]! ||
      ranks[a]! - ranks[b]! ||
      byTitle(tours[a]!, tours[b]!),
  );
  return Array.from(order, (i) => tours[i]!);
}

function powderKey(day: TourDayAnswer): number {
  if (!day) return LAST;
  return -(10 * (newSnowCm(day) ?? 0) + (day.new1 ?? 0));
}

export function sortGraph(
  tours: readonly FinderTour[],
  mode: SortMode,
  context: OrderContext = {},
): FinderTour[] {
  const { rose = [], from, travel } = context;
  const weights = petalWeights(rose);
  const travelKey: Key = (tour) => travel?.(tour) ?? LAST;
  const keys: Readonly<Record<SortMode, Key>> = {
    best: (_tour, _day, score) => -score,
    powder: (_, day) => powderKey(day),
    aspect: ({ fun_asp }) => -(aspectScore(fun_asp, rose, weights) ?? -1),
    fun: ({ fun_m }) => -(fun_m ?? -1),
    effort: ({ effort_h }) => effort_h ?? LAST,
    asc: ({ asc }) => -(asc ?? 0),
    near: ({ lon, lat }) => (from ? km(from[0], from[1], lon, lat) : 0),
    car: travelKey,
    transit: travelKey,
  };
  return sortBy(tours, context, keys[mode]);
}

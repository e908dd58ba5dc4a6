// Whether it matters for which half of the day a danger is told. Legend, cards, tours and the editor all ask here, and
// name the half wherever it does: the same level all day may stand for other slopes in the afternoon.
import type { AvalancheDayFile } from '../day-file.ts';
import { otherHalf, periodKey } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import type { DayHalf, Period } from '../selected-state.ts';
import { ratingsIn } from './half-ratings.ts';

interface ShownHalf {
  readonly period: Period;
  readonly daily: AvalancheDayFile | null;
}

/** In any of the regions. `other` is what speaks for the half that is not shown: null where nobody does. */
export function halvesDiffer(
  { period, daily }: ShownHalf,
  other: DayHalf | null,
  regionIds: Iterable<string>,
): boolean {
  return [...regionIds].some(
    (id) => given(daily, id, period) !== given(other?.daily, id, otherHalf(period)),
  );
}

/** All that a region's service gives for a half, but not whether it gives that for the half or for the day. */
function given(daily: AvalancheDayFile | null | undefined, id: string, half: Period): string {
  const bulletin = ratingBulletin(daily, id);
  if (!bulletin) return '';
  const ratings = ratingsIn(bulletin, periodKey(half));
  return JSON.stringify(ratings, (key, value) => (key === 'per' ? undefined : value));
}

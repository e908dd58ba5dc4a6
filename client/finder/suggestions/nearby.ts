// Which tours are suggested for a view, and when it has moved on far enough for others. Pure.
import { greatCircleM } from '../../geo/great-circle.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { DayTable } from '../core/day-records.ts';
import { dangerText } from '../core/day-texts.ts';
import { nearestFirst, type SharedTour, type SharedTourNear } from '../core/shared-tours.ts';
import { mayPropose, rankedScore, type TourDayRecord } from '../core/tour-day.ts';
import type { GraphTourRow } from '../places/graph-rows.ts';

export const RADIUS_KM = 30;
const MOVED_KM = 3;

const kmBetween = ([lon, lat]: LonLat, to: LonLat) => greatCircleM(lon, lat, ...to) / 1000;

export const nearTours = (tours: readonly GraphTourRow[], at: LonLat): readonly GraphTourRow[] =>
  tours.filter(({ lon, lat }) => kmBetween(at, [lon, lat]) <= RADIUS_KM);

export interface ProposedTour extends GraphTourRow {
  /** What it is ranked by; null for a tour that nobody scored. */
  readonly score: number | null;
  readonly day: TourDayRecord;
}

/** Of some tours, those that may be proposed for a day and take no longer. */
export const proposedTours = (
  tours: readonly GraphTourRow[],
  day: DayTable | null,
): ProposedTour[] =>
  tours.flatMap((tour) => {
    const record = day?.get(tour.id);
    const isProposed = record && mayPropose(record) && tour.shape !== 'multi_day';
    if (!isProposed) return [];
    return [{ ...tour, score: record.unscored ? null : rankedScore(record), day: record }];
  });

/** What a list of them tells of their day: as long as that stays, the list may stay as the reader has it. */
export const dayTold = (tours: readonly ProposedTour[]): string =>
  JSON.stringify(tours.map(({ id, score, day }) => [id, score, dangerText(day)]));

/** The nearest first. Those that lie nowhere come last. */
export const nearShared = (tours: readonly SharedTour[], at: LonLat): SharedTourNear[] =>
  nearestFirst(tours, at).filter(({ km }) => km === null || km <= RADIUS_KM);

/** A day, and where the map looks. */
export interface SuggestedView {
  readonly date: string;
  readonly at: LonLat;
}

/**
 * From which view the next move is measured, and whether the list is made anew for it. While it is held, the flight to
 * a picked tour leaves it alone.
 */
export function followView(
  last: SuggestedView | null,
  now: SuggestedView,
  isHeld: boolean,
): { readonly view: SuggestedView; readonly isNew: boolean } {
  if (last?.date !== now.date) return { view: now, isNew: true };
  if (isHeld) return { view: now, isNew: false };
  const isNew = kmBetween(last.at, now.at) >= MOVED_KM;
  return { view: isNew ? now : last, isNew };
}

// Which tours are suggested for a view, and when it has moved on far enough for others. Pure.
import { greatCircleM } from '../../geo/great-circle.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { DayTable } from '../core/day-records.ts';
import { toldScore } from '../core/day-texts.ts';
import { nearestFirst, type SharedTour, type SharedTourNear } from '../core/shared-tours.ts';
import { lacksCheck, type TourDayRecord } from '../core/tour-day.ts';
import type { GraphTourRow } from '../places/graph-rows.ts';

export const RADIUS_KM = 30;
const MOVED_KM = 3;

const kmBetween = ([lon, lat]: LonLat, to: LonLat) => greatCircleM(lon, lat, ...to) / 1000;

export interface NearTour extends GraphTourRow {
  /** The day's; null for a tour that nobody scored, or in high danger that nobody has checked it against. */
  readonly score: number | null;
  /** Null for a tour that the day doesn't know. */
  readonly day: TourDayRecord | null;
}

/**
 * Without those that the check against the avalanche bulletin took off the day's list. A list of the others alone does
 * not tell why one is missing: those that the day says nothing of stand in only where it says nothing of any.
 */
export function nearTours(
  tours: readonly GraphTourRow[],
  day: DayTable | null,
  at: LonLat,
  /** The day's tours were compared with the avalanche danger. */
  isChecked: boolean,
): NearTour[] {
  const near = tours.flatMap((tour) => {
    const isNear = kmBetween(at, [tour.lon, tour.lat]) <= RADIUS_KM;
    const record = day?.get(tour.id) ?? null;
    if (!isNear || record?.why === 'avalanche') return [];
    const score = record && !lacksCheck(0, record, isChecked) ? toldScore(record) : null;
    return [{ score, day: record, ...tour }];
  });
  const told = near.filter(({ id }) => day?.has(id));
  return told.length ? told : near;
}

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

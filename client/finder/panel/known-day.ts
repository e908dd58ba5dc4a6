// What the rankings know of a day, as far as it concerns the tours that the reader looks through. Newer and older tours
// each have a ranking of their own, and either may be missing, late or without a check. Pure.
import { checkOf } from '../core/day-check.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { type TourDayAnswer, wasChecked } from '../core/tour-day.ts';
import type { DayIndex } from '../core/tour-days.ts';
import type { FinderParts } from './finder-parts.ts';

export interface KnownDay {
  /** YYYY-MM-DD. */
  readonly date: string | null;
  /** There is a ranking for some of the tours, though it may lack them. */
  readonly isRanked: boolean;
  /** Some of them were held against the avalanche danger. Also where there are none. */
  readonly isChecked: boolean;
  /** More may be known of them, but could not be read. */
  readonly isCut: boolean;
  /** What the day's check went by, be it for other tours than these; null where that is not published. */
  readonly index: DayIndex | null;
}

export const NO_DAY: KnownDay = {
  date: null,
  isRanked: false,
  isChecked: true,
  isCut: false,
  index: null,
};

type Rankings = Pick<FinderParts, 'day' | 'graphDay'>;

/** What shows of the day while thousands of tours are looked through: nobody looks at them once more for it. */
export class SeenDay {
  #hasNewer = false;
  #hasOlder = false;
  #isRanked = false;
  #isChecked = false;

  /** `record`: what that day has for the tour. */
  see({ graph }: FinderTour, record: TourDayAnswer): void {
    if (graph) this.#hasNewer = true;
    else this.#hasOlder = true;
    if (record !== undefined) this.#isRanked = true;
    if (record && !this.#isChecked) this.#isChecked = wasChecked(record);
  }

  get isEmpty(): boolean {
    return !this.#hasNewer && !this.#hasOlder;
  }

  known(date: string | null, { day, graphDay }: Rankings): KnownDay {
    const isChecked = this.isEmpty || this.#isChecked;
    if (date === null) return { ...NO_DAY, isChecked };
    const own = [
      ...(this.#hasNewer || this.isEmpty ? [graphDay] : []),
      ...(this.#hasOlder ? [day] : []),
    ];
    const indexes = own.map((ranking) => ranking.index(date));
    const index = indexes.find(checkOf) ?? indexes.find(Boolean) ?? null;
    return {
      date,
      isRanked: index !== null || this.#isRanked,
      isChecked,
      isCut: own.some((ranking) => ranking.hasFailed(date)),
      index,
    };
  }
}

// Keeps the list of tours in step with the question, the place and the day. Only the newest question is answered.
import { innsbruckToday } from '../../core/days/dates.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { objectionText } from '../core/day-texts.ts';
import { atItsBest, filterGraph, lacksSnow } from '../core/filters.ts';
import type { FinderFilter, Surroundings } from '../core/finder-filter.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { groupGraph, type TourGroup } from '../core/groups.ts';
import { sortGraph } from '../core/order.ts';
import {
  type DangerNow,
  isRaisedTo,
  isUncheckedHigh,
  mayPropose,
  type TourDayAnswer,
  withDanger,
} from '../core/tour-day.ts';
import type { FinderFilterState } from './filter-state.ts';
import type { FinderParts } from './finder-parts.ts';
import { type KnownDay, NO_DAY, SeenDay } from './known-day.ts';
import { middleOf, nextOutside, questionOf, type Search, scopeOf, searchOf } from './question.ts';
import type { TourTables } from './tour-tables.ts';

export interface Found {
  /** Those of the place and the text, before the filters. */
  readonly scoped: readonly FinderTour[];
  readonly tours: readonly FinderTour[];
  readonly groups: readonly TourGroup[];
  /** Nothing of that name lay near, so all tours were searched. */
  readonly isWidened: boolean;
  /** The middle of where the reader looks; null where that is everywhere. */
  readonly around: LonLat | null;
  /** It is what the map shows. */
  readonly isOnScreen: boolean;
  /** Where the screen has no tour that answers: how far from its middle the next one lies. */
  readonly nextKm: number | null;
  /** How many more there are that only the day's avalanche check hides. */
  readonly unsafe: number;
  /** And how many that are hidden because nobody knows the snow that the filters ask for. */
  readonly unknownSnow: number;
  /** How many of the tours were checked against a lower danger than the bulletins have by now. */
  readonly raised: number;
  /** How many come last, since nobody has checked them against a high danger. */
  readonly unchecked: number;
  readonly day: KnownDay;
}

export interface Question {
  readonly state: FinderFilterState;
  readonly search: Search;
  readonly me: LonLat | null;
  minutesTo(tour: FinderTour): number | null;
}

export interface TourSearch {
  /** Null before they are loaded. */
  readonly loaded: readonly FinderTour[] | null;
  readonly found: Found;
  /** Resolves to whether the answer is the newest: any other is dropped. */
  ask(question: Question): Promise<boolean>;
  /** Reads the tables that could not be read before. */
  reload(): Promise<void>;
  /** Whatever is under way is nobody's any more. */
  drop(): void;
  dayOf(tour: FinderTour): TourDayAnswer;
  /** Why a tour of the list stands behind those that may be proposed; empty for one of these. */
  objectionTo(tour: FinderTour, avy: FinderFilterState['avy']): string;
}

const NOTHING: Found = {
  scoped: [],
  tours: [],
  groups: [],
  isWidened: false,
  around: null,
  isOnScreen: false,
  nextKm: null,
  unsafe: 0,
  unknownSnow: 0,
  raised: 0,
  unchecked: 0,
  day: NO_DAY,
};

interface Parts extends Pick<FinderParts, 'date' | 'day' | 'graphDay' | 'runtime'> {
  view(): Surroundings | null;
}

export function createTourSearch(
  parts: Parts,
  tables: TourTables,
  dangerNow: (tour: FinderTour) => DangerNow,
): TourSearch {
  const { day, graphDay, runtime } = parts;
  const levelOf = (tour: FinderTour) => dangerNow(tour).level;
  let loaded: readonly FinderTour[] | null = null;
  let found = NOTHING;
  /** Of the newest question. */
  let turn = 0;
  /** Most questions change a filter alone: then what the place and the text leave is known. */
  let last: { readonly asked: string; readonly of: unknown; readonly scoped: Scoped } | null = null;

  interface Scoped {
    readonly tours: readonly FinderTour[];
    readonly isWidened: boolean;
  }

  /** What the ranking has of the shown day by now, to be asked of many tours at once. */
  function recordReader(): (tour: FinderTour) => TourDayAnswer {
    const date = parts.date();
    if (!date) return () => undefined;
    const ofGraph = graphDay.on(date);
    return (tour) => {
      const { r, id, lon, lat } = tour;
      return tour.graph ? ofGraph(tour) : day.get(date, r, id, lon, lat);
    };
  }

  function inScope(tours: readonly FinderTour[], asked: FinderFilter): Scoped {
    const key = JSON.stringify(asked);
    if (last?.asked === key && last.of === tours) return last.scoped;
    const near = filterGraph(tours, asked);
    const isNarrow = asked.near ?? asked.seen;
    const anywhere =
      near.length || !asked.text || !isNarrow
        ? []
        : filterGraph(tours, { ...asked, near: null, seen: null });
    const scoped = { tours: near.length ? near : anywhere, isWidened: anywhere.length > 0 };
    last = { asked: key, of: tours, scoped };
    return scoped;
  }

  async function loadDay(date: string, tours: readonly FinderTour[], isStale: () => boolean) {
    await graphDay.load(date, [...new Set(tours.map(({ region }) => region))]);
    const older = tours.filter(({ graph }) => !graph);
    if (isStale() || !older.length) return;
    const ranked = await day.load(date);
    if (isStale() || !ranked || ranked.all) return;
    await day.needTiles(date, older);
  }

  return {
    get loaded() {
      return loaded;
    },
    get found() {
      return found;
    },
    dayOf: (tour) => withDanger(recordReader()(tour), dangerNow(tour)),

    objectionTo: (tour, avy) =>
      objectionText(recordReader()(tour), levelOf(tour), {
        date: parts.date(),
        isWarned: avy === 'warn',
        isRanked: found.day.isRanked && !found.day.isCut,
      }),

    drop: () => {
      turn++;
    },

    async reload() {
      loaded = await tables.load();
    },

    async ask({ state, search, me, minutesTo }) {
      const mine = ++turn;
      const isStale = () => mine !== turn;
      loaded ??= await tables.load();
      if (isStale()) return false;

      const view = parts.view();
      const scope = scopeOf(state, search.place, { me, view });
      const scoped = inScope(loaded, searchOf(scope, search.text));
      const date = parts.date();
      if (date) await loadDay(date, scoped.tours, isStale);
      if (isStale()) return false;

      const today = innsbruckToday(runtime.nowMs());
      const question = { ...questionOf(state), traverses: true };
      const dayOf = recordReader();
      const flagged: FinderTour[] = [];
      const untold: FinderTour[] = [];
      const seenDay = new SeenDay();
      const see = (tour: FinderTour) => {
        const record = dayOf(tour);
        seenDay.see(tour, record);
        if (record?.why === 'avalanche') flagged.push(tour);
        if (lacksSnow(record, question)) untold.push(tour);
        return record;
      };
      /** Of the tours that pass. */
      const records: TourDayAnswer[] = [];
      const passing = filterGraph(scoped.tours, question, see, today, (record) =>
        records.push(record),
      );
      let raised = 0;
      let unchecked = 0;
      for (const [i, tour] of passing.entries()) {
        const level = levelOf(tour);
        if (isRaisedTo(level, records[i])) raised++;
        if (isUncheckedHigh(records[i], level)) unchecked++;
      }
      // Where the filters leave none to look at, all of the place tell.
      if (seenDay.isEmpty) for (const tour of scoped.tours) seenDay.see(tour, dayOf(tour));
      const unsafe =
        state.avy === 'pass' ? filterGraph(flagged, { ...question, avy: 'all' }, dayOf, today) : [];
      const atBest = filterGraph(untold, question, (tour) => atItsBest(dayOf(tour)), today);
      const around = middleOf(scope, loaded);
      const from: LonLat | null = me ?? around ?? (view && [view.lon, view.lat]);
      const tours = sortGraph(passing, state.sort, {
        day: (_, i) => records[i],
        level: levelOf,
        from,
        travel: minutesTo,
        rose: state.rose,
      });
      const { seen } = scope;
      const isEmpty = !tours.length && !search.text;
      const beyond =
        seen && isEmpty ? filterGraph(loaded, { ...question, traverses: false }, dayOf, today) : [];
      found = {
        scoped: scoped.tours,
        isWidened: scoped.isWidened,
        tours,
        around,
        isOnScreen: Boolean(seen),
        nextKm: seen ? nextOutside(seen, beyond) : null,
        groups: groupGraph(tours, state.group, (tour) => mayPropose(dayOf(tour), levelOf(tour))),
        unsafe: unsafe.length,
        unknownSnow: atBest.length,
        raised,
        unchecked,
        // Judged before the day hides any: a list that its check has emptied was checked.
        day: seenDay.known(date, parts),
      };
      return true;
    },
  };
}

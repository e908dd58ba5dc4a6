// How long it takes from where the reader is to each tour's start, by car or by bus and train. Asked for only when
// the reader wants it: the position goes to an outside service.
import { innsbruckToday } from '../../core/days/dates.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { number, t } from '../../core/language/i18n.ts';
import { readServices } from '../../core/services.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { CAR_BATCH, type CarTime, carTimes } from '../../tour/travel/by-car.ts';
import {
  departure,
  STOP_KM,
  type StopGrid,
  TRANSIT_MAX_MIN,
  transitReach,
  transitTo,
} from '../../tour/travel/by-transit.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { km } from '../core/order.ts';
import { awayText, fmtDur } from '../core/texts.ts';

export type TravelMode = 'car' | 'transit';

/** Times hold for whoever has moved less. */
const SAME_PLACE_KM = 0.5;
const SAME_TIME_MS = 3_600_000;

const SERVICE = { car: 'driving', transit: 'transit' } as const;
const TIP = {
  car: 'Driving time from your position to each start. Sends your position to the OSRM demo router',
  transit:
    'Bus and train time from your position to the stop nearest each start, plus the walk. Sends your position to Transitous',
} as const;
const NO_POSITION = 'Your position is not available, so there is no travel time.';
const NO_ANSWER = 'The router did not answer. Try again in a moment.';

/** What a travel button says of itself; null where this site has no such service. */
export function travelTip(mode: TravelMode): string | null {
  const service = readServices()[SERVICE[mode]];
  return service ? `${t(TIP[mode])} (${new URL(service, document.baseURI).host}).` : null;
}

export interface TravelParts {
  /** Without asking the reader. */
  position(): LonLat | null;
  /** Null when the device does not tell. */
  askPosition(): Promise<LonLat | null>;
  /** The shown day, YYYY-MM-DD. */
  day(): string | null;
  /** Those of the list, in its order. */
  tours(): Iterable<FinderTour>;
  /** What the list is sorted by; the key of a travel order is its mode. */
  readonly order: { sort: string };
  /** Buttons and notes have changed, and the list may have. */
  painted(): void;
  refresh(): void;
  readonly nowMs: () => number;
  /** Stand in for the services. */
  readonly services?: { carTimes: typeof carTimes; transitReach: typeof transitReach };
}

export interface Travel {
  /** The times that the list shows. */
  readonly mode: TravelMode | '';
  readonly asking: TravelMode | '';
  /** In the reader's language, as is whatever else the panel puts there. */
  note: string;
  ask(mode: TravelMode): Promise<void>;
  /** A travel button was pressed: that of the mode on show switches it off, once the list has its times. */
  press(mode: TravelMode): void;
  /** Whether a choice of the order is settled; if not, times are on their way and the list follows them. */
  sortBy(sort: string): boolean;
  /** The panel opens anew, or another day has come: times from elsewhere, or for another time, are nobody's. */
  reopen(): void;
  /** For the order; null for none. */
  minutes(tour: FinderTour): number | null;
  /** How far away its start is, and how long that takes. */
  words(tour: FinderTour, from: LonLat | null): string;
}

/** Tours from one area share a time; any other has its own. */
const startKey = ({ r, area, lon, lat }: FinderTour): string =>
  area && area !== `${r}0` ? `${r}|${area}` : `${lon},${lat}`;

/** Nobody walks from a stop to the top of a lift, and the way there by lift is not known. */
const isWalkedTo = (tour: FinderTour) => tour.start_kind !== 'lift_top';

const isMode = (sort: string): sort is TravelMode => sort === 'car' || sort === 'transit';

/** Near enough for one answer to hold for both. */
export const isNear = (a: LonLat, b: LonLat) => km(...a, ...b) <= SAME_PLACE_KM;

export function createTravel(parts: TravelParts): Travel {
  const { order, services = { carTimes, transitReach } } = parts;
  let driving: { readonly from: LonLat; readonly times: Map<string, CarTime | null> } | null = null;
  let reach: {
    readonly from: LonLat;
    readonly day: string;
    readonly leaves: Date;
    readonly stops: StopGrid;
    /** Of each tour that was asked for: every change of a filter asks for all of them. */
    readonly minutes: Map<FinderTour, number | null>;
  } | null = null;
  let mode: Travel['mode'] = '';
  let asking: Travel['asking'] = '';
  /** Of the newest question, and of whatever ended it. */
  let turn = 0;

  const dayNow = () => parts.day() ?? innsbruckToday(parts.nowMs());

  const leaveAt = () => departure(dayNow(), new Date(siteMs(parts.nowMs())));

  /** By noon the first bus of the morning takes nobody along. */
  const isInTime = () =>
    reach?.day === dayNow() && leaveAt().getTime() - reach.leaves.getTime() < SAME_TIME_MS;

  async function askTransit(from: LonLat): Promise<string> {
    if (!reach || !isInTime() || !isNear(reach.from, from)) {
      const [day, leaves, asked] = [dayNow(), leaveAt(), turn];
      reach = null; // the list may be drawn meanwhile
      const stops = await services.transitReach(from, leaves);
      if (asked !== turn) return ''; // the newer question may have its answer already
      reach = { from, day, leaves, stops, minutes: new Map() };
    }
    return [
      t(
        'Bus and train from your position: ride to the stop nearest each start (within {km} km) plus the walk.',
        { km: STOP_KM },
      ),
      number(reach.stops.n),
      t('stops reachable in {h} h.', { h: TRANSIT_MAX_MIN / 60 }),
      t('Timetables: Transitous.'),
    ].join(' ');
  }

  /** The list has changed since: some of its first starts have no answer yet, not even that there is no road. */
  function hasNewStarts(): boolean {
    const first = new Set<string>();
    for (const tour of parts.tours()) {
      const key = startKey(tour);
      if (!driving?.times.has(key)) return true;
      if (first.add(key).size === CAR_BATCH) break;
    }
    return false;
  }

  async function askCar(from: LonLat): Promise<string> {
    if (!driving || !isNear(driving.from, from)) driving = { from, times: new Map() };
    const { times } = driving;
    const starts = new Map<string, LonLat>();
    for (const tour of parts.tours()) {
      const key = startKey(tour);
      if (!times.has(key) && !starts.has(key)) starts.set(key, [tour.lon, tour.lat]);
      if (starts.size === CAR_BATCH) break;
    }
    if (starts.size) {
      const answers = await services.carTimes(from, [...starts.values()]);
      [...starts.keys()].forEach((key, i) => {
        times.set(key, answers[i] ?? null);
      });
    }
    return t(
      'Driving time from your position to the road nearest each start, for the first {n} starts of the list (press again after changing it). Router: OSRM demo server, © OpenStreetMap contributors.',
      { n: CAR_BATCH },
    );
  }

  function transitMinutes(tour: FinderTour): number | null {
    if (!reach || !isWalkedTo(tour)) return null;
    const { minutes, stops } = reach;
    let min = minutes.get(tour);
    if (min === undefined) {
      min = transitTo(stops, tour.lon, tour.lat)?.min ?? null;
      minutes.set(tour, min);
    }
    return min;
  }

  function end(): void {
    turn++;
    if (isMode(order.sort)) order.sort = 'best';
    mode = '';
    asking = '';
  }

  const travel: Travel = {
    get mode() {
      return mode;
    },
    get asking() {
      return asking;
    },
    note: '',

    async ask(wanted) {
      const mine = ++turn;
      mode = wanted;
      asking = wanted;
      travel.note = '';
      parts.painted();
      let isPlaced = false;
      let note: string;
      try {
        const from = parts.position() ?? (await parts.askPosition());
        if (mine !== turn) return;
        isPlaced = from !== null;
        if (!from) throw new Error('no position');
        note = await (wanted === 'car' ? askCar(from) : askTransit(from));
        if (mine !== turn) return;
        if (isMode(order.sort)) order.sort = wanted;
      } catch (error) {
        if (mine !== turn) return;
        console.warn('tour travel time', error);
        if (isMode(order.sort)) order.sort = 'best';
        mode = '';
        note = t(isPlaced ? NO_ANSWER : NO_POSITION);
      }
      asking = '';
      travel.note = note;
      parts.refresh();
    },

    press(pressed) {
      if (pressed !== mode || (mode === 'car' && !asking && hasNewStarts())) {
        void travel.ask(pressed);
        return;
      }
      end();
      travel.note = '';
      parts.refresh();
    },

    sortBy(sort) {
      order.sort = sort;
      if (!isMode(sort) || sort === mode) return true;
      void travel.ask(sort);
      return false;
    },

    reopen() {
      travel.note = '';
      const from = parts.position();
      const held = mode === 'car' ? driving : reach;
      const isForNow = mode === 'car' || isInTime();
      if (mode && !(held && from && isNear(held.from, from) && isForNow)) end();
      if (isMode(order.sort) && order.sort !== mode) order.sort = 'best';
    },

    minutes(tour) {
      if (mode === 'car') return driving?.times.get(startKey(tour))?.min ?? null;
      return mode === 'transit' ? transitMinutes(tour) : null;
    },

    words(tour, from) {
      const awayKm = from ? km(...from, tour.lon, tour.lat) : Number.NaN;
      const min = travel.minutes(tour);
      const taking = mode === 'car' ? '{t} by car' : '{t} by bus & train';
      const isOutOfReach = mode === 'transit' && reach !== null && min === null && isWalkedTo(tour);
      return [
        Number.isFinite(awayKm) && awayText(awayKm),
        min !== null && t(taking, { t: fmtDur(min) }),
        isOutOfReach && t('no stop in reach'),
      ]
        .filter(Boolean)
        .join(' · ');
    },
  };
  return travel;
}

// Which tours answer the reader's question. A value that nobody knows hides a tour only where the question is about
// the day, or about something that the tour must have. Pure.
import { normalizeSearchText } from '../../core/search-text.ts';
import { findsWords } from '../../places/search/variants.ts';
import { aspectScore, hasChoice, petalWeights } from './aspects.ts';
import type {
  FinderFilter,
  FinderPlace,
  PlaceKind,
  ShapeChoice,
  Surroundings,
} from './finder-filter.ts';
import type { FinderTour, TourId } from './finder-tour.ts';
import { newSnowCm } from './new-snow.ts';
import { km } from './order.ts';
import type { TourDayAnswer, TourDayRecord } from './tour-day.ts';
import { hasTourPhotos, hasTourText, isHiddenTraverse, isLiftTour } from './tour-kinds.ts';

/** The choices of a tour's shape, with their English names. */
export const SHAPES: Readonly<Record<ShapeChoice, string>> = {
  out_back: 'Summit and back',
  traverse: 'Day traverse',
  loop: 'Loop',
};

/** The choice that a published shape falls under; others fall under none. */
const SHAPE_GROUP: Readonly<Record<string, ShapeChoice>> = {
  out_back: 'out_back',
  out_and_back: 'out_back',
  summit: 'out_back',
  traverse: 'traverse',
  day_traverse: 'traverse',
  loop: 'loop',
};

const DAY_MS = 86_400_000;
const RECENT_DAYS = 14;
/** Of a well-known tour; a quiet one has fewer of both. */
const CLASSIC_SOURCES = 2;
const CLASSIC_REPORTS = 5;

type Range = readonly [lo: number, hi: number];
type Value = number | null | undefined;
type Test = (tour: FinderTour) => boolean;

const isWithin = (value: Value, [lo, hi]: Range) => value == null || (value >= lo && value <= hi);

/** How much of the skiing lies between two heights, 0 to 1. Null where nobody knows at which heights it lies. */
export function bandShare(
  { fun_lo, fun_hi }: Pick<FinderTour, 'fun_lo' | 'fun_hi'>,
  lo: number,
  hi: number,
): number | null {
  if (fun_lo == null || fun_hi == null || fun_hi < fun_lo) return null;
  if (fun_hi === fun_lo) return fun_lo >= lo && fun_lo <= hi ? 1 : 0;
  return Math.max(0, Math.min(fun_hi, hi) - Math.max(fun_lo, lo)) / (fun_hi - fun_lo);
}

type Placed = Pick<FinderTour, PlaceKind | 'via'>;

/** The places of a kind where a tour starts, which it passes, or to which it leads. */
export const placesOf = (tour: Placed, kind: PlaceKind): readonly (TourId | null | undefined)[] =>
  kind === 'hut' ? [tour.hut, tour.dest, tour.start, ...tour.via] : [tour[kind]];

export const inPlace = (tour: Placed, { kind, id }: FinderPlace): boolean =>
  placesOf(tour, kind).includes(id);

function isRecent(last: string | null | undefined, today: string | undefined): boolean {
  return Boolean(last && today) && Date.parse(today!) - Date.parse(last!) <= RECENT_DAYS * DAY_MS;
}

const isAround = ({ lon, lat, km: radiusKm }: Surroundings, atLon: Value, atLat: Value) =>
  atLon != null && atLat != null && km(lon, lat, atLon, atLat) <= radiusKm;

/** Cheap ones that hide many go first. */
function* ownTests(filter: FinderFilter, today: string | undefined): Generator<Test> {
  const { near, seen, place, vert, band, rose, grade, effort, noFlat, smax, shape, access } =
    filter;
  if (!filter.traverses) yield (tour) => !isHiddenTraverse(tour);
  if (near) yield ({ lon, lat }) => isAround(near, lon, lat);
  if (seen) {
    yield ({ lon, lat, tlon, tlat }) => isAround(seen, lon, lat) || isAround(seen, tlon, tlat);
  }
  if (place) yield (tour) => inPlace(tour, place);
  if (vert) yield ({ asc }) => isWithin(asc, vert);
  if (band) yield (tour) => (bandShare(tour, band.lo, band.hi) ?? 1) >= band.min;
  if (rose && hasChoice(rose.states)) {
    const weights = petalWeights(rose.states);
    yield ({ fun_asp }) => (aspectScore(fun_asp, rose.states, weights) ?? 1) >= rose.min;
  }
  if (grade) yield ({ d }) => isWithin(d || null, grade);
  if (effort) yield ({ effort_h }) => isWithin(effort_h, effort);
  if (noFlat) yield ({ slog_km }) => (slog_km ?? 0) <= noFlat;
  if (filter.noBoot) yield ({ boot_m }) => (boot_m ?? 0) <= 0;
  // Asked for on dangerous days: unknown ground is not gentle.
  if (smax) yield (tour) => (tour.smax || Infinity) <= smax;
  if (shape?.size) {
    const isChosen = (word: string | undefined) => shape.has(word as ShapeChoice);
    yield (tour) => !tour.shape || isChosen(tour.shape) || isChosen(SHAPE_GROUP[tour.shape]);
  }
  if (access) yield (tour) => isLiftTour(tour) === (access === 'lift');
  if (filter.content?.has('text')) yield hasTourText;
  if (filter.content?.has('photos')) yield hasTourPhotos;
  if (filter.content?.has('reports')) yield ({ rep }) => (rep ?? 0) > 0;
  if (filter.content?.has('recent')) yield ({ last }) => isRecent(last, today);
  if (filter.classic === 'classic') {
    yield ({ nsrc, rep }) => (nsrc ?? 0) >= CLASSIC_SOURCES && (rep ?? 0) >= CLASSIC_REPORTS;
  }
  if (filter.classic === 'quiet') {
    yield ({ nsrc, rep }) => (nsrc ?? 0) < CLASSIC_SOURCES && (rep ?? 0) < CLASSIC_REPORTS;
  }
  const text = normalizeSearchText(filter.text);
  if (text) {
    const finds = findsWords(text);
    yield ({ terms }) => finds(terms);
  }
}

function dayPasses(day: TourDayAnswer, filter: FinderFilter): boolean {
  const { avy = 'pass', newSnow = 0, carryMax } = filter;
  if (avy === 'pass' && day && !day.listed && day.why === 'avalanche') return false;
  if (newSnow > 0 && (newSnowCm(day) ?? 0) < newSnow) return false;
  return !Number.isFinite(carryMax) || (day?.carry ?? Infinity) <= carryMax!;
}

/** The filters ask for snow that nobody knows. */
export const lacksSnow = (day: TourDayAnswer, filter: FinderFilter): boolean =>
  ((filter.newSnow ?? 0) > 0 && newSnowCm(day) === null) ||
  (filter.carryMax != null && day?.carry == null);

const NO_RECORD: TourDayRecord = { score: 0, listed: true, why: '', src: 'none' };

/** With the best snow where nobody knows it: then no filter hides a tour for that alone. */
export const atItsBest = (day: TourDayAnswer): TourDayRecord => ({
  ...(day ?? NO_RECORD),
  new3: newSnowCm(day) ?? Number.POSITIVE_INFINITY,
  carry: day?.carry ?? 0,
});

/**
 * `today`: YYYY-MM-DD. The shown day is asked only for tours that pass all else; `passed` gets its answer for each that
 * is kept.
 */
export function filterGraph(
  tours: readonly FinderTour[],
  filter: FinderFilter,
  day?: (tour: FinderTour) => TourDayAnswer,
  today?: string,
  passed?: (record: TourDayAnswer) => void,
): FinderTour[] {
  const tests = [...ownTests(filter, today)];
  return tours.filter((tour) => {
    if (!tests.every((test) => test(tour))) return false;
    const record = day?.(tour);
    const isKept = dayPasses(record, filter);
    if (isKept) passed?.(record);
    return isKept;
  });
}

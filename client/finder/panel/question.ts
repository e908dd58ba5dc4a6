// What the filters and the place around which the reader looks ask of each tour. Pure.
import type { LonLat } from '../../geo/lon-lat.ts';
import { hasChoice } from '../core/aspects.ts';
import { inPlace } from '../core/filters.ts';
import type {
  AspectStates,
  FinderFilter,
  FinderPlace,
  Surroundings,
} from '../core/finder-filter.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { km } from '../core/order.ts';
import { DEF, type FinderFilterState, isSame, type Pair } from './filter-state.ts';

/** One that no tour needs to start from: those around it are listed. */
export interface MapPlace {
  readonly name: string;
  readonly lon: number;
  readonly lat: number;
}

/** What else narrows the list. It lasts as long as the page. */
export interface Search {
  text: string;
  place: FinderPlace | MapPlace | null;
}

export interface Whereabouts {
  readonly me: LonLat | null;
  readonly view: Surroundings | null;
}

export const isOfMap = (place: Search['place']): place is MapPlace =>
  place !== null && 'lon' in place;

export type Scope = Pick<FinderFilter, 'near' | 'seen' | 'place'>;

/** How far around the map's middle tours may lie on the screen, in kilometres. */
export const SEEN_KM = { least: 4, most: 150 } as const;
/** Kilometres of road and flat that nobody minds. */
const FLAT_KM = 3;

export function scopeOf(
  { scope, radius }: Pick<FinderFilterState, 'scope' | 'radius'>,
  place: Search['place'],
  { me, view }: Whereabouts,
): Scope {
  if (scope === 'place' && place) {
    return isOfMap(place) ? { near: { lon: place.lon, lat: place.lat, km: radius } } : { place };
  }
  if (scope === 'near' && me) return { near: { lon: me[0], lat: me[1], km: radius } };
  return scope === 'all' ? {} : { seen: view };
}

/** The middle of a scope; null where it has none. A place lies where its tours start, or lead to. */
export function middleOf(
  { near, seen, place }: Scope,
  tours: readonly FinderTour[],
): LonLat | null {
  const round = near ?? seen;
  if (round) return [round.lon, round.lat];
  const tour = place && tours.find((each) => inPlace(each, place));
  if (!tour) return null;
  const { dest, lon, lat, tlon, tlat } = tour;
  return dest === place.id && tlon != null && tlat != null ? [tlon, tlat] : [lon, lat];
}

/** Not at the very edge of what the map will show. */
const MARGIN = 1.1;

/** How many kilometres around its middle the screen should reach, to have the nearest of some tours on it. */
export function nextOutside(
  { lon, lat }: Surroundings,
  tours: readonly FinderTour[],
): number | null {
  const far = tours.map((tour) => {
    const startKm = km(lon, lat, tour.lon, tour.lat);
    const hasTop = tour.tlon != null && tour.tlat != null;
    return hasTop ? Math.min(startKm, km(lon, lat, tour.tlon, tour.tlat)) : startKm;
  });
  const next = MARGIN * far.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY);
  return next <= SEEN_KM.most ? next : null;
}

/** A search by name also finds the tours of several days. */
export const searchOf = (scope: Scope, text: string): FinderFilter => ({
  ...scope,
  text,
  traverses: text !== '',
  avy: 'all',
});

/** A thumb at the upper end of its scale sets no limit: some tours lie beyond. */
function chosen([lo, hi]: Pair, usual: Pair): Pair | undefined {
  if (isSame([lo, hi], usual)) return undefined;
  return [lo, hi === usual[1] ? Number.POSITIVE_INFINITY : hi];
}

/**
 * How much of a descent must face a chosen way. That one way is better than another concerns the order alone: here all
 * are fine ones, each of which counts half.
 */
const facing = (rose: AspectStates, share: number): NonNullable<FinderFilter['rose']> => ({
  states: rose.map((state) => (state ? 1 : 0)),
  min: share / 2,
});

/** What the filters ask, beside the place and the text. */
export function questionOf(state: FinderFilterState): FinderFilter {
  const { avy, newSnow, carryMax, smax, noBoot, access, classic, band, rose } = state;
  return {
    avy,
    newSnow,
    carryMax,
    smax,
    noBoot,
    access,
    classic,
    vert: chosen(state.vert, DEF.vert),
    grade: chosen(state.grade, DEF.grade),
    effort: chosen(state.effort, DEF.effort),
    band: band && { lo: band[0], hi: band[1], min: state.bandMin },
    rose: hasChoice(rose) ? facing(rose, state.roseMin) : null,
    noFlat: state.noFlat ? FLAT_KM : 0,
    shape: new Set(state.shape),
    content: new Set(state.content),
  };
}

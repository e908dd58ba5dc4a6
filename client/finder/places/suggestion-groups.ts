// Suggested tours stand in groups by where one sets out: a hut, a valley, a start area. Pure: the caller brings the
// tours with their scores, and translates.
import { greatCircleM } from '../../geo/great-circle.ts';
import type { GraphPlaceRow, GraphTourRow } from './graph-rows.ts';

export interface TourPhoto {
  readonly src?: string;
  readonly url?: string;
  readonly author?: string;
  readonly source?: string;
  readonly licence?: string;
}

export type SuggestedTour = Pick<
  GraphTourRow,
  'id' | 'name' | 'lon' | 'lat' | 'start' | 'area' | 'valley' | 'dest' | 'from'
> & {
  /** The day's; none for a tour that nobody scored. */
  readonly score?: number | null;
  readonly photo?: TourPhoto;
};

export interface GroupPlace
  extends Pick<GraphPlaceRow, 'id' | 'kind' | 'name' | 'wd' | 'lon' | 'lat'> {
  /** A valley that the network doesn't know. */
  readonly synthetic?: boolean;
}

export type GroupPlaces = ReadonlyMap<string, GroupPlace>;

/** From the range's place files. */
export interface Valley {
  readonly id?: string;
  readonly name?: string;
  readonly lon?: number;
  readonly lat?: number;
  readonly wd?: string;
}

type NamedValley = Required<Pick<Valley, 'name' | 'lon' | 'lat'>> & Valley;

const isNamed = (valley: Valley): valley is NamedValley =>
  Boolean(valley.name) && Number.isFinite(valley.lon) && Number.isFinite(valley.lat);

/** Farther off in either direction, no valley is near enough to be measured. */
const NEAR_LAT_DEG = 0.12;
const NEAR_LON_DEG = 0.18;

function nearestValley(
  { lon, lat }: Pick<SuggestedTour, 'lon' | 'lat'>,
  valleys: readonly NamedValley[],
  maxKm: number,
): NamedValley | null {
  let nearest: NamedValley | null = null;
  let leastM = 1000 * maxKm;
  for (const valley of valleys) {
    if (Math.abs(valley.lat - lat) > NEAR_LAT_DEG) continue;
    if (Math.abs(valley.lon - lon) > NEAR_LON_DEG) continue;
    const metres = greatCircleM(lon, lat, valley.lon, valley.lat);
    if (metres >= leastM) continue;
    leastM = metres;
    nearest = valley;
  }
  return nearest;
}

/** Tours that name no better place get the nearest valley, which the places then hold too. */
export function attachValleys<Tour extends SuggestedTour>(
  tours: readonly Tour[],
  places: GroupPlaces,
  valleys: readonly Valley[],
  { maxKm = 7 } = {},
): { readonly tours: readonly Tour[]; readonly places: GroupPlaces } {
  const named = valleys.filter(isNamed);
  if (!named.length || !tours.length) return { tours, places };
  const known = new Map(places);

  function attach(tour: Tour): Tour {
    const isPlaced =
      !Number.isFinite(tour.lon) ||
      !Number.isFinite(tour.lat) ||
      places.get(tour.start)?.kind === 'hut' ||
      places.has(tour.valley) ||
      Boolean(places.get(tour.area)?.name);
    const valley = isPlaced ? null : nearestValley(tour, named, maxKm);
    if (!valley) return tour;
    const { name, lon, lat, wd = '' } = valley;
    const id = valley.id || `valley:place:${name}`;
    if (!known.has(id)) known.set(id, { id, kind: 'valley', name, wd, lon, lat, synthetic: true });
    return { ...tour, valley: id };
  }

  return { tours: tours.map(attach), places: known };
}

export interface GroupIdentity {
  /** Its own among all groups. */
  readonly key: string;
  readonly kind: 'hut' | 'valley' | 'area' | 'start' | 'dest';
  readonly placeId?: string;
  readonly title: string;
  /** Of all tours whose places nobody has named. */
  readonly unnamed?: boolean;
}

export interface SuggestionGroup<Tour extends SuggestedTour = SuggestedTour> extends GroupIdentity {
  /** The best first. */
  readonly tours: readonly Tour[];
  readonly best: Tour;
  readonly count: number;
  /** Beside the best one. */
  readonly more: number;
  readonly shown: readonly Tour[];
}

function groupOf(
  { start, valley, area, from, dest }: SuggestedTour,
  places: GroupPlaces,
): GroupIdentity {
  const named = (
    kind: GroupIdentity['kind'],
    placeId: string,
    title = places.get(placeId)?.name,
  ) => ({
    key: `${kind}:${placeId}`,
    kind,
    placeId,
    title: title ?? '',
  });
  if (places.get(start)?.kind === 'hut') return named('hut', start);
  if (places.has(valley)) return named('valley', valley);
  if (places.has(area)) return named('area', area);
  const startName = places.get(start)?.name || from;
  if (startName) return named('start', start, startName);
  if (places.get(dest)?.name) return named('dest', dest);
  return { key: 'start:?unnamed', kind: 'start', title: '', unnamed: true };
}

const german = new Intl.Collator('de');
const scoreOf = ({ score }: SuggestedTour) =>
  Number.isFinite(score) ? (score as number) : Number.MIN_SAFE_INTEGER;

/** At most `n`, the one with the best tour first. */
export function groupSuggestions<Tour extends SuggestedTour>(
  tours: readonly Tour[],
  places: GroupPlaces,
  { n = 8, perGroup = 3 } = {},
): SuggestionGroup<Tour>[] {
  const groups = new Map<string, { readonly identity: GroupIdentity; readonly tours: Tour[] }>();
  for (const tour of tours) {
    const identity = groupOf(tour, places);
    const group = groups.get(identity.key) ?? { identity, tours: [] };
    group.tours.push(tour);
    groups.set(identity.key, group);
  }
  return [...groups.values()]
    .map(({ identity, tours: own }): SuggestionGroup<Tour> => {
      own.sort((a, b) => scoreOf(b) - scoreOf(a) || german.compare(a.name ?? '', b.name ?? ''));
      const [best] = own as [Tour, ...Tour[]];
      const count = own.length;
      return {
        ...identity,
        best,
        count,
        tours: own,
        more: count - 1,
        shown: own.slice(0, perGroup),
      };
    })
    .sort(
      (a, b) =>
        scoreOf(b.best) - scoreOf(a.best) || b.count - a.count || german.compare(a.title, b.title),
    )
    .slice(0, n);
}

export type GroupPicture =
  | { readonly type: 'wiki'; readonly wd: string }
  | { readonly type: 'tour'; readonly photo: TourPhoto };

/** The place's own in the encyclopedia, else one of its best tour. */
export function groupPicture(
  { placeId = '', best }: Pick<SuggestionGroup, 'placeId' | 'best'>,
  places: GroupPlaces,
): GroupPicture | null {
  const wd = places.get(placeId)?.wd ?? '';
  if (/^Q\d+$/.test(wd)) return { type: 'wiki', wd };
  return best.photo?.src || best.photo?.url ? { type: 'tour', photo: best.photo } : null;
}

const PATTERNS: Readonly<Record<GroupIdentity['kind'], string>> = {
  valley: 'In the {name}',
  hut: 'From the {name}',
  dest: 'To {name}',
  area: 'From {name}',
  start: 'From {name}',
};

/** The pattern is English, for the caller to translate and fill. */
export const groupHeading = ({
  kind,
  title,
  unnamed,
}: Pick<GroupIdentity, 'kind' | 'title' | 'unnamed'>): {
  readonly pattern: string;
  readonly name: string;
} => ({ pattern: unnamed ? 'From an unnamed start' : PATTERNS[kind], name: title });

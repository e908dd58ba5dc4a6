// Which named places lie close enough to a point to stand for it.
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM } from '../../route/line/distance.ts';
import { cleanName, type NamedPlace, placeLabel } from './labels.ts';
import type { NearPlace, TourEnd, TourObjective } from './title.ts';

/** Metres up to which each kind names an end of the route. */
const NEAR = { stop: 150, hut: 150, peak: 120, pass: 200, place: 800 };
/** Around the route's highest point; `ele` is how much heights may differ. */
const TOP = { peak: 250, pass: 300, ele: 150 };
/** For a route with nothing named at it. */
const AROUND = { place: 5000, valley: 6000, ski: 4000 };

/** A greater weight must lie nearer. */
const GROUPS = [
  { kinds: ['bus', 'train'], within: NEAR.stop, weight: 1 },
  { kinds: ['hut'], within: NEAR.hut, weight: 1 },
  { kinds: ['peak'], within: NEAR.peak, weight: 1 },
  { kinds: ['pass'], within: NEAR.pass, weight: 1.3 },
  { kinds: ['town', 'village'], within: NEAR.place, weight: 1.5 },
];
const RAD = Math.PI / 180;

export interface FoundPlace extends NamedPlace {
  /** Metres away. */
  readonly d: number;
}

/** Those with a name, the nearest first. */
export function nearby(
  places: readonly NamedPlace[],
  [lon, lat]: LonLat,
  maxM: number,
  kinds: readonly string[],
): FoundPlace[] {
  const tall = maxM / METRES_PER_DEGREE;
  const wide = tall / Math.max(0.2, Math.cos(lat * RAD));
  return places
    .filter(
      // A range has tens of thousands.
      (place) =>
        Math.abs(place.lat - lat) <= tall &&
        Math.abs(place.lon - lon) <= wide &&
        place.name &&
        kinds.includes(place.kind),
    )
    .map((place) => ({ ...place, d: distM(lon, lat, place.lon, place.lat) }))
    .filter(({ d }) => d <= maxM)
    .sort((a, b) => a.d - b.d);
}

export function objectNear(places: readonly NamedPlace[], at: LonLat): TourEnd | null {
  const found = GROUPS.flatMap(({ kinds, within, weight }) =>
    nearby(places, at, within, kinds)
      .slice(0, 2)
      .map((place) => ({ place, score: place.d * weight })),
  ).sort((a, b) => a.score - b.score);
  const [best] = found;
  return best ? { label: placeLabel(best.place), kind: best.place.kind, level: 2 } : null;
}

/** `h` is the route's own height there. */
export function topObjective(
  places: readonly NamedPlace[],
  at: LonLat,
  h: number,
): TourObjective | null {
  const agrees = ({ ele }: NamedPlace) =>
    !Number.isFinite(h) || !ele || !Number.isFinite(ele) || Math.abs(ele - h) <= TOP.ele;
  const place =
    nearby(places, at, TOP.peak, ['peak']).find(agrees) ??
    nearby(places, at, TOP.pass, ['pass']).find(agrees);
  return place ? { label: cleanName(place.name), kind: place.kind, via: 'place' } : null;
}

export function placeAround(places: readonly NamedPlace[], at: LonLat): NearPlace | null {
  const [place] = [
    ...nearby(places, at, AROUND.place, ['town', 'village']).slice(0, 1),
    ...nearby(places, at, AROUND.valley, ['valley']).slice(0, 1),
    ...nearby(places, at, AROUND.ski, ['ski']),
  ];
  return place ? { label: cleanName(place.name), kind: place.kind, d: place.d } : null;
}

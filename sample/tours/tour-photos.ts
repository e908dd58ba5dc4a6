// Pictures of the sample's tours, as the sites of two communities tell of them.
import { placeId } from './connections.ts';
import { tourNumber, type WalkedTour } from './tour-lines.ts';
import { MAPPED_TOURS, type TourPlace } from './tour-map.ts';
import { TOUR_NOTES } from './tour-texts.ts';

/** Of a day without snowfall. */
const MORNING_MS = Date.UTC(2026, 1, 17, 8);

interface PhotoRow {
  readonly kind: 'photo' | 'video';
  readonly src: 'camptocamp' | 'alpenvereinaktiv';
  readonly id: number;
  readonly title: string;
  readonly author: string;
  /** The first site's name of the picture's file, and the number of its page. */
  readonly name?: string;
  readonly imageId?: number;
  /** The second site has a page for each tour. */
  readonly tourId?: number;
}

const photoId = (tourId: number, i: number) => 10 * tourId + i;

/** What a picture shows, by its number: a morning from the top of its tour. */
export function photoView(id: number) {
  const [tourId, i] = [Math.floor(id / 10), id % 10];
  const tour = MAPPED_TOURS.find((_, at) => tourNumber(at) === tourId);
  if (!tour) return null;
  const { lon, lat } = tour.top;
  return { lon, lat, azDeg: (137 * id) % 360, atMs: MORNING_MS + 3_600_000 * i };
}

type Tour = Pick<WalkedTour, 'tour' | 'id'>;

/** Every third picture lies on the second site. The last row of each tour is a film. */
export function photosOf({ tour, id: tourId }: Tour): PhotoRow[] {
  const photos = TOUR_NOTES[tour.name]?.photos ?? [];
  const rows = photos.map(([title, author], i): PhotoRow => {
    const id = photoId(tourId, i);
    const told = { kind: 'photo', id, title, author } as const;
    return i % 3 === 1
      ? { ...told, src: 'alpenvereinaktiv', tourId }
      : { ...told, src: 'camptocamp', name: `${id}_${tour.top.name}.jpg`, imageId: id };
  });
  const [first] = rows;
  return first ? [...rows, { ...first, kind: 'video', id: photoId(tourId, 9) }] : [];
}

const keyOf = ({ src }: PhotoRow, { id }: WalkedTour) => `${src}|${id}`;

/** All pictures by source and tour. */
export function photoTable(tours: readonly WalkedTour[]): Record<string, PhotoRow[]> {
  const table: Record<string, PhotoRow[]> = {};
  for (const tour of tours) {
    for (const row of photosOf(tour)) {
      const key = keyOf(row, tour);
      table[key] = [...(table[key] ?? []), row];
    }
  }
  return table;
}

/** To pictures of all tours that lead to a place. */
export function photoReferences(place: TourPlace, tours: readonly WalkedTour[]) {
  const here = tours.filter(({ tour }) => placeId(tour.top) === placeId(place));
  const keys = new Set(here.flatMap((tour) => photosOf(tour).map((row) => keyOf(row, tour))));
  return [...keys].map((key) => {
    const [src, id] = key.split('|');
    return { src, src_id: id };
  });
}

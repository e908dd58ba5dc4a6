// Pictures of the sample's tours, as the sites of two communities tell of them.
import { placeId } from './connections.ts';
import type { WalkedTour } from './tour-lines.ts';
import type { TourPlace } from './tour-map.ts';
import { TOUR_NOTES } from './tour-texts.ts';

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

/** Every third picture lies on the second site. The last row of each tour is a film. */
export function photosOf({ tour, id: tourId }: WalkedTour): PhotoRow[] {
  const photos = TOUR_NOTES[tour.name]?.photos ?? [];
  const rows = photos.map(([title, author], i): PhotoRow => {
    const id = 10 * tourId + i;
    const told = { kind: 'photo', id, title, author } as const;
    return i % 3 === 1
      ? { ...told, src: 'alpenvereinaktiv', tourId }
      : { ...told, src: 'camptocamp', name: `${id}_${tour.top.name}.jpg`, imageId: id };
  });
  const [first] = rows;
  return first ? [...rows, { ...first, kind: 'video', id: first.id + 9 }] : [];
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

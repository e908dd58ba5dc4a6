// A mapped ski tour as whoever shows it whole takes it.
import { t } from '../core/language/i18n.ts';
import type { TourFeature } from './lines/line-feature.ts';
import { credits, difficultyLabel, type SourceCredit } from './tour-sources.ts';

export interface DbTour {
  /** Its number in the catalogue of mapped tours. */
  readonly run: string;
  /** Degrees, two points at least. */
  readonly line: { readonly lon: readonly number[]; readonly lat: readonly number[] };
  readonly name: string;
  /** Of several days. */
  readonly traverse: boolean;
  readonly difficulty: string;
  readonly credit: readonly SourceCredit[];
  /** Its ids at Camptocamp and in the tours' network. */
  readonly c: number | null;
  readonly graphId: string | null;
}

export const dbTour = (
  tour: TourFeature,
  { traverse = false, line = tour as { lon: Iterable<number>; lat: Iterable<number> } } = {},
): DbTour => ({
  run: tour.id.slice(tour.type.length),
  line: { lon: [...line.lon], lat: [...line.lat] },
  name: tour.name || t('Unnamed ski tour route'),
  traverse,
  difficulty: difficultyLabel(tour),
  credit: credits(tour),
  c: tour.c || null,
  graphId: tour.gid || null,
});

// Names tours by what sets them apart from the others of their group, whose heading names the rest. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { fmt } from '../../look/format.ts';
import type { FinderTour, StartKind } from '../core/finder-tour.ts';
import type { GroupMode } from '../core/groups.ts';

/** Keys of the message table: languages differ in how they join a place to what is there. */
const FROM_AREA: Readonly<Record<StartKind, string>> = {
  parking: 'from {place} car park',
  bus: 'from {place} bus stop',
  train: 'from {place} train station',
  lift_top: 'from {place} lift top',
  lift_bottom: 'from {place} lift base',
};
const FROM_KIND: Readonly<Record<StartKind, string>> = {
  parking: 'from the car park',
  bus: 'from the bus stop',
  train: 'from the train station',
  lift_top: 'from the lift top',
  lift_bottom: 'from the lift base',
};

/** "Neustift im Stubaital" is Neustift to whoever is there. */
const WHEREABOUTS = /\s(?:im|in|am|an der|an|bei|ob|unter)\s/i;

export const shortArea = (name: string): string => (name.split(WHEREABOUTS)[0] ?? '').trim();

function startWords({ start_n, area_n, start_kind }: FinderTour): string {
  if (start_n) return t('from {place}', { place: start_n });
  const kind = start_kind ?? undefined;
  if (!area_n) return kind ? t(FROM_KIND[kind] ?? '') : '';
  return t((kind && FROM_AREA[kind]) ?? 'from {place}', { place: shortArea(area_n) });
}

function ownTitle(tour: FinderTour, mode: GroupMode): string {
  const { hut_n, dest_n } = tour;
  const join = (first: string | null, second: string, sign: string) =>
    [first, second].filter(Boolean).join(sign);
  const start = startWords(tour);
  if (mode === 'hut') return join(dest_n, start, ' ');
  // A table without huts doesn't know whether one lies on the way.
  const via = hut_n ? t('via {hut}', { hut: hut_n }) : hut_n === undefined ? '' : t('direct');
  return join(mode === 'area' ? dest_n : start, via, hut_n ? ' ' : ', ');
}

/** Adds a fact to those that share their title with another. */
function tellApart(
  titles: Map<FinderTour, string>,
  fact: (tour: FinderTour) => string | null | 0 | undefined,
): void {
  const uses = new Map<string, number>();
  for (const title of titles.values()) uses.set(title, (uses.get(title) ?? 0) + 1);
  for (const [tour, title] of titles) {
    const words = uses.get(title)! > 1 && fact(tour);
    if (words) titles.set(tour, `${title} · ${words}`);
  }
}

/** Titles by the tours' keys. */
export function rowTitles(
  tours: readonly FinderTour[],
  mode: GroupMode = 'objective',
): Map<string, string> {
  const titles = new Map(
    tours.map((tour) => {
      const title = (tour.graph && ownTitle(tour, mode)) || tour.title;
      return [tour, tour.main ? `${title} (${t('approach variant')})` : title];
    }),
  );
  tellApart(titles, ({ asc }) => asc && `${number(asc)} m`);
  tellApart(titles, ({ len }) => len && fmt(len / 1000, 1, ' km'));
  return new Map(Array.from(titles, ([{ key }, title]) => [key, title]));
}

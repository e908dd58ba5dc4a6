// Puts listed tours under what they have in common. Pure.
import { t } from '../../core/language/i18n.ts';
import type { FinderTour } from './finder-tour.ts';

/** With their English names. */
export const GROUPS = { objective: 'Objective', hut: 'Hut', area: 'Start area' } as const;

export type GroupMode = keyof typeof GROUPS;

export interface TourRow {
  readonly tour: FinderTour;
  /** Other approaches of the same tour. */
  readonly variants: readonly FinderTour[];
}

export interface TourGroup {
  readonly key: string;
  readonly title: string;
  readonly rows: readonly TourRow[];
  /** Variants included. */
  readonly n: number;
  /** The largest climb of its rows, in metres. */
  readonly asc: number;
}

const NO_HUT = 'none';

function groupKey({ hut, area, dest, v }: FinderTour, mode: GroupMode): string {
  if (mode === 'hut') return hut ? `h${hut}` : NO_HUT;
  return mode === 'area' ? `a${area || 0}` : `d${dest || v}`;
}

function groupTitle({ hut_n, area_n, dest_n, to }: FinderTour, mode: GroupMode): string {
  if (mode === 'hut') return hut_n || t('Tours through no hut');
  if (mode === 'area') return area_n || t('Elsewhere');
  return dest_n || to || t('Other objectives');
}

/** By the key of the listed tour that they are approaches of. */
function variantsOf(tours: readonly FinderTour[]): Map<string, FinderTour[]> {
  const variants = new Map<string, FinderTour[]>();
  if (!tours.some(({ main }) => main)) return variants;
  const byKey = new Map(tours.map((tour) => [tour.key, tour]));
  const mainOf = ({ r, main, key }: FinderTour) => {
    const found = main ? byKey.get(`${r}${main}`) : undefined;
    return found?.key === key ? undefined : found;
  };
  for (const tour of tours) {
    const main = mainOf(tour);
    // A variant has no variants: they would not be listed.
    if (!main || mainOf(main)) continue;
    const known = variants.get(main.key);
    if (known) known.push(tour);
    else variants.set(main.key, [tour]);
  }
  return variants;
}

/** Groups come in the order of their best tour; tours through no hut come last. */
export function groupGraph(
  sorted: readonly FinderTour[],
  mode: GroupMode = 'objective',
): TourGroup[] {
  const variants = mode === 'objective' ? variantsOf(sorted) : new Map<string, FinderTour[]>();
  const hidden = new Set([...variants.values()].flat());
  const groups = new Map<string, { title: string; rows: TourRow[]; n: number; asc: number }>();
  for (const tour of sorted) {
    if (hidden.has(tour)) continue;
    const key = groupKey(tour, mode);
    let group = groups.get(key);
    if (!group) {
      group = { title: groupTitle(tour, mode), rows: [], n: 0, asc: 0 };
      groups.set(key, group);
    }
    const row = { tour, variants: variants.get(tour.key) ?? [] };
    group.rows.push(row);
    group.n += 1 + row.variants.length;
    group.asc = Math.max(group.asc, tour.asc ?? 0);
  }
  const all = Array.from(groups, ([key, group]) => ({ key, ...group }));
  return [...all.filter(({ key }) => key !== NO_HUT), ...all.filter(({ key }) => key === NO_HUT)];
}

// Puts listed tours under what they have in common. Pure.
import { t } from '../../core/language/i18n.ts';
import type { FinderTour, TourId } from './finder-tour.ts';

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
  /** The largest climb of any of them, in metres. */
  readonly asc: number;
}

/** What the tours of a group share, and the letter before it in the group's key. */
const SHARED: Readonly<Record<GroupMode, (tour: FinderTour) => TourId>> = {
  objective: ({ dest, v }) => dest || v,
  hut: ({ hut }) => hut || 0,
  area: ({ area }) => area || 0,
};
const LETTER = { objective: 'd', hut: 'h', area: 'a' } as const;

const NONE: readonly FinderTour[] = [];

type IsProposed = (tour: FinderTour) => boolean;

function groupTitle({ hut_n, area_n, dest_n, to }: FinderTour, mode: GroupMode): string {
  if (mode === 'hut') return hut_n || t('Tours through no hut');
  if (mode === 'area') return area_n || t('Elsewhere');
  return dest_n || to || t('Other objectives');
}

/** The key of the tour that this one is another approach of; empty for none. */
const mainKey = ({ r, main, key }: FinderTour) => {
  const of = main ? `${r}${main}` : '';
  return of === key ? '' : of;
};

/** The other approaches of listed tours. Most have none: only those that matter are looked up. */
function variantsOf(
  tours: readonly FinderTour[],
  isProposed: IsProposed,
): Map<FinderTour, FinderTour[]> {
  const approaches = tours.filter(mainKey);
  const wanted = new Set(approaches.map(mainKey));
  const mains = new Map<string, FinderTour>();
  if (wanted.size) for (const tour of tours) if (wanted.has(tour.key)) mains.set(tour.key, tour);
  const variants = new Map<FinderTour, FinderTour[]>();
  for (const tour of approaches) {
    const main = mains.get(mainKey(tour));
    // An approach has no approaches of its own: they would not be listed.
    if (!main || mains.has(mainKey(main))) continue;
    // From the valley there may be too little snow, and from a higher start enough.
    if (isProposed(tour) && !isProposed(main)) continue;
    const known = variants.get(main);
    if (known) known.push(tour);
    else variants.set(main, [tour]);
  }
  return variants;
}

/** Groups come in the order of their best tour; tours through no hut come last. */
export function groupGraph(
  sorted: readonly FinderTour[],
  mode: GroupMode = 'objective',
  /** Whether the day's list may lead with a tour: those that it may not come last. */
  isProposed: IsProposed = () => true,
): TourGroup[] {
  const variants =
    mode === 'objective' ? variantsOf(sorted, isProposed) : new Map<FinderTour, FinderTour[]>();
  const hidden = new Set([...variants.values()].flat());
  const groups = new Map<TourId, { title: string; rows: TourRow[]; n: number; asc: number }>();
  for (const tour of sorted) {
    if (hidden.has(tour)) continue;
    const shared = SHARED[mode](tour);
    let group = groups.get(shared);
    if (!group) {
      group = { title: groupTitle(tour, mode), rows: [], n: 0, asc: 0 };
      groups.set(shared, group);
    }
    const row = { tour, variants: variants.get(tour) ?? NONE };
    group.rows.push(row);
    group.n += 1 + row.variants.length;
    group.asc = Math.max(group.asc, ...[tour, ...row.variants].map(({ asc }) => asc ?? 0));
  }
  const hutless = mode === 'hut' ? groups.get(0) : undefined;
  if (hutless) groups.delete(0);
  const all = Array.from(groups, ([id, group]) => ({ key: `${LETTER[mode]}${id}`, ...group }));
  return hutless ? [...all, { key: 'none', ...hutless }] : all;
}

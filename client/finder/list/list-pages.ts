// Which groups of tours stand in the list before somebody asks for more. Pure.
import type { FinderTour } from '../core/finder-tour.ts';
import type { TourGroup } from '../core/groups.ts';

/** Rows a page. A group that is begun is listed whole, so a page may have more. */
export const PAGE = 60;

/** How many groups the first pages hold, and how many tours are left after them. */
export function groupsOnPages(
  groups: readonly Pick<TourGroup, 'n'>[],
  pages: number,
): { readonly count: number; readonly left: number } {
  let rows = 0;
  let count = 0;
  while (count < groups.length && rows < pages * PAGE) rows += groups[count++]!.n;
  const left = groups.slice(count).reduce((sum, { n }) => sum + n, 0);
  return { count, left };
}

export interface ListedTour {
  readonly tour: FinderTour;
  /** Another approach of the tour above it. */
  readonly isVariant: boolean;
}

export const listedTours = ({ rows }: Pick<TourGroup, 'rows'>): ListedTour[] =>
  rows.flatMap(({ tour, variants }) => [
    { tour, isVariant: false },
    ...variants.map((variant) => ({ tour: variant, isVariant: true })),
  ]);

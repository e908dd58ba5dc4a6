// The order in which a tour's legs are listed, with the two ways side by side where a variant forks.
import { legs } from '../document/read.ts';
import type { Brush, TourDocument, TourLeg, TourVariant } from '../document/types.ts';

interface OtherWay {
  readonly v: TourVariant;
  readonly brush: Brush;
  /** The way that is not being edited, and its brush. */
  readonly altLegs: readonly TourLeg[];
  readonly altBrush: Brush;
}

export type ForkLayoutItem =
  | { readonly kind: 'legs'; readonly legs: readonly TourLeg[] }
  | ({
      readonly kind: 'fork';
      readonly activeLegs: readonly TourLeg[];
      /** Both ways meet again. */
      readonly rejoin: boolean;
    } & OtherWay)
  /** It forks within a stretch already listed beside another way. */
  | ({ readonly kind: 'altOnly' } & OtherWay);

const listed = (run: readonly TourLeg[]): ForkLayoutItem[] =>
  run.length ? [{ kind: 'legs', legs: run }] : [];

/** The main legs from `k` up to `j` are those that the variant replaces. */
function spanOf({ from, to }: TourVariant, main: readonly TourLeg[]): { k: number; j: number } {
  const k = from ? main.findIndex((leg) => leg.properties.to === from) + 1 : 0;
  if (to && to === from) return { k, j: k };
  const j = to ? main.findIndex((leg, i) => i >= k && leg.properties.from === to) : -1;
  return { k, j: j < 0 ? main.length : j };
}

export function buildForkLayout(document: TourDocument, activeId = 'main'): ForkLayoutItem[] {
  const main = legs(document, 'main');
  const forks = document.velmora.variants.slice(1).flatMap((v) => {
    const own = legs(document, v.id);
    if (!own.length) return [];
    const { k, j } = spanOf(v, main);
    const rejoin = Boolean(v.to) && j < main.length;
    return [{ v, brush: v.brush ?? ('B' as const), own, k, j, rejoin }];
  });
  if (activeId !== 'main') {
    const active = forks.find(({ v }) => v.id === activeId);
    if (!active) return listed(main);
    const { v, brush, own: activeLegs, k, j, rejoin } = active;
    const altLegs = main.slice(k, j);
    return [
      ...listed(main.slice(0, k)),
      { kind: 'fork', v, brush, activeLegs, altLegs, altBrush: 'A', rejoin },
      ...listed(main.slice(j)),
    ];
  }

  const items: ForkLayoutItem[] = [];
  let next = 0;
  for (const { v, brush, own, k, j, rejoin } of forks.sort((a, b) => a.k - b.k || a.j - b.j)) {
    const other = { v, brush, altLegs: own, altBrush: brush };
    if (k < next) {
      items.push({ kind: 'altOnly', ...other });
      continue;
    }
    items.push(...listed(main.slice(next, k)));
    items.push({ kind: 'fork', ...other, activeLegs: main.slice(k, j), rejoin });
    next = j;
  }
  return [...items, ...listed(main.slice(next))];
}

// The ways down that a tour's page offers: its own, then those of other tours from the same summit.
import type { PageWay, TourPage } from './tour-page.ts';

export const WAY_ORIGIN = { own: 'own', objective: 'objective' } as const;

export interface WayDown {
  /** Origin and place on the page, such as "own:0". */
  readonly key: string;
  readonly origin: keyof typeof WAY_ORIGIN;
  readonly to: string | null;
  readonly name: string;
  /** Connections in order of travel. */
  readonly conns: readonly string[];
  readonly evidence: string | null;
  readonly records: number;
}

function wordsOf(evidence: PageWay['evidence']): string | null {
  return (typeof evidence === 'string' ? evidence : (evidence ?? []).join(', ')) || null;
}

function countOf(records: PageWay['records']): number {
  if (typeof records === 'number') return Number.isFinite(records) ? records : 0;
  return records?.length ?? 0;
}

type KeyedWay = readonly [key: string, way: PageWay];

/** Ways have no ids of their own: their places on the page are their keys. */
const keyed = (ways: TourPage['down'], origin: keyof typeof WAY_ORIGIN): KeyedWay[] =>
  (Array.isArray(ways) ? ways : []).map((way: PageWay | null, i) => [`${origin}:${i}`, way ?? {}]);

const readWays = (ways: TourPage['down'], origin: keyof typeof WAY_ORIGIN): WayDown[] =>
  keyed(ways, origin)
    .map(([key, { to, name, conns, evidence, records }]) => ({
      key,
      origin,
      to: to ?? null,
      name: name || to || '',
      conns: (conns ?? []).map(String),
      evidence: wordsOf(evidence),
      records: countOf(records),
    }))
    .filter(({ conns }) => conns.length > 0);

/** The default is the own way that most people recorded. */
export function waysDown(page: TourPage | null): {
  list: WayDown[];
  defaultKey: string | null;
} {
  const own = readWays(page?.down, 'own');
  const list = [...own, ...readWays(page?.other_descents, 'objective')];
  const most = Math.max(...own.map(({ records }) => records));
  const best = own.find(({ records }) => records === most) ?? list[0];
  return { list, defaultKey: best?.key ?? null };
}

/** All that the page names by their keys, those without connections too. */
export const pageWays = ({ down, other_descents }: TourPage): ReadonlyMap<string, PageWay> =>
  new Map([...keyed(down, 'own'), ...keyed(other_descents, 'objective')]);

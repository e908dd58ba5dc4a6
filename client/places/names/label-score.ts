// How much a place matters on the map. Counts only what its row says, never the view, so that moving the
// map swaps no names. Pure.
import type { PlaceRow } from '../../map/ports/places.ts';

export interface PlaceScore {
  /** 1, the most prominent, to 4. */
  readonly tier: number;
  /** Whose reach the name has; it differs from `tier` for ski areas. */
  readonly reachTier: number;
  /** Notability among its kind, 0 to 0.99. */
  readonly n: number;
  /** On the flat map and from far out: by tier, then kind, then notability. */
  readonly prio: number;
  /** In the tilted view, where a notable place may outrank a plain one of the tier above. */
  readonly prio3: number;
  /** Of its text beside others. */
  readonly size: number;
}

const KIND_PRIO: Readonly<Record<string, number>> = {
  range: 85,
  ski: 70,
  town: 60,
  valley: 55,
  peak: 30,
  village: 20,
  hut: 12,
  glacier: 8,
  pass: 4,
  lake: 2,
};
export const kindPrio = (kind: string): number => KIND_PRIO[kind] ?? 0;

/** Less than the smallest gap between two kinds. */
const FLAT_WEIGHT = 1.9;
const TILTED_WEIGHT = 45;
const SIZES = [1, 1, 0.93, 0.87];
const LARGEST = 1.06;

const clampTier = (tier: number | undefined) => Math.min(4, Math.max(1, tier || 3));

/** The first limit that a value reaches, counted from 1. */
const step = (value: number, limits: readonly number[]) => {
  const at = limits.findIndex((limit) => value >= limit);
  return (at < 0 ? limits.length : at) + 1;
};

/** A large area may rise above the tier of its file; a small one falls one tier at most. */
function skiTier({ km = 0, nl = 0, tier }: Pick<PlaceRow, 'km' | 'nl' | 'tier'>): number {
  const base = clampTier(tier);
  if (km > 0) return Math.min(step(km, [100, 20, 6]), base + 1);
  if (nl > 0) return Math.min(step(nl, [40, 12, 5]), base + 1);
  return base;
}

function rawNotability({ kind, ele = 0, prom = 0, iso_km = 0, km = 0, nl = 0, wd }: PlaceRow) {
  if (kind === 'peak') {
    if (prom > 0) return Math.log10(prom) / Math.log10(3000);
    return iso_km > 0 ? (0.85 * Math.log10(1 + iso_km)) / 2 : (0.4 * ele) / 4800;
  }
  if (kind === 'ski') {
    return km > 0 ? Math.log10(1 + km) / Math.log10(401) : Math.log10(1 + nl) / Math.log10(121);
  }
  // Famous places had their encyclopedia entries early.
  const entry = /^Q(\d+)$/.exec(wd ?? '')?.[1];
  return entry ? 1 - Math.log10(Number(entry)) / 8.2 : (0.3 * ele) / 5000;
}

const notability = (row: PlaceRow): number => Math.min(0.99, Math.max(0, rawNotability(row)));

export function placeScore(row: PlaceRow): PlaceScore {
  const isSki = row.kind === 'ski';
  const reachTier = isSki ? skiTier(row) : clampTier(row.tier);
  const tier = isSki ? Math.max(2, reachTier) : reachTier;
  const n = notability(row);
  // A hut never takes the place of a peak of its own tier.
  const rank = 5 - tier - (row.kind === 'hut' ? 1 : 0);
  const base = 100 * rank + kindPrio(row.kind);
  return {
    tier,
    reachTier,
    n,
    prio: base + FLAT_WEIGHT * n,
    prio3: base + TILTED_WEIGHT * n,
    size: Math.min(LARGEST, SIZES[tier - 1] + 0.06 * n),
  };
}

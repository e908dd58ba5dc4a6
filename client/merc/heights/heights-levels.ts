// From how coarse an ancestor a node may take its heights. Pictures need more detail than the ground's
// shape does, so nodes split for them, and many share one tile of heights. Pure.
import { MAX_Z, nid } from '../../geo/mercator.ts';
import { coarseNeighbour, coarsestZ } from '../cut/select-nodes.ts';

/** CSS pixels that a height sample may take. */
export const HEIGHTS_BUDGET_PX = 6;

const MOST_SWEEPS = 64;

/** Levels up until a sample of `segPx` would pass the budget. */
export function heightsLevelsUp(segPx: number, budgetPx: number, maxUp = MAX_Z): number {
  if (!(segPx > 0 && budgetPx > 0)) return 0;
  let up = 0;
  while (up < maxUp && segPx * 2 ** (up + 1) <= budgetPx) up++;
  return up;
}

export interface HeightsItem {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** The level read, and the finest that there is. */
  S: number;
  readonly cap: number;
}

/**
 * Makes levels of touching nodes fit: at most one apart, and never finer on the side that is drawn
 * coarser. The coarser reader goes up as far as its data allows; else the other one comes down.
 */
export function balanceHeightsLevels<Item extends HeightsItem>(items: Item[]): Item[] {
  const index = new Map<number, Item>();
  for (const item of items) index.set(nid(item.z, item.x, item.y), item);
  const coarsest = coarsestZ(items);
  // Pairs, one after the other.
  const touching: Item[] = [];
  for (const item of items) {
    for (let direction = 0; direction < 4; direction++) {
      const other = coarseNeighbour(index, item, direction, coarsest);
      if (other && other !== item) touching.push(item, other);
    }
  }
  for (let sweep = 0, changed = true; changed && sweep < MOST_SWEEPS; sweep++) {
    changed = false;
    for (let i = 0; i < touching.length; i += 2) {
      if (suit(touching[i], touching[i + 1])) changed = true;
    }
  }
  return items;
}

/** Lifts `low` toward `wanted`, or lowers `high` to what `low` allows. */
function meet(low: HeightsItem, wanted: number, high: HeightsItem, allowed: number): true {
  const level = Math.min(wanted, low.cap);
  if (level > low.S) low.S = level;
  else high.S = low.S + allowed;
  return true;
}

function suit(a: HeightsItem, m: HeightsItem): boolean {
  if (a.S > m.S + 1) return meet(m, a.S - 1, a, 1);
  if (a.z > m.z) return m.S > a.S && meet(a, m.S, m, 0);
  return a.z === m.z && m.S > a.S + 1 && meet(a, m.S - 1, m, 1);
}

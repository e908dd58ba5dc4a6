// Which nodes a view wants: coarse ones far away, finer ones where a texel would grow too large. Pure.
import type { WorldBox, WorldPoint } from '../../core/net/job-tag.ts';
import {
  childrenOf,
  EAST,
  key,
  MAX_Z,
  NORTH,
  nid,
  parentOf,
  SOUTH,
  tileBounds,
} from '../../geo/mercator.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import type { CoverageQuestions } from '../release/coverage.ts';
import type { CutLeaf, MercView, WantedCut } from './cut.ts';
import { HIGHEST_M, nodeTexelPx } from './screen-size.ts';

/** Most that one split adds. */
const SPLIT_ADDS = 3;

export interface SelectOptions {
  /** CSS pixels of a texel above which a node splits, and the share of that down to which it stays so. */
  readonly splitPx?: number;
  readonly mergeFrac?: number;
  readonly maxZ?: number;
  readonly rootZ?: number;
  readonly maxNodes?: number;
  /** `split` of the last cut. */
  readonly prevSplit?: ReadonlySet<string>;
  /** What a view turned away from stays split too, as far as `maxNodes` has room: it mostly comes back. */
  readonly keepHidden?: boolean;
}

function cornersOf(view: MercView, z: number, x: number, y: number): WorldCorners {
  if (view.rectOf) return view.rectOf(z, x, y);
  const { w, s, e, n } = tileBounds(z, x, y);
  const corners = [view.toWorld(w, n), view.toWorld(e, n), view.toWorld(w, s), view.toWorld(e, s)];
  const [xs, zs] = [corners.map(([cx]) => cx), corners.map(([, cz]) => cz)];
  return [Math.min(...xs), Math.min(...zs), Math.max(...xs), Math.max(...zs)];
}

type OwnBox = { readonly [Corner in keyof WorldBox]: [x: number, y: number, z: number] };

const makeBox = (): OwnBox => ({ min: [0, 0, 0], max: [0, 0, 0] });

export function nodeBox(
  view: MercView,
  z: number,
  x: number,
  y: number,
  out: OwnBox = makeBox(),
): WorldBox {
  const corners = cornersOf(view, z, x, y);
  const heights = view.zRange?.(z, x, y);
  out.min[0] = corners[0];
  out.min[1] = (heights ? heights[0] : 0) * view.exag;
  out.min[2] = corners[1];
  out.max[0] = corners[2];
  out.max[1] = (heights ? heights[1] : HIGHEST_M) * view.exag;
  out.max[2] = corners[3];
  return out;
}

const scratch = makeBox();

const off = (low: number, high: number, at: number) => Math.max(low - at, 0, at - high);

function distanceTo({ min, max }: WorldBox, point: WorldPoint): number {
  const x = off(min[0], max[0], point[0]);
  const y = off(min[1], max[1], point[1]);
  const z = off(min[2], max[2], point[2]);
  return Math.sqrt(x * x + y * y + z * z);
}

export function buildLeaf(view: MercView, z: number, x: number, y: number, leastPx = 0): CutLeaf {
  const box = nodeBox(view, z, x, y, scratch);
  const dist = distanceTo(box, view.cam);
  return {
    z,
    x,
    y,
    key: key(z, x, y),
    px: Math.max(leastPx, nodeTexelPx(box.max[0] - box.min[0], dist, view.K)),
    dist,
    inView: dist <= view.maxDist && view.inFrustum(box),
  };
}

/** The largest `px` comes out first. */
function push(heap: CutLeaf[], leaf: CutLeaf): void {
  let at = heap.length;
  while (at > 0) {
    const parent = (at - 1) >> 1;
    if (heap[parent].px >= leaf.px) break;
    heap[at] = heap[parent];
    at = parent;
  }
  heap[at] = leaf;
}

function pop(heap: CutLeaf[]): CutLeaf {
  const top = heap[0];
  const last = heap.pop() as CutLeaf;
  const size = heap.length;
  if (size === 0) return top;
  let at = 0;
  for (;;) {
    let child = 2 * at + 1;
    if (child + 1 < size && heap[child + 1].px > heap[child].px) child++;
    if (child >= size || heap[child].px <= last.px) break;
    heap[at] = heap[child];
    at = child;
  }
  heap[at] = last;
  return top;
}

export function selectNodes(
  view: MercView,
  cov: CoverageQuestions,
  options: SelectOptions = {},
): WantedCut {
  const { splitPx = 2, mergeFrac = 0.75, maxZ = MAX_Z, rootZ = 5, maxNodes = 420 } = options;
  const { prevSplit, keepHidden = false } = options;
  const leaves = new Set<CutLeaf>();
  const heap: CutLeaf[] = [];
  const hidden: CutLeaf[] = [];
  const add = (z: number, x: number, y: number, leastPx?: number) => {
    const leaf = buildLeaf(view, z, x, y, leastPx);
    leaves.add(leaf);
    if (z >= maxZ) return;
    if (leaf.inView) push(heap, leaf);
    else if (keepHidden && prevSplit?.has(leaf.key)) push(hidden, leaf);
  };
  const split = (leaf: CutLeaf) => {
    leaves.delete(leaf);
    // What only stays split has no less detail than the whole node would have, of which a part may be farther away.
    const leastPx = leaf.px > splitPx ? 0 : leaf.px / 2;
    for (const child of childrenOf(leaf.z, leaf.x, leaf.y)) {
      if (cov.exists(...child)) add(...child, leastPx);
    }
  };
  for (const [x, y] of cov.rootsAt(rootZ)) add(rootZ, x, y);

  const keepPx = mergeFrac * splitPx;
  let budgetHit = false;
  while (heap.length && heap[0].px > keepPx) {
    const leaf = pop(heap);
    if (leaf.px <= splitPx && !prevSplit?.has(leaf.key)) continue;
    if (leaves.size + SPLIT_ADDS > maxNodes) {
      budgetHit = true;
      break;
    }
    split(leaf);
  }
  while (hidden.length && hidden[0].px > keepPx && leaves.size + SPLIT_ADDS <= maxNodes) {
    split(pop(hidden));
  }
  const kept = [...leaves].filter((leaf) => leaf.dist <= view.maxDist);
  const balanced = balance(kept, cov, view);
  return { leaves: balanced, split: splitAbove(balanced, rootZ), budgetHit };
}

/** Keys of all nodes above some leaves, down from the root level. */
export function splitAbove(leaves: readonly CutLeaf[], rootZ: number): Set<string> {
  const split = new Set<string>();
  for (const { z, x, y } of leaves) {
    for (let up = 1; up <= z - rootZ; up++) {
      const above = key(z - up, x >> up, y >> up);
      if (split.has(above)) break; // and so are all above it
      split.add(above);
    }
  }
  return split;
}

type Placed = { readonly z: number; readonly x: number; readonly y: number };

/** No walk up from a node need go past it. */
export function coarsestZ(nodes: Iterable<Placed>): number {
  let coarsest = MAX_Z;
  for (const { z } of nodes) if (z < coarsest) coarsest = z;
  return coarsest;
}

/**
 * Of nodes by id: the one at or above the place next to a node. Asked thousands of times a pass, so
 * that it makes no object. The world goes round from east to west, but ends at the poles.
 */
export function coarseNeighbour<Node extends Placed>(
  nodes: ReadonlyMap<number, Node>,
  { z, x, y }: Placed,
  direction: number,
  coarsest = 0,
): Node | undefined {
  const side = 1 << z;
  let px = x;
  let py = y;
  if (direction === NORTH) py--;
  else if (direction === SOUTH) py++;
  else px = (x + (direction === EAST ? 1 : side - 1)) % side;
  if (py < 0 || py >= side) return undefined;
  for (let level = z; level >= coarsest; level--, px >>= 1, py >>= 1) {
    const found = nodes.get(nid(level, px, py));
    if (found) return found;
  }
  return undefined;
}

/** Splits coarse leaves until no two that touch are more than a level apart. */
export function balance(
  leaves: readonly CutLeaf[],
  cov: Pick<CoverageQuestions, 'exists'>,
  view?: MercView,
): CutLeaf[] {
  const index = new Map<number, CutLeaf>();
  for (const leaf of leaves) {
    const id = nid(leaf.z, leaf.x, leaf.y);
    if (!index.has(id)) index.set(id, leaf);
  }
  const make = (z: number, x: number, y: number): CutLeaf =>
    view ? buildLeaf(view, z, x, y) : { z, x, y, key: key(z, x, y), px: 0, dist: 0, inView: false };
  const work = [...index.values()];
  const coarsest = coarsestZ(work);
  for (let leaf = work.pop(); leaf; leaf = work.pop()) {
    if (index.get(nid(leaf.z, leaf.x, leaf.y)) !== leaf) continue;
    for (let direction = 0; direction < 4; direction++) {
      for (;;) {
        const coarse = coarseNeighbour(index, leaf, direction, coarsest);
        if (!coarse || coarse.z >= leaf.z - 1) break;
        index.delete(nid(coarse.z, coarse.x, coarse.y));
        for (const child of childrenOf(coarse.z, coarse.x, coarse.y)) {
          if (!cov.exists(...child)) continue;
          const id = nid(...child);
          const made = index.get(id) ?? make(...child);
          index.set(id, made);
          work.push(made);
        }
      }
    }
  }
  return [...index.values()];
}

export const parentKey = (z: number, x: number, y: number): string | null => {
  const parent = parentOf(z, x, y);
  return parent && key(...parent);
};

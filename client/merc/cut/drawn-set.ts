// What of a wanted cut can be drawn now, and what is missing of it. Ground that is ready stays on screen
// while finer or coarser tiles are on their way. Pure.
import { ancestorAt, childrenOf, key, nid, parentOf, parseKey } from '../../geo/mercator.ts';
import type { WantedCut } from './cut.ts';
import { coarseNeighbour, coarsestZ, parentKey } from './select-nodes.ts';

/**
 * Without `fallback` the node is ready itself and shows its own heights.
 */
export interface DrawnNode {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  readonly key: string;
  /** Drawn from an ancestor's heights. */
  readonly fallback?: true;
}

/**
 * What can be shown for a node from itself and from below. When `complete` is false, `drawn`
 * covers only part of the wanted ground, or none, and an ancestor has to fill the rest.
 */
interface Resolved {
  readonly node: DrawnNode;
  readonly drawn: readonly DrawnNode[];
  readonly complete: boolean;
  readonly children: readonly Resolved[];
}

type Test = (nodeKey: string) => boolean;

function nodeOf(nodeKey: string): DrawnNode {
  const [z, x, y] = parseKey(nodeKey);
  return { z, x, y, key: nodeKey };
}

const childNodes = ({ z, x, y }: DrawnNode): DrawnNode[] =>
  childrenOf(z, x, y).map(([cz, cx, cy]) => ({ z: cz, x: cx, y: cy, key: key(cz, cx, cy) }));

const asFallback = ({ z, x, y, key: nodeKey }: DrawnNode): DrawnNode => ({
  z,
  x,
  y,
  key: nodeKey,
  fallback: true,
});

/** Ready ground of the quadrants, and for the others a part of the ancestor's. */
const fill = (children: readonly Resolved[]): DrawnNode[] =>
  children.flatMap(({ node, drawn, complete, children: below }) => {
    if (complete) return drawn;
    // A quadrant with something ready deeper down is taken apart further, so that this stays
    // visible; one with nothing ready is filled as a whole.
    return drawn.length && below.length ? fill(below) : asFallback(node);
  });

/**
 * Resolves the wanted tree from the leaves up, evens out level steps between neighbours, then
 * lists what is not ready. With `canFallback`, holes are filled by pieces of a ready ancestor and
 * steps are mended by refining; without it, the ancestor is drawn whole and steps are mended by
 * coarsening.
 */
export function drawnSet(
  wanted: Pick<WantedCut, 'leaves' | 'split'>,
  isReady: Test,
  canFallback?: Test,
): { drawn: DrawnNode[]; missing: string[] } {
  const { leaves, split } = wanted;
  const keys = new Set<string>();
  for (const leaf of leaves) keys.add(leaf.key);
  for (const above of split) keys.add(above);

  function resolve(node: DrawnNode): Resolved {
    // Children outside the cut are left out, so a split node may be complete with fewer than four.
    const children = split.has(node.key)
      ? childNodes(node)
          .filter((child) => keys.has(child.key))
          .map(resolve)
      : [];
    const below = children.flatMap(({ drawn }) => drawn);
    // Finer ground wins as soon as it has no holes; whether the node itself is ready does not
    // matter then.
    if (children.length && children.every(({ complete }) => complete)) {
      return { node, drawn: below, complete: true, children };
    }
    if (!isReady(node.key)) return { node, drawn: below, complete: false, children };
    // With three of four children ready, this gives those three and a fallback for the fourth, or
    // the node alone where fallback is not allowed.
    const drawn = below.length && canFallback?.(node.key) ? fill(children) : [node];
    return { node, drawn, complete: true, children };
  }

  const isWhole = leaves.every((leaf) => isReady(leaf.key));

  function ground(): readonly DrawnNode[] {
    // Mostly all of it is there: no need then to look for what stands in.
    if (isWhole) return leaves;
    // The tops of the wanted trees. A leaf with nothing above it in `split` counts as one too.
    const roots = [...keys].map(nodeOf).filter(({ z, x, y }) => {
      const parent = parentKey(z, x, y);
      return parent === null || !split.has(parent);
    });
    return roots.flatMap((root) => resolve(root).drawn);
  }

  const index = new Map<number, DrawnNode>();
  for (const node of ground()) index.set(nid(node.z, node.x, node.y), node);
  const late = new Set<string>();
  // Each sweep stops at its first change, because its list of nodes is then out of date; the loop
  // ends when a sweep finds nothing to mend.
  while (rebalanceOnce(index, wanted, keys, isReady, canFallback !== undefined, late));
  // Ancestors are asked for as well as leaves, since they are what stands in later. When the cut
  // is whole, the leaves are known to be ready.
  for (const each of isWhole ? split : keys) if (!isReady(each)) late.add(each);
  const drawn = [...index.values()];
  if (!late.size) return { drawn, missing: [] };
  const px = new Map(leaves.map((leaf) => [leaf.key, leaf.px]));
  const missing = [...late].map((each) => ({ each, z: parseKey(each)[0], px: px.get(each) ?? 0 }));
  // Coarsest first, as one such tile can stand in for all below it; then the largest on screen.
  // Ancestors have no `px` and count as 0.
  missing.sort((a, b) => a.z - b.z || b.px - a.px);
  return { drawn, missing: missing.map(({ each }) => each) };
}

/** One sweep over what is drawn; answers whether it changed anything. */
function rebalanceOnce(
  index: Map<number, DrawnNode>,
  { split }: Pick<WantedCut, 'split'>,
  keys: ReadonlySet<string>,
  isReady: Test,
  mayRefine: boolean,
  late: Set<string>,
): boolean {
  const nodes = [...index.values()];
  const coarsest = coarsestZ(nodes);
  for (const node of nodes) {
    for (let direction = 0; direction < 4; direction++) {
      const coarse = coarseNeighbour(index, node, direction, coarsest);
      // One level of difference is allowed: beside a node of level 13, level 12 stays and level 11
      // is mended.
      if (!coarse || coarse.z > node.z - 2) continue;
      if (mayRefine) {
        // A split node gives only its wanted children. A leaf's children are not in `keys`, so
        // filtering by them would leave a hole; it gives all four.
        refine(index, coarse, split.has(coarse.key) ? keys : undefined);
        return true;
      }
      // Beside level 10, a node of level 13 is raised to 12 and then 11, as far as those are
      // ready.
      if (coarsen(index, node, coarse.z + 1, isReady, late)) return true;
    }
  }
  return false;
}

/** The surface stays the coarse tile's; only its mesh gets finer. */
function refine(
  index: Map<number, DrawnNode>,
  coarse: DrawnNode,
  only?: ReadonlySet<string>,
): void {
  index.delete(nid(coarse.z, coarse.x, coarse.y));
  for (const child of childNodes(coarse)) {
    if (!only || only.has(child.key)) index.set(nid(child.z, child.x, child.y), asFallback(child));
  }
}

/** Draws ready ancestors instead of the node, up to a level. */
function coarsen(
  index: Map<number, DrawnNode>,
  node: DrawnNode,
  toZ: number,
  isReady: Test,
  late: Set<string>,
): boolean {
  let changed = false;
  let at = parentOf(node.z, node.x, node.y);
  for (; at && at[0] >= toZ; at = parentOf(...at)) {
    const [z, x, y] = at;
    const parent = key(z, x, y);
    // The climb ends at the first ancestor that is not ready, and marks it as missing so that it
    // gets loaded.
    if (!isReady(parent)) {
      late.add(parent);
      break;
    }
    // Everything under the ancestor goes, not just the node, or the same ground would be drawn
    // twice. A Map may lose entries while it is walked.
    for (const [id, other] of index) {
      if (other.z < z) continue;
      const [, ax, ay] = ancestorAt(other.z, other.x, other.y, z);
      if (ax === x && ay === y) index.delete(id);
    }
    index.set(nid(z, x, y), { z, x, y, key: parent });
    changed = true;
  }
  return changed;
}

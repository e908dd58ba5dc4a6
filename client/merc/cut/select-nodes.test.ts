/*
 * Checks the choice of nodes and what is drawn of it, on the coverage and world frame of one
 * region. Made-up views go through `selectNodes` to test splitting, its budget and its memory of
 * the last cut. Hand-written leaves go through `balance`, `drawnSet` and `coarseNeighbour`, where
 * tile numbers can be followed by hand. `widestStep` measures the rule that the chosen and the
 * drawn sets share: neighbours are at most a level apart.
 */
import { expect, test } from 'vitest';
import type { WorldBox } from '../../core/net/job-tag.ts';
import { Frame } from '../../geo/frame.ts';
import { EAST, key, NORTH, nid, parseKey, SOUTH, tileOf, WEST } from '../../geo/mercator.ts';
import { REGIONS } from '../../geo/regions.ts';
import { MercCoverage } from '../release/merc-coverage.ts';
import type { CutLeaf, MercView } from './cut.ts';
import { drawnSet } from './drawn-set.ts';
import {
  balance,
  coarseNeighbour,
  type SelectOptions,
  selectNodes,
  splitAbove,
} from './select-nodes.ts';

const cov = new MercCoverage({ regions: { alps: [5, 43, 17, 49] } });
const frame = new Frame(REGIONS.alps.frame);

/** Looks at everything from a height above a place. */
function viewFrom(
  lon: number,
  lat: number,
  heightM: number,
  view: Partial<MercView> = {},
): MercView {
  // By default everything is in view and the ground is flat at 0 m, so a node's `px` depends only
  // on its place, its width and `K`.
  const [x, z] = frame.toWorld(lon, lat);
  return {
    cam: [x, heightM, z],
    K: 900,
    exag: 1,
    toWorld: (a, b) => frame.toWorld(a, b),
    inFrustum: () => true,
    maxDist: 400_000,
    zRange: () => [0, 0],
    ...view,
  };
}

const leafOf = (text: string, px = 0): CutLeaf => {
  const [z, x, y] = parseKey(text);
  return { z, x, y, key: text, px, dist: 0, inView: true };
};

/**
 * `coarseNeighbour` looks only at a node's own level and above, so each step is found from its
 * finer side. A side without such a neighbour counts as 0.
 */
function widestStep(leaves: readonly CutLeaf[]): number {
  const index = new Map(leaves.map((leaf) => [nid(leaf.z, leaf.x, leaf.y), leaf]));
  return Math.max(
    ...leaves.flatMap((leaf) =>
      [0, 1, 2, 3].map((edge) => leaf.z - (coarseNeighbour(index, leaf, edge)?.z ?? leaf.z)),
    ),
  );
}

test('a view gets finer nodes near by, and no two neighbours far apart', () => {
  const { leaves, split, budgetHit } = selectNodes(viewFrom(11, 47, 2000), cov, { maxNodes: 2000 });
  expect(budgetHit).toBe(false);
  expect(widestStep(leaves)).toBe(1);
  // The leaf that holds the place below the camera, looked for at each leaf's own level.
  const under = leaves.find(({ z, x, y }) => tileOf(11, 47, z).join() === `${x},${y}`);
  expect(under?.z).toBe(Math.max(...leaves.map(({ z }) => z)));
  // With budget to spare, no distant leaf may still be above the default split size of 2 px.
  expect(leaves.filter(({ px, dist }) => px > 2 && dist > 5000)).toEqual([]);
  for (const { z, x, y } of leaves)
    expect(split.has(key(z - 1, x >> 1, y >> 1)) || z === 5).toBe(true);
});

test('a split node stays split until it is clearly too fine, and its parts tell no less than the whole would', () => {
  const far = viewFrom(11, 47, 300_000);
  const roots = selectNodes({ ...far, K: 1 }, cov);
  expect([roots.leaves.every(({ z }) => z === 5), roots.split.size]).toEqual([true, 0]);
  const texelM = selectNodes({ ...far, K: 1 }, cov).leaves.map(({ px }) => px);
  // `px` grows in proportion to `K`, so this puts the largest root at 1.8 px: too small to split
  // afresh (2), but large enough to stay split (0.75 * 2 = 1.5).
  const K = 1.8 / Math.max(...texelM);
  const fresh = selectNodes({ ...far, K }, cov);
  expect(fresh.split.size).toBe(0);
  // Acts as if every root had been split in the last cut.
  const prevSplit = new Set(fresh.leaves.map((leaf) => leaf.key));
  const kept = selectNodes({ ...far, K }, cov, { prevSplit });
  expect(kept.split.size).toBeGreaterThan(0);
  const wholePx = new Map(fresh.leaves.map((leaf) => [leaf.key, leaf.px]));
  // A child of a 1.8 px root must report at least 0.9 px, even where it lies farther away than the
  // root's nearest point.
  const coarser = kept.leaves.filter(({ z, x, y, px }) => {
    const above = wholePx.get(key(z - 1, x >> 1, y >> 1));
    return above !== undefined && px < above / 2;
  });
  expect(coarser).toEqual([]);
});

test('splitting ends at the budget, and nothing out of view splits', () => {
  const view = viewFrom(11, 47, 2000);
  const roots = cov.rootsAt(5).length;
  // A split adds up to three leaves, so room for two more stops the first one, and room for three
  // lets it happen.
  expect(selectNodes(view, cov, { maxNodes: roots + 2 })).toMatchObject({ budgetHit: true });
  expect(selectNodes(view, cov, { maxNodes: roots + 3 }).split.size).toBeGreaterThan(0);
  expect(selectNodes({ ...view, inFrustum: () => false }, cov).split.size).toBe(0);
});

test('ground that the view turned away from stays split, in the room that the view leaves', () => {
  const [x] = frame.toWorld(11, 47);
  // The two views see the halves east and west of the camera; nodes across the line are in both.
  const east = viewFrom(11, 47, 2000, { inFrustum: ({ max }) => max[0] > x });
  const west = { ...east, inFrustum: ({ min }: WorldBox) => min[0] < x };
  const { split: prevSplit } = selectNodes(east, cov);
  const cut = (options: SelectOptions) => selectNodes(west, cov, { prevSplit, ...options });
  const { split } = cut({ keepHidden: true });
  // Nothing that was split before, or that the new view splits by itself, may be lost.
  expect([...prevSplit, ...cut({}).split].filter((each) => !split.has(each))).toEqual([]);
  const tight = cut({ maxNodes: 60 });
  // Once the visible ground has used up the budget, hidden ground gets none, and both cuts are the
  // same.
  expect([tight.budgetHit, cut({ maxNodes: 60, keepHidden: true })]).toEqual([true, tight]);
});

test('balance splits only coarse neighbours, and only as far as needed', () => {
  const everywhere = { exists: () => true };
  const fine = leafOf('13/4352/2880');
  // 4352 >> 3 is 544, so the coarse tile at 543 touches this one on its west side.
  const coarse = leafOf('10/543/360');
  const leaves = balance([fine, coarse], everywhere);
  // Level 10 becomes four of level 11, and the one that touches becomes four of level 12: 3 + 4,
  // and the fine leaf itself.
  expect(leaves.map(({ z }) => z).sort()).toEqual([11, 11, 11, 12, 12, 12, 12, 13]);
  expect(widestStep(leaves)).toBe(1);
  const close = [fine, leafOf('12/2175/1440')];
  expect(balance(close, everywhere)).toEqual(close);
});

test('ready ground stays, and what is missing comes coarsest and largest first', () => {
  const children = ['6/34/22', '6/35/22', '6/34/23', '6/35/23'];
  // The index serves as `px`, so the last child is the largest and comes first among the missing.
  const leaves = children.map((text, i) => leafOf(text, i));
  const cut = { leaves, split: splitAbove(leaves, 5) };
  const draw = (ready: string[], canFallback = true) => {
    const { drawn, missing } = drawnSet(
      cut,
      (each) => ready.includes(each),
      () => canFallback,
    );
    return [drawn.map((node) => node.key + (node.fallback ? ' *' : '')), missing];
  };
  expect(draw(children)[0]).toEqual(children);
  // No child is ready, so the parent is drawn whole and not in fallback pieces.
  expect(draw(['5/17/11'])).toEqual([['5/17/11'], [...children].reverse()]);
  expect(draw(['5/17/11', ...children.slice(1)])).toEqual([
    ['6/34/22 *', ...children.slice(1)],
    ['6/34/22'],
  ]);
  expect(draw(['5/17/11', ...children.slice(1)], false)[0]).toEqual(['5/17/11']);
  // Without the parent the two holes stay open, and the parent leads the missing list because it
  // is coarser.
  expect(draw(children.slice(2))).toEqual([children.slice(2), ['5/17/11', '6/35/22', '6/34/22']]);
});

test('drawn neighbours are brought within a level of each other', () => {
  const leaves = [leafOf('8/135/90'), leafOf('11/1088/720')];
  const { drawn } = drawnSet(
    { leaves, split: new Set() },
    () => true,
    () => true,
  );
  expect(widestStep(drawn.map((node) => leafOf(node.key)))).toBe(1);
  // The level 8 tile becomes four of level 9, and the one that touches becomes four of level 10: 3
  // + 4 pieces, all with the coarse tile's surface.
  expect(drawn.filter(({ fallback }) => fallback)).toHaveLength(7);
});

test('the world goes round from east to west, but ends at the poles', () => {
  // `map` also passes the index as `px`, which the neighbour search does not read.
  const corners = ['3/0/0', '3/7/0', '3/0/7', '3/7/7'].map(leafOf);
  const index = new Map(corners.map((node) => [nid(node.z, node.x, node.y), node]));
  const beyond = (at: number, edge: number) => coarseNeighbour(index, corners[at], edge)?.key;
  // Level 3 has 8 columns: east of 7 is (7 + 1) % 8 = 0, and west of 0 is (0 + 7) % 8 = 7.
  expect([beyond(1, EAST), beyond(2, WEST)]).toEqual(['3/0/0', '3/7/7']);
  expect([beyond(0, NORTH), beyond(2, SOUTH)]).toEqual([undefined, undefined]);
});

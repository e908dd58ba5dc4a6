// What a still picture loads, and in which order: from the middle of the screen outward, there at once down
// to the finest level. Pure.
import { CLS, priorityOf } from '../../core/net/job-priority.ts';
import type { JobTag, WorldBox, WorldPoint } from '../../core/net/job-tag.ts';
import { childrenOf } from '../../geo/mercator.ts';
import type { CutLeaf, MercView, WantedCut } from '../../merc/cut/cut.ts';
import { balance, buildLeaf, nodeBox, splitAbove } from '../../merc/cut/select-nodes.ts';
import type { CoverageQuestions } from '../../merc/release/coverage.ts';
import type { PictureRequest } from '../../merc/requests.ts';

/** Of the camera: its projection times its view, column by column, and where it is and looks. */
export interface ShotCamera {
  readonly projView: ArrayLike<number>;
  readonly origin: WorldPoint;
  readonly dir: WorldPoint;
}

/** A ray that runs along a side meets the box only from within that side's slab. */
const PARALLEL = 1e-9;
const BEHIND = 1e-4;
/** Farther than any corner of the screen. */
const UNSEEN = 2;
/** Most that one split adds. */
const SPLIT_ADDS = 3;

function rayIntersectsBox(origin: WorldPoint, dir: WorldPoint, { min, max }: WorldBox): boolean {
  let near = 0;
  let far = Infinity;
  for (let axis = 0; axis < 3; axis++) {
    const from = origin[axis];
    const way = dir[axis];
    if (Math.abs(way) < PARALLEL) {
      if (from < min[axis] || from > max[axis]) return false;
      continue;
    }
    const a = (min[axis] - from) / way;
    const b = (max[axis] - from) / way;
    near = Math.max(near, Math.min(a, b));
    far = Math.min(far, Math.max(a, b));
  }
  return near <= far;
}

/**
 * From the middle of the screen to a box on it; 1 is the middle of an edge. Asked for every download, so
 * that it makes no objects.
 */
export function screenDistToBox(box: WorldBox, { projView: m, origin, dir }: ShotCamera): number {
  if (rayIntersectsBox(origin, dir, box)) return 0;
  const { min, max } = box;
  let left = Infinity;
  let right = -Infinity;
  let bottom = Infinity;
  let top = -Infinity;
  for (let corner = 0; corner <= 8; corner++) {
    const isMiddle = corner === 8;
    const x = isMiddle ? (min[0] + max[0]) / 2 : (corner & 1 ? max : min)[0];
    const y = isMiddle ? (min[1] + max[1]) / 2 : (corner & 2 ? max : min)[1];
    const z = isMiddle ? (min[2] + max[2]) / 2 : (corner & 4 ? max : min)[2];
    const w = m[3] * x + m[7] * y + m[11] * z + m[15];
    if (w <= BEHIND) continue;
    const across = (m[0] * x + m[4] * y + m[8] * z + m[12]) / w;
    const up = (m[1] * x + m[5] * y + m[9] * z + m[13]) / w;
    left = Math.min(left, across);
    right = Math.max(right, across);
    bottom = Math.min(bottom, up);
    top = Math.max(top, up);
  }
  if (left > right) return UNSEEN;
  const dx = Math.max(left, 0, -right);
  const dy = Math.max(bottom, 0, -top);
  return Math.sqrt(dx * dx + dy * dy);
}

/**
 * Which node is split first: the middle goes all the way down before the choice spreads. Level and size
 * only break ties.
 */
const scoreOf = ({ z, px }: CutLeaf, away: number) => -3 * away - 0.05 * z + 0.01 * Math.min(px, 4);

interface ScoredLeaf {
  readonly leaf: CutLeaf;
  readonly score: number;
}

/** Keeps the best one last. A child lies near its parent, so near the end. */
function insert(waiting: ScoredLeaf[], scored: ScoredLeaf): void {
  let at = waiting.length;
  while (at > 0 && waiting[at - 1].score > scored.score) at--;
  waiting.splice(at, 0, scored);
}

export interface ShotSelectOptions extends ShotCamera {
  readonly maxZ?: number;
  readonly rootZ?: number;
  readonly maxNodes?: number;
  /** The deepest level of a node's pictures; null without pictures. */
  readonly nodeMaxZ?: ((z: number, x: number, y: number) => number) | null;
}

export function selectShotNodes(
  view: MercView,
  coverage: Pick<CoverageQuestions, 'exists' | 'heightsLimit' | 'rootsAt'>,
  options: ShotSelectOptions,
): WantedCut {
  const { maxZ = 18, rootZ = 5, maxNodes = 1000, nodeMaxZ } = options;
  const live = new Set<CutLeaf>();
  const waiting: ScoredLeaf[] = [];

  const add = (z: number, x: number, y: number) => {
    const leaf = buildLeaf(view, z, x, y);
    live.add(leaf);
    const deepest = Math.max(coverage.heightsLimit(z, x, y), nodeMaxZ?.(z, x, y) ?? 0);
    if (!leaf.inView || z >= Math.min(maxZ, deepest)) return;
    const away = screenDistToBox(nodeBox(view, z, x, y), options);
    insert(waiting, { leaf, score: scoreOf(leaf, away) });
  };
  for (const [x, y] of coverage.rootsAt(rootZ)) add(rootZ, x, y);

  let budgetHit = false;
  for (let best = waiting.pop(); best; best = waiting.pop()) {
    if (live.size + SPLIT_ADDS > maxNodes) {
      budgetHit = true;
      break;
    }
    const { leaf } = best;
    live.delete(leaf);
    for (const child of childrenOf(leaf.z, leaf.x, leaf.y)) {
      if (coverage.exists(...child)) add(...child);
    }
  }
  const kept = [...live].filter(({ dist }) => dist <= view.maxDist);
  const leaves = balance(kept, coverage, view);
  return { leaves, split: splitAbove(leaves, rootZ), budgetHit };
}

const keys = { cls: 0, inView: false, errPx: 0, dist: 0 };

function classOf({ kind, firstPic, hole }: JobTag): number {
  if (kind === 'merc-img') return firstPic ? CLS.IMAGE : CLS.REFINE;
  return hole ? CLS.HOLE : CLS.SNOW;
}

/** While a still picture loads. A level weighs as much as a twentieth of the way to the screen's edge. */
export function shotJobPriority(
  tag: JobTag,
  inView: boolean,
  distM: number,
  camera: ShotCamera,
): number {
  keys.cls = classOf(tag);
  keys.inView = inView;
  keys.dist = distM;
  keys.errPx =
    inView && tag.box
      ? Math.max(0, 50_000 - 10_000 * screenDistToBox(tag.box, camera) - 500 * (tag.z ?? 0))
      : 0;
  return priorityOf(keys);
}

/** In place. */
export function sortShotPictures(
  candidates: PictureRequest[],
  camera: ShotCamera,
): PictureRequest[] {
  const away = new Map(candidates.map((each) => [each, screenDistToBox(each.box, camera)]));
  const awayOf = (each: PictureRequest) => away.get(each) as number;
  return candidates.sort((a, b) => awayOf(a) - awayOf(b) || a.z - b.z || b.px - a.px);
}

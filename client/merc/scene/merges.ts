// Many nodes that give way to one: each first morphs onto the coarser surface, and they stay until the
// ancestor can take over without a step back.
import { key, parseKey, subRect } from '../../geo/mercator.ts';
import type { MercNode } from '../node/node.ts';
import { composeMergeAvalanche } from './avalanche/merge.ts';
import { animate } from './fades.ts';
import { composeMergeFields } from './fields.ts';
import { parentSource, sourceFor } from './heights.ts';
import { clearMorphSource, type MorphSource, removeNode, setMorphSource } from './nodes.ts';
import { finestPictureZ } from './pictures.ts';
import type { SceneState } from './state.ts';

/** The longest that nodes stay for the picture of the one that takes over. */
const HOLD_MS = 1500;
const HOLD_MARGIN_MS = 5;

interface Target {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  readonly key: string;
}

function mergeSource(s: SceneState, node: MercNode, target: Target): MorphSource | null {
  const { z, x, y } = node;
  if (target.z === z - 1) return parentSource(s, z, x, y, node.srcZ);
  const source = sourceFor(s, target.key, target.z, target.x, target.y);
  const entry = source && s.liveHeights(key(...source));
  return entry ? { entry, pRect: subRect(z, x, y, source[0]) } : null;
}

const leavingFor = (s: SceneState, target: string) =>
  [...s.nodes.values()].filter((node) => node.leaving && node.mergeTarget === target);

/** Lets a node go toward an ancestor that is drawn from now on. */
export function startLeaving(s: SceneState, node: MercNode, target: Target, inView: boolean): void {
  if (node.leaving && node.mergeTarget === target.key) return;
  node.leaving = true;
  node.mergeTarget = target.key;
  node.leaveDone = false;
  if (!s.merges.has(target.key)) s.merges.set(target.key, { startMs: s.now(), inView });
  const { morph } = node.mat.uniforms;
  const source = s.fades.fadeMs > 0 ? mergeSource(s, node, target) : null;
  // One that already lies on a coarser surface keeps it: another source would make it jump.
  if (!source || morph.value <= 0) {
    node.leaveDone = true;
    return;
  }
  setMorphSource(node, source);
  s.seamRev = -1; // it parts from the neighbours that stay
  animate(s, morph, 0, () => {
    if (s.disposed || s.nodes.get(node.key) !== node || node.mergeTarget !== target.key) return;
    node.leaveDone = true;
    s.wakeMerge(target.key);
  });
}

/** Back to its own surface, from wherever it is. */
export function stopLeaving(s: SceneState, node: MercNode): void {
  node.leaving = false;
  node.mergeTarget = null;
  node.leaveDone = false;
  animate(s, node.mat.uniforms.morph, 1, () => clearMorphSource(node));
}

export function endMerge(s: SceneState, target: string): void {
  s.merges.get(target)?.cancel?.();
  s.merges.delete(target);
}

/** Its own picture may be gone from the cache: it would show a much coarser one over kilometres. */
function waitsForPicture(s: SceneState, target: string, leaving: readonly MercNode[]): boolean {
  const merge = s.merges.get(target);
  if (!merge || !s.imgOn || !merge.inView) return false;
  const waitedMs = s.now() - merge.startMs;
  if (waitedMs >= HOLD_MS) {
    s.counts.merge.timedOut++;
    return false;
  }
  const tile = parseKey(target);
  const shownZ = Math.max(...leaving.map(({ picZ }) => picZ));
  if (finestPictureZ(s, ...tile) >= Math.min(tile[0], shownZ)) return false;
  s.counts.merge.held++;
  merge.cancel ??= s.options.clock.after(HOLD_MS - waitedMs + HOLD_MARGIN_MS, () => {
    merge.cancel = undefined;
    s.wakeMerge(target);
  });
  return true;
}

/** Completes the merges that can be, and drops those that nobody wants any more. */
export function advanceMerges(s: SceneState, isDrawn: (nodeKey: string) => boolean): void {
  for (const target of [...s.merges.keys()]) {
    const leaving = leavingFor(s, target);
    if (isDrawn(target) && leaving.length) {
      if (!leaving.every(({ leaveDone }) => leaveDone) || waitsForPicture(s, target, leaving))
        continue;
      const [z, x, y] = parseKey(target);
      composeMergeFields(s, { z, x, y, key: target }, leaving);
      composeMergeAvalanche(s, { z, x, y, key: target }, leaving);
      s.wake();
    }
    for (const node of leaving) removeNode(s, node.key);
    endMerge(s, target);
  }
}

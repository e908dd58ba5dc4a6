// Reads for where the camera is going to be. It only asks: nothing that is drawn or planned now changes.
import { Box3, Frustum } from 'three';
import type { JobTag } from '../../core/net/job-tag.ts';
import { key, type Tile } from '../../geo/mercator.ts';
import type { CutLeaf } from '../cut/cut.ts';
import { frustumOf, pxPerM } from '../cut/screen-size.ts';
import { selectNodes } from '../cut/select-nodes.ts';
import { heightsLevelsUp } from '../heights/heights-levels.ts';
import type { HeightsRequest, PictureRequest } from '../requests.ts';
import { fetchHeights, heightsBudget, missingAncestors, sourceAt } from './heights.ts';
import { fetchPicture } from './picture-reads.ts';
import { hasPictureFailed, pictureTail } from './pictures.ts';
import type { Look } from './pose-key.ts';
import type { SceneState } from './state.ts';
import { viewOf } from './view.ts';

/**
 * Leaves that may ask in one call, the largest on screen first. One leaf can start several reads:
 * its heights, their missing ancestors and its picture.
 */
const LEAVES = 160;
/** Nobody has asked for it again in this time. */
const KEPT_MS = 2500;

/**
 * Both are overwritten by every call, so nothing that outlives a call may hold on to them.
 */
const frustum = new Frustum();
const scratch = new Box3();

/** A tile's heights where the live view wants none of them. */
export const isPreOnly = (s: SceneState, tag: JobTag): boolean =>
  tag.pre === true &&
  (tag.kind === 'merc-h'
    ? !s.wantedHeights.has(key(tag.z as number, tag.x as number, tag.y as number))
    : !s.wantedPics.has(tag.key as string));

/** Answers how many reads it started. */
export function preload(s: SceneState, { camera, viewH, exag, fogFar, imgOn }: Look) {
  const { cov, splitPx, mergeFrac, maxZ, rootZ, maxNodes } = s;
  if (!cov || s.disposed || s.shot) return 0;
  // First: the read of an old want may have been dropped, and has to start again.
  for (const wants of [s.preload.heights, s.preload.pictures]) {
    // A want left in the map would count as already asked for, and its read would never start
    // again. One noted at 1000 ms and not renewed is gone from 3500 on.
    for (const [wantKey, want] of wants) if (want.untilMs <= s.now()) wants.delete(wantKey);
  }
  const untilMs = s.now() + KEPT_MS;
  const view = viewOf(s, camera, frustumOf(camera, frustum), pxPerM(camera, viewH), exag, fogFar);
  // The cut for the coming camera stays local; the scene's own is not replaced.
  const cut = selectNodes(view, cov, { splitPx, mergeFrac, maxZ, rootZ, maxNodes });
  const budget = heightsBudget(s);
  let started = 0;

  const askHeights = (tile: Tile, { px, dist }: CutLeaf) => {
    const tileKey = key(...tile);
    // What is absent or has failed is the live view's to ask for again.
    if (s.liveHeights(tileKey) || s.missing404.has(tileKey) || s.failedHeights.has(tileKey)) return;
    const isWanted = s.preload.heights.has(tileKey);
    const [z, x, y] = tile;
    // A repeated want keeps its first request, with the size and distance of that time. Only its
    // term is prolonged.
    const request: HeightsRequest = s.preload.heights.get(tileKey)?.request ?? {
      ...common(s, tile, exag, px, dist),
      z,
      x,
      y,
      hole: false,
    };
    s.preload.heights.set(tileKey, { untilMs, request });
    // The want is noted even when a read is already pending, but no second one starts.
    if (isWanted || s.heightsPending.has(tileKey)) return;
    fetchHeights(s, z, x, y);
    started++;
  };

  const askPicture = ({ z, x, y, key: nodeKey, px, dist }: CutLeaf) => {
    const tail = pictureTail(s, z, x, y);
    const pictureKey = nodeKey + tail;
    // A picture in the cache under its full key needs no read. One lent by another source has a
    // longer key and does not count.
    if (s.pictures.cache.has(pictureKey) || hasPictureFailed(s, pictureKey)) return;
    const wanted = s.preload.pictures.get(pictureKey);
    const request: PictureRequest = wanted?.request ?? {
      ...common(s, [z, x, y], exag, px, dist),
      key: pictureKey,
      nodeKey,
      tail,
      z,
      x,
      y,
      firstPic: true,
    };
    s.preload.pictures.set(pictureKey, { untilMs, request });
    if (wanted || s.pictures.reads.has(pictureKey)) return;
    fetchPicture(s, request);
    started++;
  };

  // Filtering makes a new array, so sorting leaves the cut as it was.
  const leaves = cut.leaves.filter(({ inView }) => inView).sort((a, b) => b.px - a.px);
  for (const leaf of leaves.slice(0, LEAVES)) {
    const { z, x, y, px } = leaf;
    const cap = cov.heightsSource(z, x, y)?.[0];
    // Without a source of heights the leaf is skipped altogether, its picture included.
    if (cap === undefined) continue;
    // A tile `z - cap` levels coarser is that many doublings wider, so `px` grows with it: a leaf
    // at level 14 with its source at 12 and 1.5 px gives 2 * 1.5 * 4 = 12. The level asked for
    // then lies `up` above the source's, but never above the root.
    const up = heightsLevelsUp(2 * px * 2 ** (z - cap), budget, cap - rootZ);
    const source = sourceAt(s, z, x, y, Math.max(rootZ, cap - up));
    if (!source) continue;
    // Ancestors are asked for before the source itself, with the size and distance of the leaf
    // that needs them.
    for (const tile of missingAncestors(s, source)) askHeights(tile, leaf);
    askHeights(source, leaf);
    if (imgOn && z <= maxZ) askPicture(leaf);
  }

  // A call that merely prolonged wants changes no order.
  if (started) s.options.onResort?.();
  return started;
}

function common(s: SceneState, tile: Tile, exag: number, px: number, dist: number) {
  const { min, max } = s.boxFor(...tile, exag, scratch);
  // Copied into arrays, as the next tile overwrites the shared box while the request lives on.
  const box = { min: min.toArray(), max: max.toArray() };
  return { box, px, dist, inView: false, pre: true } as const;
}

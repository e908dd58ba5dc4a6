// A pass's pictures: taking wrong ones from the nodes in view, and asking for those that are missing.
import { Box3, type Frustum, type PerspectiveCamera } from 'three';
import { key, parseKey } from '../../geo/mercator.ts';
import { isWinterPictureKey } from '../../shading/map-look.ts';
import { distanceTo, nodeTexelPx } from '../cut/screen-size.ts';
import type { MercNode } from '../node/node.ts';
import type { PictureRequest } from '../requests.ts';
import { abortDroppedPictures, fetchPicture } from './picture-reads.ts';
import { applyBestPicture, clearPicture, hasPictureFailed, pictureTail } from './pictures.ts';
import { isTooLate } from './request-cap.ts';
import type { SceneState } from './state.ts';

export interface PictureView {
  readonly camera: PerspectiveCamera;
  readonly frustum: Frustum;
  /** CSS pixels a metre at a metre's distance. */
  readonly K: number;
  readonly exag: number;
  /** Pictures were drawn in the pass before. */
  readonly wereOn: boolean;
}

const scratch = new Box3();

/** A summer picture may stay until the winter one has come, if it stands in for it. */
function hasWrongSeason(s: SceneState, node: MercNode, tail: string): boolean {
  if (isWinterPictureKey(node.picTail)) return !s.pictures.winter;
  return (
    isWinterPictureKey(tail) && !node.picSeasonFallback && !hasPictureFailed(s, node.key + tail)
  );
}

/** Answers whether reads were started, and whether a node let go of a picture. */
export function requestPictures(
  s: SceneState,
  { camera, frustum, K, exag, wereOn }: PictureView,
): { issued: boolean; released: boolean } {
  let released = false;
  let issued = false;
  s.wantedPics = new Map();
  if (!s.imgOn) {
    for (const node of s.drawn.values()) {
      if (node.picKey === null) continue;
      clearPicture(s, node);
      released = true;
    }
    abortDroppedPictures(s);
    return { issued, released };
  }

  const candidates: PictureRequest[] = [];
  const { cache, reads } = s.pictures;
  const want = (
    { z, x, y }: Pick<MercNode, 'z' | 'x' | 'y'>,
    box: Box3,
    options: { firstPic: boolean; mustCome?: boolean; tail?: string },
  ) => {
    const { firstPic, mustCome, tail = pictureTail(s, z, x, y) } = options;
    const nodeKey = key(z, x, y);
    const pictureKey = nodeKey + tail;
    if (z > s.maxZ || cache.has(pictureKey)) return;
    const dist = distanceTo(box, camera.position);
    const widthM = box.max.x - box.min.x;
    if (!mustCome && !reads.has(pictureKey) && isTooLate(s, widthM, dist)) {
      s.capSkipped.pictures++;
      return;
    }
    candidates.push({
      key: pictureKey,
      nodeKey,
      tail,
      z,
      x,
      y,
      box: { min: box.min.toArray(), max: box.max.toArray() },
      px: nodeTexelPx(widthM, dist, K),
      dist,
      inView: true,
      firstPic,
    });
  };

  for (const node of s.drawn.values()) {
    if (!node.mesh.visible) continue;
    const tail = pictureTail(s, node.z, node.x, node.y);
    const isWrong = node.picKey !== null && hasWrongSeason(s, node, tail);
    if (isWrong) {
      clearPicture(s, node);
      released = true;
    }
    // Often the very same picture comes back, to stand in: the ground must not blink.
    const fade = !isWrong;
    if (!wereOn || node.picSearchTail !== tail) applyBestPicture(s, node, { fade });
    const showsOwn = node.picKey === node.key + tail;
    if (!showsOwn) want(node, node.boxObj, { firstPic: node.picKey === null, tail });
  }
  // Nodes that merge stay until the one that takes over has its picture.
  for (const [target, merge] of s.merges) {
    const [z, x, y] = parseKey(target);
    const box = s.boxFor(z, x, y, exag, scratch);
    merge.inView = frustum.intersectsBox(box);
    if (merge.inView) want({ z, x, y }, box, { firstPic: false, mustCome: true });
  }
  for (const leaf of s.wanted?.leaves ?? []) {
    if (!leaf.inView || s.drawn.has(leaf.key)) continue;
    want(leaf, s.boxFor(leaf.z, leaf.x, leaf.y, exag, scratch), { firstPic: true });
  }

  const ordered = s.shot?.sortPics?.(candidates, camera) ?? candidates.sort((a, b) => b.px - a.px);
  for (const request of ordered) s.wantedPics.set(request.key, request);
  for (const request of s.wantedPics.values()) {
    if (reads.has(request.key) || hasPictureFailed(s, request.key)) continue;
    fetchPicture(s, request);
    issued = true;
  }
  abortDroppedPictures(s);
  return { issued, released };
}

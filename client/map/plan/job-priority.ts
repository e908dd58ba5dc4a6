// What a download is worth now, by what it is for and where it lies on the screen. Asked for every waiting
// and running download whenever the camera moves, so it makes no objects.
import { Box3, type Frustum, type Vector3 } from 'three';
import {
  CLS,
  focusClass,
  PRIO_DIST_MAX,
  PRIO_ERR_MAX,
  priorityOf,
} from '../../core/net/job-priority.ts';
import type { JobTag, WorldBox } from '../../core/net/job-tag.ts';
import type { Frame } from '../../geo/frame.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import { boxOf, distanceTo, nodeTexelPx, texelPx } from '../../merc/cut/screen-size.ts';

/** The place that the user has just asked for by name. */
export interface FocusedPlace {
  /** "ski", "peak", "town" and others. */
  readonly kind: string;
  /** Metres of the range's frame. */
  readonly x: number;
  readonly z: number;
}

/** What the ranking asks of the map. Heights of the world are exaggerated by `exag`. */
export interface MapNow {
  readonly frame: Frame | null;
  readonly cells: {
    readonly tiles: ReadonlyMap<string, CellTile>;
    rect(cell: string): WorldRect;
  } | null;
  readonly exag: number;
  readonly cameraWorld: Vector3;
  readonly frustum: Frustum;
  /** CSS pixels that a metre takes at one metre. */
  readonly pxPerM: number;
  readonly focus: FocusedPlace | null;
  /** The overview hides the terrain scene. */
  readonly isOverview: boolean;
  readonly isMoving: boolean;
  /** The plan by which other days are read ahead. */
  readonly prefetchGen: number;
  /** Read ahead only: the live view does not want it. */
  preOnly(tag: JobTag): boolean;
  /** The order while a still view is sharpened; null at other times. */
  shotPriority(tag: JobTag, inView: boolean, distM: number): number | null;
}

/** Metres around a focused place that are loaded with it. */
const NEAR_VECTORS_M = 25_000;
const NEAR_GROUND_M = 12_000;
const COARSE_TEXEL_M = 120;
const CELL_RE = /[EW]\d{4}_N\d{4}/;

const keys = { cls: 0, inView: false, errPx: 0, dist: 0 };

function rated(cls: number, inView: boolean, errPx = 0, dist = 0): number {
  keys.cls = cls;
  keys.inView = inView;
  keys.errPx = errPx;
  keys.dist = dist;
  return priorityOf(keys);
}

const box = new Box3();

/** Math.hypot makes objects. */
const away = (x: number, z: number) => Math.sqrt(x * x + z * z);

const nearFocusW = (focus: FocusedPlace | null, x: number, z: number, radiusM: number) =>
  focus !== null && away(x - focus.x, z - focus.z) <= radiusM;

function rateVectors(tag: JobTag, now: MapNow, frame: Frame): number {
  const { focus, cameraWorld } = now;
  const { lon, lat } = tag;
  let dist = 0;
  // An index or an outline without a place belongs to every place.
  let near = true;
  if (lon !== undefined && lat !== undefined) {
    const x = (lon - frame.lon0) * frame.kx;
    const z = (frame.lat0 - lat) * frame.ky;
    dist = away(x - cameraWorld.x, z - cameraWorld.z);
    near = nearFocusW(focus, x, z, NEAR_VECTORS_M);
  }
  tag.focusNear = near;
  const errPx = focus?.kind === 'ski' && near ? PRIO_ERR_MAX : 0;
  return rated(focusClass(CLS.VECTOR, 'vec', near, focus), true, errPx, dist);
}

function nodeClass({ kind, hole, spec, firstPic }: JobTag): number {
  if (kind === 'merc-img') return firstPic ? CLS.IMAGE : CLS.REFINE;
  if (hole) return CLS.HOLE;
  return spec ? CLS.SPECULATIVE : CLS.SNOW;
}

function rateNode(tag: JobTag, { min, max }: WorldBox, now: MapNow): number | null {
  const isPicture = tag.kind === 'merc-img';
  box.min.set(min[0], min[1], min[2]);
  box.max.set(max[0], max[1], max[2]);
  const near = nearFocusW(now.focus, (min[0] + max[0]) / 2, (min[2] + max[2]) / 2, NEAR_GROUND_M);
  tag.focusNear = near;
  const inView = now.frustum.intersectsBox(box);
  const dist = distanceTo(box, now.cameraWorld);
  if (!near) {
    const shot = now.shotPriority(tag, inView, dist);
    if (shot !== null) return shot;
  }
  if (tag.pre && now.preOnly(tag)) {
    return rated(isPicture ? CLS.IMAGE : CLS.SNOW, false, tag.px, tag.dist);
  }
  if (isPicture && !near && !inView && now.isMoving) return null;
  const errPx = inView ? nodeTexelPx(max[0] - min[0], dist, now.pxPerM) : 0;
  return rated(nodeClass(tag), (inView || near) && !tag.spec, errPx, dist);
}

function cellClass({ what, url }: JobTag, tile: CellTile | undefined): number {
  const isField = what === 'field' || (what === undefined && url?.includes('/cells/') === true);
  // No hole for want of heights: the ground is drawn from others than the cells' own.
  const isMissing = tile && !(isField ? tile.fieldA : tile.tier);
  return isMissing ? CLS.SNOW : CLS.REFINE;
}

function rateRaster(tag: JobTag, now: MapNow, cells: NonNullable<MapNow['cells']>): number | null {
  const { url = '', what, gen } = tag;
  if (tag.prefetch) {
    const isOutdated = gen !== undefined && gen !== now.prefetchGen;
    return isOutdated ? null : rated(CLS.SPECULATIVE, false, 0, PRIO_DIST_MAX);
  }
  if (what === 'overview' || url.includes('/overview/') || url.includes('index.json')) {
    return rated(CLS.HOLE, true, PRIO_ERR_MAX);
  }
  tag.cell ??= CELL_RE.exec(url)?.[0];
  const { cell } = tag;
  if (!cell) return rated(CLS.SNOW, true);
  const tile = cells.tiles.get(cell);
  const rect = tile?.rect ?? cells.rect(cell);
  const { focus, cameraWorld } = now;
  const near = nearFocusW(focus, rect[0] + rect[2] / 2, rect[1] + rect[3] / 2, NEAR_GROUND_M);
  tag.focusNear = near;
  boxOf(rect, tile?.heights ?? null, now.exag, box);
  const errPx = texelPx(COARSE_TEXEL_M, box, now.frustum, cameraWorld, now.pxPerM);
  const cls = focusClass(cellClass(tag, tile), 'ground', near, focus);
  return rated(cls, errPx > 0 || near, errPx, distanceTo(box, cameraWorld));
}

/** Smaller goes first; null when nobody wants the download any more. */
export function jobPriority(tag: JobTag | undefined, now: MapNow): number | null {
  const { cells, frame } = now;
  if (!tag || !cells || !frame) return rated(CLS.SNOW, false);
  if (tag.kind === 'vec') return rateVectors(tag, now, frame);
  if (tag.merc && !tag.pre && now.isOverview) return null;
  if (tag.merc && tag.box) return rateNode(tag, tag.box, now);
  return tag.kind === 'nq' ? rateRaster(tag, now, cells) : rated(CLS.REFINE, false);
}

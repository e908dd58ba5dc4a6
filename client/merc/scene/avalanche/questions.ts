// What others ask of the avalanche layer on the drawn ground.
import type { Texture, Vector3Like } from 'three';
import type { UnitRect } from '../../../geo/rectangles.ts';
import type {
  AvyReadout,
  AvyRegionRaster,
  AvyTerrainRaster,
  SpotTerrain,
} from '../../../ground/avy-layer.ts';
import type { HeightFunction } from '../../../ground/ground-questions.ts';
import type { MercNode } from '../../node/node.ts';
import { heightAt, nodeAt, rowShareOf } from '../queries.ts';
import type { SceneState } from '../state.ts';
import { memoOf } from './nodes.ts';
import { ensureTerrain } from './terrain.ts';

/** What the layer is asked with: two rasters, and the place in each of them. Far ground has no terrain. */
type Question = readonly [
  terrain: AvyTerrainRaster | null,
  region: AvyRegionRaster,
  u: number,
  v: number,
  cu: number,
  cv: number,
];

/** Of what the node draws, so that a reading tells the colour on the ground; null while it draws nothing. */
function askDrawn(node: MercNode, u: number, v: number): Question | null {
  const worn = memoOf(node);
  const terrain = worn && pixelsOf(worn.avyTer);
  const region = worn && pixelsOf(worn.avyReg);
  if (!worn || !terrain || !region) return null;
  const own = node.hSrc.avyTer;
  const [n, fn, fineY] = worn.avyDim;
  // What a node has not from its own heights was put together from coarser ones.
  const coarse = own?.tex === worn.avyTer ? own.coarse : true;
  return [
    { u8: terrain.data, w: terrain.width, n, fn, fineY, coarse },
    { u8: region.data, n: region.width },
    ...within(worn.avyTerRect, u, v),
    ...within(worn.avyRegRect, u, v),
  ];
}

function pixelsOf({ image }: Texture): { data: Uint8Array; width: number } | null {
  const { data, width } = image as { data?: unknown; width: number };
  return data instanceof Uint8Array ? { data, width } : null;
}

const within = ([left, top, width, height]: UnitRect, u: number, v: number) =>
  [left + u * width, top + v * height] as const;

/** Of what the node would draw if the layer were shown. */
function askReady(
  { options: { cellSource } }: SceneState,
  { hSrc, hRect }: MercNode,
  [x, z, u, v]: readonly [x: number, z: number, u: number, v: number],
): Question | null {
  const terrain = hSrc.avyTer && !hSrc.dead && !hSrc.avyTer.dead ? hSrc.avyTer : null;
  const cell = cellSource?.tileAt(x, z);
  const region = cell && (cell.avyReg ?? cellSource?.avy.reg.get(cell.cell));
  if (!cell || !region) return null;
  const [x0, z0, width, depth] = cell.rect;
  return [terrain, region, ...within(hRect, u, v), (x - x0) / width, (z - z0) / depth];
}

/**
 * What the layer says of a point; null where its terrain or its region has not been read. A spot's own terrain answers
 * unless finer ground is drawn.
 */
export function avalancheAt(
  s: SceneState,
  x: number,
  z: number,
  spot?: SpotTerrain | null,
): AvyReadout | null {
  const { cellSource } = s.options;
  const node = nodeAt(s, x, z);
  if (!cellSource || !node) return null;
  const [u, v] = [(x - node.rect[0]) / node.rect[2], rowShareOf(node.poly, z)];
  const drawn = askDrawn(node, u, v) ?? askReady(s, node, [x, z, u, v]);
  if (!drawn) return null;
  const [terrain, region, , , cu, cv] = drawn;
  const own = terrain?.coarse === false ? null : spot;
  const question: Question = own ? [own, region, own.u, own.v, cu, cv] : drawn;
  return cellSource.avy.at(...question, own?.heightM ?? heightAt(s, x, z), {
    x,
    z,
    heightAt: (atX, atZ) => heightAt(s, atX, atZ),
    landcoverAt: (atX, atZ) => cellSource.landcoverAtAny(atX, atZ, () => cellSource.avy.onData?.()),
  });
}

/** Computes what a point needs while the layer is off; calls back for each part that comes. */
export function ensureAvalancheAt(s: SceneState, x: number, z: number, ready: () => void): void {
  s.options.cellSource?.ensureSpotRegion(x, z, ready);
  const entry = nodeAt(s, x, z)?.hSrc;
  if (!entry || entry.dead) return;
  const held = ensureTerrain(s, entry, { force: true });
  if (typeof held !== 'boolean') void held.then((is) => is && ready());
}

/** Nodes that draw computed terrain: metres from the camera to the middle, and of the longer side. */
export function avyNearTiles(
  s: SceneState,
  camera: Vector3Like,
  groundAt: HeightFunction,
): { d: number; size: number }[] {
  const near: { d: number; size: number }[] = [];
  for (const { rect, mat } of s.drawn.values()) {
    if (!(mat.uniforms.hasAvy.value > 0)) continue;
    const [x0, z0, width, depth] = rect;
    const [x, z] = [x0 + width / 2, z0 + depth / 2];
    const y = (groundAt(x, z) || 0) * s.shared.exag.value;
    const d = Math.hypot(x - camera.x, y - camera.y, z - camera.z);
    near.push({ d, size: Math.max(width, depth) });
  }
  return near;
}

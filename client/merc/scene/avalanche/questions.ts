// What others ask of the avalanche layer on the drawn ground.
import type { Vector3Like } from 'three';
import type { AvyReadout } from '../../../ground/avy-layer.ts';
import type { HeightFunction } from '../../../ground/ground-questions.ts';
import { heightAt, nodeAt, rowShareOf } from '../queries.ts';
import type { SceneState } from '../state.ts';
import { ensureTerrain } from './terrain.ts';

const liveTerrain = (s: SceneState, x: number, z: number) => {
  const node = nodeAt(s, x, z);
  const terrain = node && !node.hSrc.dead ? node.hSrc.avyTer : null;
  return terrain && !terrain.dead ? { node, terrain } : null;
};

/** What the layer says of a point; null where its terrain or its region has not been read. */
export function avalancheAt(s: SceneState, x: number, z: number): AvyReadout | null {
  const { cellSource } = s.options;
  const found = liveTerrain(s, x, z);
  const cell = cellSource?.tileAt(x, z);
  const region = cell && (cell.avyReg ?? cellSource?.avy.reg.get(cell.cell));
  if (!cellSource || !found?.node || !cell || !region || region.dead) return null;
  const { hRect, rect, poly } = found.node;
  const [left, top, width, height] = hRect;
  const [u, v] = [(x - rect[0]) / rect[2], rowShareOf(poly, z)];
  const [x0, z0, cellWidth, cellDepth] = cell.rect;
  const { avy } = cellSource;
  return avy.at(
    found.terrain,
    region,
    left + u * width,
    top + v * height,
    (x - x0) / cellWidth,
    (z - z0) / cellDepth,
    heightAt(s, x, z),
    {
      x,
      z,
      heightAt: (atX, atZ) => heightAt(s, atX, atZ),
      landcoverAt: (atX, atZ) => cellSource.landcoverAtAny(atX, atZ, () => avy.onData?.()),
    },
  );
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

// Avalanche terrain on nodes.
import type { Vector3Like } from 'three';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { SceneState } from './state.ts';

/** Nodes that draw some: metres from the camera to the middle, and of the longer side. */
export function avyNearTiles(
  s: SceneState,
  camera: Vector3Like,
  heightAt: HeightFunction,
): { d: number; size: number }[] {
  const near: { d: number; size: number }[] = [];
  for (const { rect, mat } of s.drawn.values()) {
    if (!(mat.uniforms.hasAvy.value > 0)) continue;
    const [x0, z0, width, depth] = rect;
    const [x, z] = [x0 + width / 2, z0 + depth / 2];
    const y = (heightAt(x, z) || 0) * s.shared.exag.value;
    const d = Math.hypot(x - camera.x, y - camera.y, z - camera.z);
    near.push({ d, size: Math.max(width, depth) });
  }
  return near;
}

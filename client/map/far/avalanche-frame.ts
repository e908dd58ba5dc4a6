// Where the computed slopes of the avalanche layer give way to the danger levels of far ground. The
// distances follow the slopes that are there softly, as those come and go.
import type { Vector3Like } from 'three';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { FADE_EASE, fadeRange } from '../../shading/avy-far.ts';
import type { MapTerrainScene } from '../scene/terrain-scene.ts';

/** Metres that nobody sees. */
const CLOSE_M = 1;
const FRAME_MS = 1000 / 60;

/**
 * Answers whether the distances are still on their way: the next frame is to be drawn. `sinceMs` is the time since the
 * last frame, 0 after a rest. Followed frame by frame, they would keep a slow device drawing for most of a minute.
 */
export function avyFarFrame(
  { avyNow, avyFarK }: Pick<SharedUniforms, 'avyNow' | 'avyFarK'>,
  merc: Pick<MapTerrainScene, 'avyNearTiles' | 'heightAt'>,
  camera: Vector3Like,
  nowMs: number,
  sinceMs: number,
): boolean {
  avyNow.value = nowMs / 1000;
  const { value: fade } = avyFarK;
  if (fade.x < 0.5) return false;
  const { start, end } = fadeRange(merc.avyNearTiles(camera, merc.heightAt));
  const isThere = Math.abs(fade.y - start) + Math.abs(fade.z - end) < CLOSE_M;
  if (isThere || fade.z <= CLOSE_M) {
    fade.y = start;
    fade.z = end;
    return false;
  }
  const share = 1 - (1 - FADE_EASE) ** Math.max(1, sinceMs / FRAME_MS);
  fade.y += share * (start - fade.y);
  fade.z += share * (end - fade.z);
  return true;
}

// The ground as it is drawn: how high it is, and where its places stand in the window.
import { Vector3 } from 'three';
import type { TourEditorHost } from '../host.ts';

/** Metres of the range's frame. */
export type GroundPoint = readonly [x: number, z: number];
export type ScreenPoint = readonly [x: number, y: number];

export interface GroundOnScreen {
  /** Metres, not exaggerated; NaN where unknown. */
  heightAt(x: number, z: number): number;
  /** CSS pixels of the window; null where the place can't be on the screen. */
  toScreen(at: GroundPoint): ScreenPoint | null;
}

export function createDrawnGround(
  host: Pick<TourEditorHost, 'camera' | 'canvas' | 'exag' | 'ts'>,
): GroundOnScreen {
  const point = new Vector3();
  const heightAt = (x: number, z: number) => host.ts()?.finestHeightAt(x, z) ?? Number.NaN;
  return {
    heightAt,

    toScreen([x, z]) {
      const height = heightAt(x, z);
      if (!Number.isFinite(height)) return null;
      point.set(x, height * host.exag(), z).project(host.camera);
      if (point.z > 1) return null;
      const { clientWidth, clientHeight } = host.canvas;
      return [((point.x + 1) / 2) * clientWidth, ((1 - point.y) / 2) * clientHeight];
    },
  };
}

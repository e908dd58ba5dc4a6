// A tour on show in its setting: the tilted rectangle that the camera was squared to, outlined on the ground.
import type { LonLat } from '../../geo/lon-lat.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import { densify } from '../../route/line/densify.ts';
import type { TourEditorHost } from '../host.ts';

/** Quieter than any way on the map, or its sides would pass for two. */
const LOOK = { color: 0xaab4c3, width: 1.2, outlinePad: 1.4, outlineAlpha: 0.3 };
const STEP_M = 25;
const MOST_POINTS = 2400;
/** What one drawing of the ground may spend on laying the outline closer to it. */
const CUT_MS = 4;
const PROBE_M = 24;
const LEAST_OFF_M = 0.75;

export interface PlaneOutline {
  show(ring: readonly LonLat[]): void;
  clear(): void;
  frame: Draped['frame'];
  /** True when it is drawn differently. */
  redrape(): boolean;
}

export function createPlaneOutline(
  host: Pick<TourEditorHost, 'camera' | 'frame' | 'scene' | 'ts'>,
  heightAt: HeightFunction,
): PlaneOutline {
  const layer = new Draped(host.scene, { ...LOOK, fog: { ts: host.ts, near: 1, far: 1.12 } });
  /** Metres of the range's frame. */
  let middle: readonly [x: number, z: number] = [0, 0];

  function cut(): boolean {
    const ts = host.ts();
    if (!ts || !layer.has) return false;
    const { liftBase, liftDist } = layer.shared;
    const { x, y, z } = host.camera.position;
    const metres = Math.hypot(x - middle[0], y, z - middle[1]);
    const ground = {
      heightAt,
      stepAt: (atX: number, atZ: number) => 2 * ts.drawnStepAt(atX, atZ) || PROBE_M,
      tol: Math.max(LEAST_OFF_M, 0.5 * (liftBase.value + liftDist.value * metres)),
      epoch: ts.surface?.surfaceRevision ?? ts.drawnRev,
    };
    return layer.cutStep(ground, null, CUT_MS).changed;
  }

  return {
    show(ring) {
      const frame = host.frame();
      if (!frame || !ring.length) {
        layer.clear();
        return;
      }
      const closed = [...ring, ring[0]];
      const [lons, lats] = [closed.map(([lon]) => lon), closed.map(([, lat]) => lat)];
      layer.setData([densify(lons, lats, STEP_M, MOST_POINTS)]);
      layer.place(frame, heightAt);
      const mean = (all: readonly number[]) => all.reduce((sum, deg) => sum + deg, 0) / all.length;
      middle = frame.toWorld(mean(lons), mean(lats));
      cut();
    },

    clear: () => layer.clear(),
    frame: (...view) => layer.frame(...view),

    redrape() {
      const isMoved = layer.redrape(heightAt);
      return cut() || isMoved;
    },
  };
}

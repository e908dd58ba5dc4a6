// The pin of the spot that somebody picked. Its card is open wherever it lies, so it is always seen whole.
import type { LabelEngine } from '../map/ports/labels.ts';
import { seenShare } from '../places/labels/sight.ts';
import { createGroundDot } from './ground-dot.ts';
import type { SpotHost } from './host.ts';

const SIZE_PX = 19;
/** Else it would seem to stand on the mountain that hides it. */
const HIDDEN_ALPHA = 0.45;

export interface PinHost extends Pick<SpotHost, 'S' | 'map'> {
  readonly env: { readonly labels: Pick<LabelEngine, 'pin'> };
}

export function createPin(host: PinHost) {
  const { S, map, env } = host;
  const { drawn, put } = createGroundDot(host, 'pin', { color: 0xfbbf24, px: SIZE_PX });
  drawn.dotMat.depthTest = false;
  // No slope can cut it, so that it stands right on its place.
  drawn.shared.liftBase.value = 0;
  drawn.shared.liftDist.value = 0;
  const heightAt = (x: number, z: number) => S.ts?.sightHeightAt(x, z) ?? Number.NaN;

  return {
    put,
    /** Before every drawn frame, of a window in CSS pixels: names keep off it. */
    frame(width: number, height: number): void {
      const [mark] = drawn.marks;
      env.labels.pin = null;
      if (!mark || !Number.isFinite(mark.h)) return;
      const { x, z } = mark;
      const y = mark.h * S.exag;
      const { share } = seenShare(map.camera.position, x, y, z, S.exag, heightAt);
      drawn.dotMat.uniforms.alpha.value = HIDDEN_ALPHA + (1 - HIDDEN_ALPHA) * share;
      const at = map.projectPoint(x, y, z);
      if (at.z > 1) return;
      const [left, top] = [(width * (1 + at.x) - SIZE_PX) / 2, (height * (1 - at.y) - SIZE_PX) / 2];
      env.labels.pin = [left, top, left + SIZE_PX, top + SIZE_PX];
    },
  };
}

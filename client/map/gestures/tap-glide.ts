// A double tap or double click: halfway to the tapped point, which becomes the look point.
import { MathUtils, Vector3 } from 'three';
import { easeInOut } from '../camera/flight-path.ts';
import { createChain } from './ease.ts';
import type { Hand } from './hand.ts';
import { ZOOM } from './zoom-table.ts';

const { clamp, lerp } = MathUtils;

interface Way {
  readonly from: Vector3;
  readonly to: Vector3;
  /** Distance at the end over that at the start, and so far. */
  readonly factor: number;
  scale: number;
  /** Of the ground at the end: metres above the sea, NaN for unknown; and the exaggeration at the start. */
  readonly heightM: number;
  readonly exag: number;
  elapsedMs: number;
}

export interface TapGlide {
  to(target: Vector3): void;
  cancel(): void;
}

export function createTapGlide(hand: Hand): TapGlide {
  const { camera, controls, map } = hand;
  const { S, runtime, REDUCED } = map.env;
  const offset = new Vector3();
  let way: Way | null = null;

  const run = createChain(runtime, (sinceMs) => {
    if (!way) return false;
    way.elapsedMs += sinceMs;
    const k = REDUCED ? 1 : Math.min(1, way.elapsedMs / ZOOM.glideMs);
    const eased = easeInOut(k);
    const scale = lerp(1, way.factor, eased);
    // From afar the relief rises and the camera tilts back under the glide: the offset is scaled from
    // what it is now, and the look point stays on the ground.
    offset.subVectors(camera.position, controls.target).multiplyScalar(scale / way.scale);
    way.scale = scale;
    controls.target.lerpVectors(way.from, way.to, eased);
    const isKnown = !Number.isNaN(way.heightM);
    if (isKnown) controls.target.y += way.heightM * (S.exag - way.exag);
    map.lookExag = isKnown ? S.exag : way.exag;
    camera.position.addVectors(controls.target, offset);
    hand.commit();
    if (k < 1) return true;
    way = null;
    return false;
  });

  return {
    to(target) {
      const d = camera.position.distanceTo(controls.target);
      const nearest = Math.max(controls.minDistance, ZOOM.minAnchorDist);
      const factor = d > 1e-6 ? clamp(Math.max(ZOOM.glideFrom, nearest / d), 0, 1) : 1;
      offset.subVectors(camera.position, controls.target).multiplyScalar(factor).add(target);
      const to = target.clone();
      to.y += hand.riseAt(offset);
      const from = controls.target.clone();
      const heightM = map.cameraGroundAt(target.x, target.z);
      way = { from, to, factor, scale: 1, heightM, exag: S.exag, elapsedMs: 0 };
      run();
    },
    cancel() {
      way = null;
    },
  };
}

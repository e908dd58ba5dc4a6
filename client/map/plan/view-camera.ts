// A camera as it will stand in a view to come, made from the live one. Reused: it holds until the next call.
import { MathUtils, PerspectiveCamera } from 'three';
import type { PlannedView } from '../flight.ts';

const ahead = new PerspectiveCamera();

/** Clipping distances in metres for a view from `d`. */
const cameraPlanes = (d: number) => ({
  near: Math.max(5, (d / 250) * MathUtils.smoothstep(d, 26_000, 60_000)),
  far: Math.max(900_000, 6 * d),
});

export function cameraAt({ cp, t }: PlannedView, live: PerspectiveCamera): PerspectiveCamera {
  ahead.copy(live, false);
  ahead.position.copy(cp);
  ahead.lookAt(t);
  Object.assign(ahead, cameraPlanes(cp.distanceTo(t)));
  ahead.updateProjectionMatrix();
  return ahead;
}

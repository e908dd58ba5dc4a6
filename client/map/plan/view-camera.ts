// A camera as it will stand in a view to come, made from the live one. Reused: it holds until the next call.
import { PerspectiveCamera } from 'three';
import { cameraPlanes } from '../../geo/view-ramps.ts';
import type { PlannedView } from '../camera/flight.ts';

const ahead = new PerspectiveCamera();

export function viewCamera({ cp, t }: PlannedView, live: PerspectiveCamera): PerspectiveCamera {
  ahead.copy(live, false);
  ahead.position.copy(cp);
  ahead.lookAt(t);
  Object.assign(ahead, cameraPlanes(cp.distanceTo(t)));
  ahead.updateProjectionMatrix();
  return ahead;
}

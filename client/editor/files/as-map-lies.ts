// Shows a long tour whole: from further away the ground lies down, and the camera turns to look down on it.
import { CAM_FLAT_D0, CAM_FLAT_D1, cameraRamps } from '../../geo/view-ramps.ts';
import { restingTilt } from '../../map/far/tilt.ts';
import { fitAt, type TourPose, type TourViewport } from '../../route/fit/frame-tour.ts';
import type { Point3 } from '../../route/fit/plane.ts';

const STEP_M = 500;
const RAD = Math.PI / 180;

/** The nearest view that holds all points where the map lies as it does from there. `near` is for a landscape. */
export function asMapLies(points: readonly Point3[], near: TourPose, view: TourViewport): TourPose {
  if (near.dist <= CAM_FLAT_D0) return near;
  const seenFrom = (leastM: number): TourPose => {
    const { flat } = cameraRamps(leastM);
    const lower = ({ x, y, z }: Point3) => ({ x, y: y * (1 - flat), z });
    const tilt = restingTilt(near.tilt * RAD, flat) / RAD;
    return fitAt(points.map(lower), near.az, tilt, { ...view, leastM, center: lower(near) });
  };
  for (let dist = CAM_FLAT_D0; cameraRamps(dist).tiltFree; dist += STEP_M) {
    const pose = seenFrom(dist);
    if (pose.dist === dist) return pose;
  }
  return seenFrom(CAM_FLAT_D1);
}

// The camera pose that shows a whole tour: from below its slope, or across one that is long or without a slope.
import {
  bearing,
  buildPlaneBox,
  fitPlane,
  type PlaneBox,
  type PlaneFit,
  type Point3,
} from './plane.ts';

/** CSS pixels, and degrees of the camera's vertical view. */
export interface TourViewport {
  readonly fovDeg?: number;
  readonly W: number;
  readonly H: number;
  /** The part of the map that no panel covers. */
  readonly rect: { readonly l: number; readonly t: number; readonly r: number; readonly b: number };
}

/** Looks along the bearing `az` at a point `dist` metres away; `tilt` is 0 straight down. */
export interface TourPose extends Point3 {
  readonly az: number;
  readonly tilt: number;
  readonly dist: number;
}

export interface TourFrame extends TourPose {
  readonly plane: PlaneFit;
  readonly planeBox: PlaneBox | null;
  readonly how: 'plane' | 'best-az';
  readonly score?: number;
}

/** Share of the free part of the map that the tour takes up. */
const FILL = 0.9;
const TILT_MIN = 40;
const TILT_MAX = 60;
const RAD = Math.PI / 180;
/** What counts as a slope to look up at. */
const LEAST_SLOPE = 8;
const LEAST_R2 = 0.35;
const AZ_STEP = 15;
/** A long slope is seen from its side where that brings it so much nearer: this share of the distance. */
const SIDE_SHARE = 0.6;
const MOST_TURN = 90;
/** North up is what people know; each step away from it must save this share of the distance. */
const TURN_COST = 0.02;
const PASSES = 24;
const DAMPING = 0.9;

type Vector = readonly [x: number, y: number, z: number];

interface CameraFrame {
  /** Where the camera stands, and its axes. */
  readonly C: Vector;
  readonly f: Vector;
  readonly r: Vector;
  readonly u: Vector;
}

function pose(az: number, tilt: number, d: number, target: Vector): CameraFrame {
  const sinAz = Math.sin(az * RAD);
  const cosAz = Math.cos(az * RAD);
  const flat = Math.sin(tilt * RAD);
  const up = Math.cos(tilt * RAD);
  const f: Vector = [sinAz * flat, -up, -cosAz * flat];
  const r: Vector = [cosAz, 0, sinAz];
  const u: Vector = [sinAz * up, flat, -cosAz * up];
  return { C: [target[0] - d * f[0], target[1] - d * f[1], target[2] - d * f[2]], f, r, u };
}

/** Pixels; null with a point behind the camera. All points pass dozens of times, so no vectors are made for them. */
function bbox(
  pts: readonly Point3[],
  { C, f, r, u }: CameraFrame,
  tanHalf: number,
  W: number,
  H: number,
) {
  const focal = H / 2 / tanHalf;
  const box = { x0: Infinity, x1: -Infinity, y0: Infinity, y1: -Infinity };
  for (const p of pts) {
    const east = p.x - C[0];
    const up = p.y - C[1];
    const south = p.z - C[2];
    const depth = east * f[0] + up * f[1] + south * f[2];
    if (!(depth > 1)) return null;
    const x = W / 2 + (focal * (east * r[0] + up * r[1] + south * r[2])) / depth;
    const y = H / 2 - (focal * (east * u[0] + up * u[1] + south * u[2])) / depth;
    if (x < box.x0) box.x0 = x;
    if (x > box.x1) box.x1 = x;
    if (y < box.y0) box.y0 = y;
    if (y > box.y1) box.y1 = y;
  }
  return box;
}

/** Moves and backs off the camera until the points fill the free part of the map. */
export function fitAt(
  pts: readonly Point3[],
  az: number,
  tilt: number,
  {
    fovDeg = 50,
    W,
    H,
    rect,
    center,
    leastM = 300,
  }: TourViewport & { center: Point3; leastM?: number },
): TourPose {
  const tanHalf = Math.tan((fovDeg * RAD) / 2);
  const wide = rect.r - rect.l;
  const high = rect.b - rect.t;
  const ground = [Math.sin(az * RAD), -Math.cos(az * RAD)] as const;
  let { x, z } = center;
  const { y } = center;
  const reach = pts.reduce((most, p) => Math.max(most, Math.hypot(p.x - x, p.z - z)), 0);
  // From nearer, points behind the camera would send the fit away from the tour.
  let dist = Math.max(4000, leastM, 2 * reach);
  for (let pass = 1; pass <= PASSES; pass++) {
    const frame = pose(az, tilt, dist, [x, y, z]);
    const box = bbox(pts, frame, tanHalf, W, H);
    if (!box) {
      dist *= 1.5;
      continue;
    }
    const scale = Math.min(
      (FILL * wide) / Math.max(box.x1 - box.x0, 1),
      (FILL * high) / Math.max(box.y1 - box.y0, 1),
    );
    const metres = ((2 * dist * tanHalf) / H) * DAMPING;
    const dx = (rect.l + rect.r - box.x0 - box.x1) / 2;
    const dy = (rect.t + rect.b - box.y0 - box.y1) / 2;
    const ahead = dy / Math.cos(tilt * RAD);
    x += (-frame.r[0] * dx + ground[0] * ahead) * metres;
    z += (-frame.r[2] * dx + ground[1] * ahead) * metres;
    dist = Math.min(200_000, Math.max(leastM, dist / (1 + (scale - 1) * DAMPING)));
    const isThere = Math.abs(scale - 1) < 0.01 && Math.abs(dx) < 2 && Math.abs(dy) < 2;
    if (pass >= 5 && isThere) break;
  }
  return { az, tilt, dist, x, y, z };
}

/** `pts` lie along the tour, closely enough that long straight stretches weigh in. */
export function frameTour(pts: readonly Point3[], view: TourViewport): TourFrame {
  const plane = fitPlane(pts);
  const options = { ...view, center: plane.mean };

  /** The nearest of the poses around a bearing; each step away from it has its cost. */
  function nearest(az: number, tilt: number, mostTurn: number) {
    let best = fitAt(pts, az, tilt, options);
    let score = best.dist;
    for (let turn = AZ_STEP; turn <= mostTurn; turn += AZ_STEP) {
      for (const way of [turn, -turn]) {
        const fit = fitAt(pts, (az + way + 360) % 360, tilt, options);
        const turned = fit.dist * (1 + (TURN_COST * turn) / AZ_STEP);
        if (turned >= score - 1e-6) continue;
        best = fit;
        score = turned;
      }
    }
    return { best, score };
  }

  if (plane.slope >= LEAST_SLOPE && plane.r2 >= LEAST_R2) {
    const tilt = Math.min(TILT_MAX, Math.max(TILT_MIN, plane.slope));
    const up = fitAt(pts, bearing(plane.down + 180), tilt, options);
    const { best: side } = nearest(up.az, tilt, MOST_TURN);
    const pose = side.dist < SIDE_SHARE * up.dist ? side : up;
    return { ...pose, plane, planeBox: buildPlaneBox(pts, plane, pose.az), how: 'plane' };
  }
  const { best, score } = nearest(0, TILT_MIN, 180);
  return { ...best, plane, planeBox: buildPlaneBox(pts, plane, best.az), how: 'best-az', score };
}

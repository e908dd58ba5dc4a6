// Where the camera stands, as plain numbers; and putting it there.
import { MathUtils, Vector3 } from 'three';
import type { MapContext } from '../map-context.ts';
import type { WantedPose } from './pose.ts';

const { degToRad, radToDeg, clamp } = MathUtils;
/** Degrees; straight down has no bearing, and the horizon no ground. */
export const LEAST_TILT = 5;
export const MOST_TILT = 85;

/** The camera that looks at (x, y, z) from `d` metres; bearing and tilt are radians. */
export const cameraAt = (
  { x, y, z }: { readonly x: number; readonly y: number; readonly z: number },
  d: number,
  az: number,
  tilt: number,
): Vector3 =>
  new Vector3(
    x - Math.sin(az) * d * Math.sin(tilt),
    y + d * Math.cos(tilt),
    z + Math.cos(az) * d * Math.sin(tilt),
  );

type PoseShare = Pick<
  MapContext,
  | 'target'
  | 'cameraPose'
  | 'setCameraPose'
  | 'poseEnds'
  | 'moveTargetTo'
  | 'viewDistance'
  | 'polarAngle'
  | 'cameraFov'
  | 'distanceTo'
  | 'projectPoint'
  | 'onCameraChange'
  | 'setViewOffset'
  | 'clearViewOffset'
>;

export function createCameraPose(ctx: MapContext): PoseShare {
  // Both are taken once, when the map is put together, and everything below reads and writes these
  // same two objects.
  const { camera, controls } = ctx;
  const { S } = ctx.env;
  // Shared by cameraPose, distanceTo and projectPoint to spare a new vector in each frame. They
  // give back plain numbers, so nobody outside holds on to it.
  const scratch = new Vector3();

  const frame = () => {
    if (!S.frame) throw new Error('no range is built');
    return S.frame;
  };

  const viewDistance = () => camera.position.distanceTo(controls.target);

  function cameraPose() {
    // Undoes cameraAt: from the look point to the camera, -x is d·sin(az)·sin(tilt), z is
    // d·cos(az)·sin(tilt) and y is d·cos(tilt).
    const { x, y, z } = scratch.subVectors(camera.position, controls.target);
    const d = viewDistance();
    const [lon, lat] = frame().toGeo(controls.target.x, controls.target.z);
    // From -180 to 180: a camera on the +z side gives 0, one on the -x side 90.
    const az = radToDeg(Math.atan2(-x, z));
    // Below one metre the divisor stays 1, so a camera on its own look point gives 90 and not NaN.
    return { lon, lat, d, az, tilt: radToDeg(Math.acos(clamp(y / Math.max(d, 1), -1, 1))) };
  }

  /** Ends any motion, and looks. */
  function place(position: Vector3, target: Vector3): void {
    // The motion and the lift end first, and takePose comes after both vectors are set, so it
    // never meets a new target with an old position.
    ctx.fly = null;
    ctx.letGo();
    ctx.lift = 0;
    controls.target.copy(target);
    camera.position.copy(position);
    ctx.takePose();
    ctx.poke();
  }

  /** Metres above the sea where a pose looks; NaN where nothing is known of it. */
  const heightOf = ({ lon, lat, h }: WantedPose): number =>
    h ?? S.ts?.heightAt(...frame().toWorld(lon, lat)) ?? Number.NaN;

  // What the pose leaves out comes from the present view. Nothing is moved here.
  function poseEnds(pose: WantedPose, exag = S.exag) {
    const { lon, lat, dist, az, tilt } = pose;
    const now = cameraPose();
    const [x, z] = frame().toWorld(lon, lat);
    const heightM = heightOf(pose);
    // The present height already has its relief in it, so only a height in metres is multiplied:
    // 1000 m at 0.5 gives 500.
    const y = Number.isNaN(heightM) ? controls.target.y : heightM * exag;
    const target = new Vector3(x, y, z);
    const tiltDeg = clamp(tilt ?? now.tilt, LEAST_TILT, MOST_TILT);
    const from = cameraAt(target, dist ?? now.d, degToRad(az ?? now.az), degToRad(tiltDeg));
    return { target, camera: from };
  }

  return {
    target: () => ({ x: controls.target.x, y: controls.target.y, z: controls.target.z }),
    cameraPose,
    poseEnds,

    setCameraPose(pose) {
      const ends = poseEnds(pose);
      place(ends.camera, ends.target);
      // Without a known height the look point kept its old y, which still belongs to the earlier
      // relief.
      if (!Number.isNaN(heightOf(pose))) ctx.lookExag = S.exag;
      ctx.keepTilt();
    },

    moveTargetTo(x, y, z) {
      const to = new Vector3(x, Number.isNaN(y) ? controls.target.y : y, z);
      // Camera and look point move by the same step, so distance, bearing and tilt stay. This has
      // to be worked out before place overwrites the target.
      const position = camera.position.clone().add(to).sub(controls.target);
      const { lift } = ctx;
      place(position, to);
      // place sets the lift to 0, but the camera was moved together with its lift and still owes
      // it.
      ctx.lift = lift;
      if (!Number.isNaN(y)) ctx.lookExag = S.exag;
    },

    viewDistance,
    polarAngle: (d) =>
      Math.acos(clamp((camera.position.y - controls.target.y) / Math.max(d, 1), -1, 1)),
    cameraFov: () => camera.fov,
    distanceTo: (x, y, z) => camera.position.distanceTo(scratch.set(x, y, z)),

    projectPoint(x, y, z) {
      scratch.set(x, y, z).project(camera);
      return { x: scratch.x, y: scratch.y, z: scratch.z };
    },

    onCameraChange: (moved) => controls.addEventListener('change', moved),
    // The part has the size of the whole, so the picture is shifted by dx and dy and keeps its
    // scale.
    setViewOffset: (W, H, dx, dy) => camera.setViewOffset(W, H, dx, dy, W, H),
    clearViewOffset: () => camera.clearViewOffset(),
  };
}

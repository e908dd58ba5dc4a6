// Flies the camera, inside the frame loop alone, so that camera and picture move in the same frame.
import { MathUtils, Vector3 } from 'three';
import { cameraRamps, PLANES_D1 } from '../../geo/view-ramps.ts';
import { FLAT_TILT } from '../far/tilt.ts';
import { isBeyondGround } from '../gestures/range-ground.ts';
import type { MapContext } from '../map-context.ts';
import type { FlyToOptions } from '../map-handle.ts';
import { cameraAt } from './camera-pose.ts';
import type { Flight, PoseFlight } from './flight.ts';
import { easeInOut, flightShape, flightShare, LOOK_AHEAD_MS, viewsAhead } from './flight-path.ts';
import { INTO_VALLEYS_RAD } from './fly-dist.ts';
import { createSettling } from './settling.ts';

const { clamp, degToRad } = MathUtils;

const FLIGHT_MS = 1500;
const TURN_MS = 520;
/** Metres to a place that nobody gave a distance for. */
const PLACE_M = 9000;
const LANDING_M = 10_000;
/** Radians from straight down: a landing's tilt, and the most that is kept of the present one on a way to a place. */
export const HOME_PHI = 1.1;
const MOST_PLACE_TILT = 1.15;
/** Metres above the sea where no heights are loaded. */
const UNKNOWN_GROUND_M = 2000;
/** Nearer to north the needle shows nothing; radians and metres. */
const LEAST_TURN = 0.004;
const LEAST_RADIUS_M = 1;
/** Metres that no view shifts by. */
const SAME_M = 0.5;

type FlightShare = Pick<
  MapContext,
  | 'fly'
  | 'startFly'
  | 'startFlyTo'
  | 'flyTo'
  | 'flyToPose'
  | 'flyArc'
  | 'faceNorth'
  | 'landingPose'
  | 'flyViews'
  | 'setFlyHook'
  | 'stepFlight'
>;

export function createFlights(ctx: MapContext): FlightShare {
  const { camera, controls } = ctx;
  const { env } = ctx;
  const { S, runtime } = env;
  const inTime = (ms: number) => (env.REDUCED ? 0 : ms);
  let flyHook: ((lon: number, lat: number, dist: number) => void) | undefined;
  /** Under the end's look point: metres, NaN where unknown, and the exaggeration of the end's heights. */
  let endGround = { heightM: Number.NaN, exag: 1 };
  /** A flight sets heights anew in each step, so what the floor added in the last one is gone. */
  let liftM = 0;
  const settling = createSettling(ctx, () => endGround.exag);

  function launch(flight: Flight): void {
    ctx.fly = flight;
    liftM = flight.arc ? ctx.lift : 0;
    ctx.keepTilt(); // the one that it brings
    ctx.shotLoop.onCameraMove();
    env.onAvyCameraMove?.();
    ctx.poke();
  }

  const startFly: FlightShare['startFly'] = (p1, t1, { dur = FLIGHT_MS, hop } = {}) => {
    ctx.userJump();
    const { target } = controls;
    const isThere = p1.distanceTo(camera.position) < SAME_M && t1.distanceTo(target) < SAME_M;
    const shape = flightShape(Math.hypot(t1.x - target.x, t1.z - target.z), dur);
    endGround = { heightM: ctx.cameraGroundAt(t1.x, t1.z), exag: ctx.exagAt(p1.distanceTo(t1)) };
    ctx.lodLast = Number.NEGATIVE_INFINITY;
    settling.goal = null;
    ctx.letGo();
    launch({
      t0: runtime.ticksMs(),
      dur: isThere ? 0 : inTime(shape.dur),
      hop: hop ?? shape.hop,
      p0: camera.position.clone(),
      q0: target.clone(),
      p1: p1.clone(),
      t1: t1.clone(),
    });
  };

  const flyArc: FlightShare['flyArc'] = (arc, ms = TURN_MS) =>
    launch({ t0: runtime.ticksMs(), dur: inTime(ms), arc });

  /** The ends of a flight to a place, with the heights that hold once the relief has come to rest. */
  function endsAt(lon: number, lat: number, { dist: wanted = PLACE_M, y, phi, az }: FlyToOptions) {
    if (!S.frame) throw new Error('no range is built');
    const [x, z] = S.frame.toWorld(lon, lat);
    const isBeyond = S.globe !== null && isBeyondGround(S, x, z); // else the view ends at the edge
    if (isBeyond) void env.ovLoad(); // the flight is over before a slow link has brought it
    // From nearer by the coarse relief is a blur.
    const dist = isBeyond ? Math.max(PLANES_D1, wanted) : wanted;
    const loadedM = ctx.cameraGroundAt(x, z);
    const heightM = y ?? (Number.isNaN(loadedM) ? UNKNOWN_GROUND_M : loadedM);
    const t1 = new Vector3(x, heightM * ctx.exagAt(dist), z);
    // A flight over the flat map would rise to lean over it, only to sink back after the landing.
    const leastTilt = cameraRamps(dist).tiltFree ? INTO_VALLEYS_RAD : FLAT_TILT;
    const present = ctx.polarAngle(ctx.viewDistance());
    const tilt = phi ?? clamp(present, leastTilt, MOST_PLACE_TILT);
    const bearing = degToRad(az ?? ctx.cameraPose().az);
    return { t1, p1: cameraAt(t1, dist, bearing, tilt), dist };
  }

  /**
   * Relief that rises or sinks lifts camera and look point, also after the landing. The end is set lower or
   * higher by what is still to come.
   */
  function moveAlong({ p0, q0, p1, t1, hop }: PoseFlight, e: number): void {
    const { heightM, exag } = endGround;
    const isKnown = !Number.isNaN(heightM);
    const toCome = isKnown ? e * heightM * (S.exag - exag) : 0;
    ctx.lookExag = isKnown ? S.exag : exag;
    camera.position.lerpVectors(p0, p1, e);
    camera.position.y += Math.sin(Math.PI * e) * hop + toCome;
    controls.target.lerpVectors(q0, t1, e);
    controls.target.y += toCome;
  }

  /**
   * Between the frames of a slow device, a plan takes longer: given up each time, none would end before the
   * flight does. Only that of the view it leaves is given up.
   */
  const isPassDue = (now: number) =>
    now - ctx.lodLast >= (ctx.isPlanning ? Number.POSITIVE_INFINITY : LOOK_AHEAD_MS);

  /** Not within the frame, which has the ground to draw as well. */
  function planPass(now: number): void {
    ctx.lodLast = now;
    env.runtime.after(0, () => {
      ctx.resortQueue();
      void ctx.updateLOD();
    });
  }

  return {
    fly: null,
    startFly,
    startFlyTo: (x, y, z, targetX, targetY, targetZ, options) =>
      startFly(new Vector3(x, y, z), new Vector3(targetX, targetY, targetZ), options),
    flyArc,

    flyTo(lon, lat, options = {}) {
      ctx.lift = 0;
      const { p1, t1, dist } = endsAt(lon, lat, options);
      startFly(p1, t1);
      if (options.y === undefined) settling.goal = { x: t1.x, z: t1.z, dist };
      flyHook?.(lon, lat, dist);
    },

    flyToPose(pose, options) {
      const { camera: p1, target: t1 } = ctx.poseEnds(
        pose,
        ctx.exagAt(pose.dist ?? ctx.viewDistance()),
      );
      ctx.lift = 0;
      startFly(p1, t1, options);
      if (pose.h === undefined) settling.goal = { x: t1.x, z: t1.z, dist: p1.distanceTo(t1) };
      return new Promise((landed) => {
        const end = ctx.view.onFrame(() => {
          if (ctx.fly) return;
          end();
          landed();
        });
      });
    },

    faceNorth() {
      const { target } = controls;
      const { x, y, z } = camera.position;
      const radiusM = Math.hypot(x - target.x, z - target.z);
      const from = degToRad(ctx.compassAngle());
      if (Math.abs(from) < LEAST_TURN || radiusM < LEAST_RADIUS_M) return;
      flyArc((e) => {
        const angle = from * (1 - e);
        camera.position.set(
          target.x + Math.sin(angle) * radiusM,
          y,
          target.z + Math.cos(angle) * radiusM,
        );
      });
    },

    landingPose: (lon, lat, dist = LANDING_M, phi = HOME_PHI) => endsAt(lon, lat, { dist, phi }),
    flyViews: (now = runtime.ticksMs()) => viewsAhead(ctx.fly, now),
    setFlyHook(hook) {
      flyHook = hook;
    },

    stepFlight(now) {
      const { fly } = ctx;
      const hasSettled = settling.step(now);
      if (!fly) return hasSettled;
      const share = flightShare(fly, now);
      ctx.lift = liftM;
      if (env.REDUCED && !fly.arc) ctx.settleRelief(fly.p1.distanceTo(fly.t1));
      if (fly.arc) fly.arc(easeInOut(share));
      else moveAlong(fly, easeInOut(share));
      camera.lookAt(controls.target);
      if (share === 1) {
        ctx.fly = null;
        ctx.lodTimer?.();
        ctx.lodTimer = null;
        planPass(now);
      } else if (!fly.arc && isPassDue(now)) planPass(now);
      return true;
    },
  };
}

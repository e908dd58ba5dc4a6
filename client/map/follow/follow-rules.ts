// When the map follows its user, turns with the compass, and lets go. Pure. Bearings are degrees
// clockwise from north, positions metres of the range's frame (x east, y up, z south).
import { MathUtils, type Vector3Like } from 'three';
import { easeShare } from '../../geo/ease.ts';
import { angleDiff, wrap360 } from '../camera/angles.ts';
import { compassRotation } from '../camera/compass.ts';

const { degToRad } = MathUtils;

/** One gesture that turns the view by more degrees takes it off the compass. */
const ROT_DEG = 10;
/** One that moves the look point by more than this share of the view distance ends following. */
const PAN_FRAC = 0.06;
/** Seconds: of the camera's eases to a new place and heading, and of the compass's smoothing. */
export const TAU_POS = 0.35;
export const TAU_TURN = 0.22;
const TAU_SMOOTH = 0.28;
/** Milliseconds that a heading counts; some phones tell one only when it changes. */
export const HEAD_FRESH_MS = 3000;
export const HEAD_FRESH_EVENT_MS = 600_000;
/** Milliseconds after an input in which its user still steers. */
export const ACTIVE_MS = 700;
/** Degrees of error from which the compass wants calibrating, and up to which it is good again. */
const POOR_ON = 30;
const POOR_OFF = 20;

export type FollowState = 'off' | 'locating' | 'follow' | 'heading';
export type FollowEvent = 'press' | 'located' | 'failed' | 'pan' | 'rotate';

const NEXT: Readonly<Record<FollowState, Partial<Record<FollowEvent, FollowState>>>> = {
  off: { press: 'locating' },
  locating: { located: 'follow', failed: 'off' },
  follow: { press: 'heading', pan: 'off' },
  heading: { press: 'follow', pan: 'off', rotate: 'follow' },
};

/** `heading`: the compass tells one now. */
export function nextState(
  state: FollowState,
  event: FollowEvent,
  { heading = false } = {},
): FollowState {
  const next = NEXT[state][event] ?? state;
  return next === 'heading' && !heading ? state : next;
}

export interface HeadingFilter {
  /** NaN before the first reading. */
  readonly value: number;
  /** Answers the smoothed heading. */
  push(degrees: number, nowMs: number): number;
  reset(): void;
}

export function createHeadingFilter(tau = TAU_SMOOTH): HeadingFilter {
  let value = Number.NaN;
  let atMs = 0;
  return {
    get value() {
      return value;
    },
    push(degrees, nowMs) {
      if (!Number.isFinite(degrees)) return value;
      const share = Number.isNaN(value) ? 1 : easeShare((nowMs - atMs) / 1000, tau);
      const from = Number.isNaN(value) ? degrees : value;
      value = wrap360(from + angleDiff(degrees, from) * share);
      atMs = nowMs;
      return value;
    },
    reset() {
      value = Number.NaN;
    },
  };
}

/** Whether to ask for calibration: degrees of error, the sensor's own word (0 is bad), and the last answer. */
export function compassPoor(accuracy: number | null, status: number | null, was: boolean): boolean {
  if (status === 0) return true;
  return accuracy !== null && accuracy > (was ? POOR_OFF : POOR_ON);
}

export interface FollowPose {
  readonly cx: number;
  readonly cy: number;
  readonly cz: number;
  readonly tx: number;
  readonly ty: number;
  readonly tz: number;
}

export const poseOf = (camera: Vector3Like, lookPoint: Vector3Like): FollowPose => ({
  cx: camera.x,
  cy: camera.y,
  cz: camera.z,
  tx: lookPoint.x,
  ty: lookPoint.y,
  tz: lookPoint.z,
});

/** Where the view looks. */
export const bearingOf = (camera: Vector3Like, lookPoint: Vector3Like): number =>
  wrap360(-compassRotation({ camera, target: lookPoint }));

/** Swings the camera about the look point, at its height and distance. */
export function faceBearing(
  camera: { x: number; z: number },
  lookPoint: Vector3Like,
  bearing: number,
): void {
  const across = Math.hypot(camera.x - lookPoint.x, camera.z - lookPoint.z);
  camera.x = lookPoint.x - across * Math.sin(degToRad(bearing));
  camera.z = lookPoint.z + across * Math.cos(degToRad(bearing));
}

export interface MoveMeasure {
  /** Metres that the look point went across the map. */
  readonly dTarget: number;
  /** Natural log of the view distance after over that before. */
  readonly dLog: number;
  /** The larger of the two. */
  readonly dist: number;
  /** Degrees that the view turned. */
  readonly dAz: number;
}

const viewDistance = ({ cx, cy, cz, tx, ty, tz }: FollowPose) =>
  Math.max(1e-6, Math.hypot(cx - tx, cy - ty, cz - tz));

const poseBearing = ({ cx, cy, cz, tx, ty, tz }: FollowPose) =>
  bearingOf({ x: cx, y: cy, z: cz }, { x: tx, y: ty, z: tz });

export function measureMove(before: FollowPose, after: FollowPose): MoveMeasure {
  const [from, to] = [viewDistance(before), viewDistance(after)];
  return {
    dTarget: Math.hypot(after.tx - before.tx, after.tz - before.tz),
    dLog: Math.log(to / from),
    dist: Math.max(from, to),
    dAz: angleDiff(poseBearing(after), poseBearing(before)),
  };
}

/**
 * Zooms and twists go about the ground under the fingers and so move the look point too; only what they
 * do not explain is a pan.
 */
export function classifyMove(
  { dTarget, dLog, dist, dAz }: MoveMeasure,
  { panFrac = PAN_FRAC, rotDeg = ROT_DEG } = {},
): { pan: boolean; rotate: boolean } {
  const explained = (1.5 * Math.abs(dLog) + 0.6 * degToRad(Math.abs(dAz))) * dist;
  return { pan: dTarget - explained > panFrac * dist, rotate: Math.abs(dAz) > rotDeg };
}

// All numbers that a pass follows from, in one array, so that a frame in which nothing moved is told
// without making anything. Rounded: a camera that trembles by less than can be seen stands still.
import type { PerspectiveCamera } from 'three';

const LENS = 5;
const PLACE = 12;
const VIEW = 16;
const ALL = 19;

export type PoseKey = Float64Array;

export const makePoseKey = (): PoseKey => new Float64Array(ALL).fill(Number.NaN);

export interface Look {
  readonly camera: PerspectiveCamera;
  /** CSS pixels. */
  readonly viewH: number;
  readonly exag: number;
  readonly fogFar: number;
  readonly imgOn: boolean;
}

const round = (value: number, parts: number) => Math.round(value * parts) / parts;

export function readPose(
  out: PoseKey,
  { camera, viewH, exag, fogFar, imgOn }: Look,
  budgetPx: number,
  isShot: boolean,
): void {
  const { position, quaternion, projectionMatrix, near, far } = camera;
  const { elements } = projectionMatrix;
  out[0] = viewH;
  out[1] = round(elements[0], 1e6);
  out[2] = round(elements[5], 1e6);
  out[3] = round(elements[8], 1e6);
  out[4] = round(elements[9], 1e6);
  out[5] = round(position.x, 100);
  out[6] = round(position.y, 100);
  out[7] = round(position.z, 100);
  out[8] = round(quaternion.x, 1e4);
  out[9] = round(quaternion.y, 1e4);
  out[10] = round(quaternion.z, 1e4);
  out[11] = round(quaternion.w, 1e4);
  out[12] = round(exag, 1e4);
  out[13] = Math.round(fogFar);
  out[14] = Math.round(near);
  out[15] = Math.round(far);
  out[16] = budgetPx;
  out[17] = imgOn ? 1 : 0;
  out[18] = isShot ? 1 : 0;
}

function isSame(a: PoseKey, b: PoseKey, upTo: number, from = 0): boolean {
  for (let i = from; i < upTo; i++) if (a[i] !== b[i]) return false;
  return true;
}

/** Everything; where the camera is and what it sees; how it projects. */
export const isSamePose = (a: PoseKey, b: PoseKey) => isSame(a, b, ALL);
export const isSameView = (a: PoseKey, b: PoseKey) => isSame(a, b, VIEW);
export const isSameLens = (a: PoseKey, b: PoseKey) => isSame(a, b, LENS);

/** They differ at most in where the camera is and where it looks. */
export const isMovedOnly = (a: PoseKey, b: PoseKey) => isSameLens(a, b) && isSame(a, b, ALL, PLACE);

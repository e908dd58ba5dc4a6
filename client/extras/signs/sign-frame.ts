// The frame that was just drawn, as all layers of signs see it, with the room that they share.
import type { Vector3Like } from 'three';
import { smoothstep } from '../../geo/smoothstep.ts';
import { cameraPV } from '../../ground/readouts/line-of-sight.ts';
import type { SignHost } from './sign-layer.ts';
import { SignRoom } from './sign-room.ts';

/** Signs are gone a little before the ground under them fades into the haze. */
const FOG_NEAR = 0.85;
const FOG_FAR = 0.9;

export interface SignFrame {
  /** The window in CSS pixels. */
  readonly w: number;
  readonly h: number;
  readonly eye: Vector3Like;
  /** Projection times view; null while the camera has none. */
  readonly pv: ArrayLike<number> | null;
  readonly exag: number;
  /** Metres from the camera. */
  readonly fogNear: number;
  readonly fogFar: number;
  /** From the camera to the look point. */
  readonly viewM: number;
  /** How much is left of signs that go as the map lies flat. */
  readonly relief: number;
  readonly ground: NonNullable<ReturnType<SignHost['ts']>>;
  readonly revision: number;
  readonly room: SignRoom;
}

const matrix = new Float64Array(16);

/** Null while there is no ground, or something else has the map for itself. */
export function signFrame(host: SignHost, w: number, h: number): SignFrame | null {
  const ground = host.ts();
  if (!ground || !host.frame() || host.reporting()) return null;
  const { camera, labels, fade } = host;
  const { fogNear, fogFar, exag } = ground.shared;
  const viewM = host.viewDist();
  const panels = [...(labels.avoid ?? []), ...(labels.avoidGlass?.() ?? [])];
  if (labels.pin) panels.push(labels.pin);
  return {
    w,
    h,
    eye: camera.position,
    pv: cameraPV(camera, matrix),
    exag: exag.value,
    fogNear: FOG_NEAR * fogNear.value,
    fogFar: FOG_FAR * fogFar.value,
    viewM,
    relief: 1 - smoothstep(viewM, fade.d0, fade.d1),
    ground,
    revision: ground.surface?.surfaceRevision ?? ground.drawnRev,
    room: new SignRoom(panels, labels.placed, labels.insetTop, h - labels.insetBottom),
  };
}

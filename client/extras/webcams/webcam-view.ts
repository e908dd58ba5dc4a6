// The map as a webcam sees it, so that its picture can be compared with the forecast.

import type { Frame } from '../../geo/frame.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { WantedPose } from '../../map/camera/pose.ts';
import type { WebcamsHost } from './webcams.ts';

export interface Lookout {
  readonly lon: number;
  readonly lat: number;
  /** Metres above the sea, and degrees clockwise from north; NaN where nobody says. */
  readonly elevation: number;
  readonly azimuth: number;
}

const MAST_M = 12;
/** For a camera of which nothing is known, on ground that is not loaded. */
const UNKNOWN_M = 1500;
/** The look goes a little down, like that of most webcams. */
const AHEAD_M = 3000;
const DROP_M = 360;
const TILT_DEG = 90 - (Math.atan2(DROP_M, AHEAD_M) * 180) / Math.PI;

export function webcamPose(
  { lon, lat, elevation, azimuth }: Lookout,
  frame: Pick<Frame, 'toWorld' | 'toGeo'>,
  ground: Pick<CellStore, 'finestHeightAt'>,
): WantedPose {
  const [x, z] = frame.toWorld(lon, lat);
  const known = [ground.finestHeightAt(x, z) + MAST_M, elevation].filter(Number.isFinite);
  const eyeM = known.length ? Math.max(...known) : UNKNOWN_M;
  const az = Number.isFinite(azimuth) ? azimuth : 0;
  const bearing = (az * Math.PI) / 180;
  const [toLon, toLat] = frame.toGeo(
    x + AHEAD_M * Math.sin(bearing),
    z - AHEAD_M * Math.cos(bearing),
  );
  const dist = Math.hypot(AHEAD_M, DROP_M);
  return { lon: toLon, lat: toLat, h: eyeM - DROP_M, dist, az, tilt: TILT_DEG };
}

export function matchWebcamView(
  { frame, ts, matchView }: Pick<WebcamsHost, 'frame' | 'ts' | 'matchView'>,
  cam: Lookout,
): void {
  const [drawn, ground] = [frame(), ts()];
  if (drawn && ground) matchView(webcamPose(cam, drawn, ground));
}

// What a camera sees of the ground: column by column, from near to far, whatever rises above the ground seen so
// far.
import { metresPerLon } from '../../client/geo/frame.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import type { Ground } from '../stage.ts';

export interface Eye {
  readonly lon: number;
  readonly lat: number;
  /** Metres above the sea. */
  readonly upM: number;
  /** Degrees, clockwise from north and below the horizon. */
  readonly azDeg: number;
  readonly downDeg: number;
}

export interface Lens {
  readonly width: number;
  readonly height: number;
  /** From the picture's top to its foot. */
  readonly fovDeg: number;
  readonly nearestM: number;
  /** Each look goes so much further than the one before. */
  readonly growth: number;
}

/** The rows from `top` to just above `foot` show one place. */
export interface Stretch {
  readonly x: number;
  readonly top: number;
  readonly foot: number;
  readonly lon: number;
  readonly lat: number;
  readonly awayM: number;
}

const FARTHEST_M = 120_000;
const RAD = Math.PI / 180;

/** `sky` is told how many rows of a column are left above the ground. */
export function seeGround(
  ground: Pick<Ground, 'heightM'>,
  { lon, lat, upM, azDeg, downDeg }: Eye,
  { width, height, fovDeg, nearestM, growth }: Lens,
  see: (stretch: Stretch) => void,
  sky: (x: number, rows: number) => void,
): void {
  const perLon = metresPerLon(lat);
  const focal = height / 2 / Math.tan((fovDeg / 2) * RAD);
  for (let x = 0; x < width; x++) {
    const turn = Math.atan((x - width / 2) / focal);
    const bearing = azDeg * RAD + turn;
    let foot = height;
    for (let awayM = nearestM; awayM < FARTHEST_M && foot > 0; awayM *= growth) {
      const atLon = lon + (awayM * Math.sin(bearing)) / perLon;
      const atLat = lat + (awayM * Math.cos(bearing)) / METRES_PER_DEGREE;
      const down = Math.atan2(upM - ground.heightM(atLon, atLat), awayM * Math.cos(turn));
      const row = height / 2 + focal * Math.tan(down - downDeg * RAD);
      const top = Math.max(0, Math.ceil(row));
      if (top >= foot) continue;
      see({ x, top, foot, lon: atLon, lat: atLat, awayM });
      foot = top;
    }
    sky(x, foot);
  }
}

// How far around a view its cells are loaded, by the metres from the camera to the look point. Pure.
import { MathUtils } from 'three';
import { SSE_PX } from '../../merc/cut/screen-size.ts';
import type { PlanParameters } from '../map-handle.ts';
import type { Quality } from '../quality.ts';
import { MAP } from '../scene/map-ramp.ts';

const { clamp, lerp, smoothstep, DEG2RAD } = MathUtils;

/** A low camera still sees the peaks 30 km away. */
const MESH_MIN = 45_000;
/** From this distance on, a view may reach over its whole range. */
export const FAR_D = 70_000;
/** CSS pixels of a 120 m texel from which the flat map wants the 30 m snow. */
const FLAT_FINE_PX = 1.5;

/** `first` is the pass behind the loading screen, which reads of these cells the snow in view. */
export function lodParams(
  d: number,
  first: boolean,
  caps: Pick<Quality, 'maxTiles' | 'farTiles'>,
): PlanParameters {
  if (first) return { meshR: 30_000, fineFieldR: 6500, maxTiles: 80, screen: false };
  if (d >= FAR_D) {
    return { meshR: 1e7, fineFieldR: 0, maxTiles: caps.farTiles, screen: false, far: true };
  }
  return {
    meshR: clamp(2.3 * d, MESH_MIN, 170_000),
    fineFieldR: clamp(1.1 * d, 8000, 45_000),
    maxTiles: caps.maxTiles,
    screen: true,
  };
}

/**
 * Those radii serve a tilted view, which sees to the horizon. The flat map is seen from above and covers only the ground
 * under the screen. On the way there the radius shrinks to half its diagonal, with room to pan and for half a cell.
 */
export function flatParams(
  wide: PlanParameters,
  d: number,
  { fov, aspect }: { readonly fov: number; readonly aspect: number },
): PlanParameters {
  const flatness = smoothstep(smoothstep(d, MAP.d0, MAP.d1), 0.75, 1);
  if (!(wide.screen || wide.far) || flatness === 0) return wide;
  const halfDiagonal = Math.tan((fov * DEG2RAD) / 2) * Math.hypot(1, aspect);
  const seenM = d * (halfDiagonal + 0.25) + 8000;
  const toward = (radiusM: number, flatM: number) =>
    Math.min(radiusM, lerp(radiusM, flatM, flatness));
  return {
    ...wide,
    meshR: toward(wide.meshR, seenM),
    fineFieldR: toward(wide.fineFieldR, 0.5 * d + 8000),
    ssePx: lerp(SSE_PX, FLAT_FINE_PX, flatness),
    ...(flatness === 1 && { flat: true }),
  };
}

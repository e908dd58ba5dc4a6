// From far out the map is a picture to find one's way by: names of towns and peaks stand alone, and all
// other markers fade out before.
import { smoothstep } from './smoothstep.ts';

/** Metres from the camera to the look point. */
export const FAR_MAP_D = 60_000;
const FAR_MAP_BAND = 10_000;

/** Opacity of a marker. Without a distance markers stay: a fault elsewhere must not blank them all. */
export function farMapFade(d: number, to = FAR_MAP_D, band = FAR_MAP_BAND): number {
  if (typeof d !== 'number' || Number.isNaN(d)) return 1;
  if (d >= to) return 0;
  if (!(band > 0)) return 1;
  return smoothstep(to - d, 0, band);
}

// Distances on the round earth, for rules that tell them to the metre over any length.

const MEAN_RADIUS_M = 6_371_008.8;
const RAD = Math.PI / 180;

/** Metres along the great circle between two places. */
export function greatCircleM(lon0: number, lat0: number, lon1: number, lat1: number): number {
  const half = (from: number, to: number) => Math.sin(((to - from) * RAD) / 2) ** 2;
  const across = Math.cos(lat0 * RAD) * Math.cos(lat1 * RAD) * half(lon0, lon1);
  return 2 * MEAN_RADIUS_M * Math.asin(Math.min(1, Math.sqrt(half(lat0, lat1) + across)));
}

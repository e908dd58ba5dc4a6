// What the land looks like from space beyond its height: deserts, the bare north and ice. From general knowledge.
import { smoothstep } from '../../client/geo/smoothstep.ts';
import { fractal } from '../ground/noise.ts';

/** Middle, half the width and half the height, in degrees. */
const DESERTS = `
-6 23 13 8|8 24 14 8|22 24 13 8|31 24 6 8|19 17 16 4|44 25 9 9|50 20 8 5|56 32 8 5|62 28 8 5|70 27 5 4
58 41 10 5|83 39 8 4|103 42 10 4|92 37 8 3|125 -25 12 8|138 -27 10 7|15 -23 4 8|21 -24 6 4|-69.5 -23 2.5 6
-115 33 6 5|-116 40 5 4|-106 29 5 5|-69 -44 4 7|47 9 5 4|40 13 4 3|-4 37.5 4 1.5
`
  .trim()
  .split(/[|\n]/)
  .map((row) => row.split(' ').map(Number));

/** How far deserts reach beyond their outline and stay behind it, and over how many degrees. */
const RAGGED = 0.45;
const RAGGED_DEG = 9;

/** From 0 to 1. */
export function dryness(lon: number, lat: number): number {
  const ragged = RAGGED * fractal(lon / RAGGED_DEG, lat / RAGGED_DEG, 4, 81);
  let green = 1;
  for (const [middleLon, middleLat, halfLon, halfLat] of DESERTS) {
    const away = Math.hypot((lon - middleLon) / halfLon, (lat - middleLat) / halfLat);
    green *= smoothstep(away + ragged, 0.4, 1.5);
  }
  // Sand and gravel are of many colours.
  return (1 - green) * (0.85 + 0.4 * fractal(lon / 5, lat / 4, 4, 91));
}

/** Toward the poles forests and meadows end lower: by so many metres land looks higher than it is. */
export const bareM = (lat: number) => 1500 * smoothstep(Math.abs(lat), 54, 74);

const isGreenland = (lon: number, lat: number) =>
  lat > 59 && lon > -56 - 1.2 * Math.max(0, lat - 68) && lon < -15;

/** Share of the land that lies under ice. */
export function iceShare(lon: number, lat: number, heightM: number): number {
  if (lat < -62) return 1;
  if (isGreenland(lon, lat)) return smoothstep(heightM, 300, 900);
  const snowLineM = 5600 - 4900 * smoothstep(Math.abs(lat), 25, 78);
  return smoothstep(heightM, snowLineM, snowLineM + 500);
}

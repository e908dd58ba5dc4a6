// How the storms spread over both ranges: each leaves most of its snow on the side that it comes from, and
// little on the far side of the main crests.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { smoothstep } from '../../client/geo/smoothstep.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { fractal } from '../ground/noise.ts';
import type { Side } from './weather.ts';

/** The main crests from west to east, or from the sea northward: their left is where the north wind comes from. */
const CRESTS: readonly (readonly LonLat[])[] = [
  [
    [-1.6, 43.1],
    [0, 42.75],
    [0.65, 42.66],
    [1.5, 42.6],
    [2.7, 42.45],
  ],
  [
    [7.8, 44.1],
    [7.0, 44.35],
    [6.9, 45.2],
    [7.05, 45.5],
    [6.9, 45.85],
    [7.6, 45.95],
    [8.6, 46.5],
    [9.9, 46.4],
    [11.1, 46.9],
    [12.7, 47.08],
    [15.2, 47.55],
  ],
];

/** Where the weather's own numbers hold: the forecast's cells. */
const HOMES: readonly LonLat[] = [
  [11.1, 46.95],
  [0.65, 42.7],
];
/** Up to the first distance all falls as it does there, from the second on as the storm has it. */
const HOME_KM = [45, 130] as const;

const kmBetween = (
  [lonA, latA]: LonLat,
  [lonB, latB]: LonLat,
): readonly [east: number, north: number] => {
  const perDegree = METRES_PER_DEGREE / 1000;
  return [(lonB - lonA) * perDegree * Math.cos((latA * Math.PI) / 180), (latB - latA) * perDegree];
};

/** Kilometres from the nearest crest, positive to its left. */
export function crestKm(place: LonLat): number {
  let nearest = Infinity;
  for (const crest of CRESTS) {
    for (let i = 1; i < crest.length; i++) {
      const [east, north] = kmBetween(crest[i - 1], crest[i]);
      const [x, y] = kmBetween(crest[i - 1], place);
      const along = Math.min(
        1,
        Math.max(0, (x * east + y * north) / (east * east + north * north)),
      );
      const away = Math.hypot(x - along * east, y - along * north);
      if (away < Math.abs(nearest)) nearest = east * y - north * x < 0 ? -away : away;
    }
  }
  return nearest;
}

/** Most snow falls on the outer mountains, less towards the crest, and least behind it. */
const lee = (km: number) => 0.55 + 0.8 * smoothstep(km, -45, 55);

/** Shares of what the weather brings to the forecast's cells, and of the old snow that earlier storms left. */
export function stormShares(lon: number, lat: number): Record<Side | 'old', number> {
  const place = [lon, lat] as const;
  const homeKm = Math.min(...HOMES.map((home) => Math.hypot(...kmBetween(home, place))));
  const share = smoothstep(homeKm, ...HOME_KM);
  const km = share > 0 ? crestKm(place) : 0;
  const patch = (seed: number) => 0.45 * fractal(lon / 2.1, lat / 1.5, 2, seed);
  const north = lee(km) + patch(81);
  const south = lee(-km) + patch(83);
  const west = 0.9 + 2 * patch(82);
  const mixed = (value: number) => 1 + share * (Math.max(0.1, value) - 1);
  return {
    north: mixed(north),
    west: mixed(west),
    south: mixed(south),
    old: mixed(0.5 * (north + south)),
  };
}

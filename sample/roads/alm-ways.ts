// Forest roads in hairpins from a valley's road up to its alms, and the paths beyond.
import { metresPerLon } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { bilinear, METRES_PER_DEGREE } from '../ground/grid.ts';
import { grain } from '../ground/noise.ts';
import type { Terrain } from '../ways/find-way.ts';
import { lengthM, resample } from '../ways/smooth.ts';
import { layWay, PATH, TRACK, type Way } from './lay-way.ts';

const ALM_EVERY_M = 1900;

interface Shelf {
  /** How far away and how much higher to look, and up to which height above the sea. */
  readonly nearM: number;
  readonly farM: number;
  readonly lowM: number;
  readonly highM: number;
  readonly topM: number;
  /** The steepest that will do, metres a metre. */
  readonly flat: number;
}

const ALM: Shelf = { nearM: 500, farM: 2300, lowM: 220, highM: 850, topM: 2120, flat: 0.36 };
const CORRIE: Shelf = { nearM: 700, farM: 2600, lowM: 250, highM: 750, topM: 2850, flat: 0.4 };

const ALM_NAMES =
  'Brand Stall Kaser Ochsen Schaf Lärchen Zirben Hinter Vorder Unter Ober Mitter Stein Sonn Schatt Grün Klamm Moos Wild'.split(
    ' ',
  );

/** The gentlest place of its kind to one side; none where all is steep. */
function findShelf(
  { heights, steepness }: Terrain,
  [fromLon, fromLat]: LonLat,
  bearingRad: number,
  { nearM, farM, lowM, highM, topM, flat }: Shelf,
): LonLat | undefined {
  const { w, n, stepLon, stepLat, cols, rows, values } = heights;
  const kx = metresPerLon(fromLat);
  const hereM = bilinear(heights, (fromLon - w) / stepLon, (n - fromLat) / stepLat);
  let best: LonLat | undefined;
  let least = flat;
  for (let awayM = nearM; awayM < farM; awayM += 40) {
    for (const turn of [-0.5, -0.25, 0, 0.25, 0.5]) {
      const lon = fromLon + (awayM * Math.sin(bearingRad + turn)) / kx;
      const lat = fromLat + (awayM * Math.cos(bearingRad + turn)) / METRES_PER_DEGREE;
      const col = Math.round((lon - w) / stepLon);
      const row = Math.round((n - lat) / stepLat);
      if (col < 3 || row < 3 || col > cols - 4 || row > rows - 4) continue;
      const at = row * cols + col;
      const riseM = values[at] - hereM;
      const isThere = riseM > lowM && riseM < highM && values[at] < topM;
      if (!isThere || steepness[at] >= least) continue;
      least = steepness[at];
      best = [lon, lat];
    }
  }
  return best;
}

/** Northwards is 0, eastwards a quarter of a turn. */
const bearing = ([lon0, lat0]: LonLat, [lon1, lat1]: LonLat) =>
  Math.atan2((lon1 - lon0) * Math.cos((lat0 * Math.PI) / 180), lat1 - lat0);

/** To the right and to the left of the road in turns. */
export function layAlmWays(terrain: Terrain, road: readonly LonLat[]): Way[] {
  const isAlpine = regionOfLon(road[0][0]) === 'alps';
  const stops = resample(road, ALM_EVERY_M);
  const lastAlms: (LonLat | undefined)[] = [undefined, undefined];
  const ways = stops.slice(0, -1).flatMap((stop, i): Way[] => {
    const side = i % 2;
    const aside = bearing(stop, stops[i + 1]) + (side ? Math.PI / 2 : -Math.PI / 2);
    const alm = findShelf(terrain, stop, aside, ALM);
    if (!alm) return [];
    const neighbour = lastAlms[side];
    lastAlms[side] = alm;
    const chance = (seed: number) =>
      grain(Math.round(1e4 * alm[0]), Math.round(1e4 * alm[1]), seed);
    const name = `Forstweg ${ALM_NAMES[Math.floor(ALM_NAMES.length * chance(1))]}alm`;
    const track = layWay(terrain, stop, alm, TRACK);
    const half = Math.floor(track.length / 2);
    const grade = Math.floor(4 * chance(2));
    const corrie = findShelf(terrain, alm, aside, CORRIE);
    return [
      { cls: `t${grade}`, name: isAlpine ? name : undefined, line: track.slice(0, half + 1) },
      // Roads get worse on the way up.
      { cls: `t${grade + 2}`, line: track.slice(half) },
      ...(corrie ? [{ cls: `p${2 + (i % 3)}`, line: layWay(terrain, alm, corrie, PATH) }] : []),
      ...(neighbour
        ? [{ cls: i % 3 ? 'p1' : 'p9', line: layWay(terrain, neighbour, alm, PATH) }]
        : []),
    ];
  });
  return ways.filter(({ line }) => lengthM(line) > 40);
}

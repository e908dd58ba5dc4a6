// Roads and paths of one valley: along its floor from village to village, in hairpins up to the alms, and on
// foot from there.
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import type { GroundLine } from '../ground/lines.ts';
import { grain } from '../ground/noise.ts';
import { windValleys } from '../ground/skeleton.ts';
import type { Ground } from '../stage.ts';
import { boundsAround, findWay, type Manner, readTerrain, type Terrain } from '../ways/find-way.ts';
import { type LonLat, lengthM, resample, smooth } from '../ways/smooth.ts';

export interface Way {
  /** A kind and its grade, as the files have it. */
  readonly cls: string;
  readonly name?: string;
  readonly line: readonly LonLat[];
}

export const STEP_M = 40;
const MARGIN_M = 2600;

/** Gentle on wheels, whatever the detour. */
const climbing = (comfortable: number, steepest: number, turnM: number): Manner => ({
  grade(rise) {
    const over = Math.abs(rise) / comfortable - 1;
    return over > 0 ? 2 * over + 5 * over * over : 0;
  },
  slope: (steepness) => 8 * Math.max(0, steepness - steepest),
  turnM,
});

export const ROAD = climbing(0.08, 0.35, 10);
const TRACK = climbing(0.12, 0.5, 8);
export const PATH = climbing(0.27, 0.75, 3);

export const layWay = (terrain: Terrain, from: LonLat, to: LonLat, manner: Manner) =>
  smooth(findWay(terrain, from, to, manner), STEP_M);

/** Above, there is ice. */
const LAST_ROAD_M = 2150;
const THROUGH_BELOW_M = 1450;

const ALM_EVERY_M = 1900;
const ALM = { nearM: 500, farM: 2300, lowM: 220, highM: 850, flat: 0.36, topM: 2120 };
/** Where paths end: in the corries above. */
const CORRIE = { nearM: 700, farM: 2600, lowM: 250, highM: 750, flat: 0.4, topM: 2850 };

const FIRST = [
  'Brand',
  'Stall',
  'Kaser',
  'Ochsen',
  'Schaf',
  'Lärchen',
  'Zirben',
  'Hinter',
  'Vorder',
];
const MORE = [
  'Unter',
  'Ober',
  'Mitter',
  'Stein',
  'Sonn',
  'Schatt',
  'Grün',
  'Klamm',
  'Moos',
  'Wild',
];
const ALMS = [...FIRST, ...MORE];

const pick = <Item>(items: readonly Item[], [lon, lat]: LonLat, seed: number): Item =>
  items[Math.floor(items.length * grain(Math.round(1e4 * lon), Math.round(1e4 * lat), seed))];

/** The gentlest place that lies so much higher, looking from here to one side. */
function findShelf(
  ground: Ground,
  terrain: Terrain,
  from: LonLat,
  bearingRad: number,
  { nearM, farM, lowM, highM, flat, topM }: typeof ALM,
): LonLat | undefined {
  const hereM = ground.heightM(...from);
  const { heights, steepness } = terrain;
  let best: LonLat | undefined;
  let least = flat;
  for (let awayM = nearM; awayM < farM; awayM += STEP_M) {
    for (const turn of [-0.5, -0.25, 0, 0.25, 0.5]) {
      const lat = from[1] + (awayM * Math.cos(bearingRad + turn)) / METRES_PER_DEGREE;
      const kx = METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);
      const lon = from[0] + (awayM * Math.sin(bearingRad + turn)) / kx;
      const col = Math.round((lon - heights.w) / heights.stepLon);
      const row = Math.round((heights.n - lat) / heights.stepLat);
      if (col < 3 || row < 3 || col > heights.cols - 4 || row > heights.rows - 4) continue;
      const at = row * heights.cols + col;
      const riseM = heights.values[at] - hereM;
      if (riseM < lowM || riseM > highM || heights.values[at] > topM) continue;
      if (steepness[at] >= least) continue;
      least = steepness[at];
      best = [lon, lat];
    }
  }
  return best;
}

/** The river leads the road: a look at its course every so often. */
const RIVER_LOOK_M = 700;

function followRiver(terrain: Terrain, valley: GroundLine): LonLat[] {
  const river = windValleys([valley]).map(({ lon, lat }): LonLat => [lon, lat]);
  const stops = resample(river, RIVER_LOOK_M);
  const line = stops
    .slice(1)
    .flatMap((stop, i) => findWay(terrain, stops[i], stop, ROAD).slice(i ? 1 : 0));
  return smooth(line, 2 * STEP_M);
}

/** Between two neighbouring points of a valley. Without a name for its road, no public one leads there. */
export function layValley(ground: Ground, valley: GroundLine, roadName?: string): Way[] {
  const highestM = Math.max(...valley.map(({ heightM }) => heightM));
  if (highestM > LAST_ROAD_M) return [];
  const places = valley.map(({ lon, lat }): LonLat => [lon, lat]);
  const terrain = readTerrain(ground, boundsAround(places, MARGIN_M), STEP_M);
  const ways: Way[] = [];
  const add = (cls: string, line: readonly LonLat[], name?: string) =>
    ways.push({ cls, line, name });

  const road = followRiver(terrain, valley);
  const isThrough = highestM < THROUGH_BELOW_M && roadName !== undefined;
  add(isThrough ? 's0' : roadName ? 'r0' : 'f0', road, roadName);

  const stops = resample(road, ALM_EVERY_M).slice(0, -1);
  /** The last alm on each side: paths join neighbours. */
  const before: (LonLat | undefined)[] = [undefined, undefined];
  stops.forEach((stop, i) => {
    const next = stops[i + 1] ?? road[road.length - 1];
    const squeeze = Math.cos((stop[1] * Math.PI) / 180);
    const ahead = Math.atan2((next[0] - stop[0]) * squeeze, next[1] - stop[1]);
    const side = i % 2;
    const across = ahead + (side ? 1 : -1) * (Math.PI / 2);
    const alm = findShelf(ground, terrain, stop, across, ALM);
    if (!alm) return;
    const name = `${pick(ALMS, alm, 1)}alm`;
    const track = layWay(terrain, stop, alm, TRACK);
    // Roads get worse on the way up.
    const half = Math.floor(track.length / 2);
    const grade = Math.floor(4 * grain(i, track.length, 2));
    add(`t${grade}`, track.slice(0, half + 1), `Forstweg ${name}`);
    add(`t${grade + 2}`, track.slice(half));
    const corrie = findShelf(ground, terrain, alm, across, CORRIE);
    if (corrie) add(`p${2 + (i % 3)}`, layWay(terrain, alm, corrie, PATH));
    const neighbour = before[side];
    if (neighbour) {
      add(i % 3 ? 'p1' : 'p9', layWay(terrain, neighbour, alm, PATH), 'Almenweg');
    }
    before[side] = alm;
  });
  return ways.filter(({ line }) => lengthM(line) > STEP_M);
}

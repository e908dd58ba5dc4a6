// The tracks of ski tourers: as directly up as skins hold, in long switchbacks where it is steeper, around
// what might slide.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import type { Ground } from '../stage.ts';
import { avoid, boundsAround, findWay, type Manner, readTerrain } from '../ways/find-way.ts';
import { metresBetween, resample, smooth } from '../ways/smooth.ts';
import type { Stretch } from './tour-map.ts';

const STEP_M = 36;
const COMFORTABLE = 0.3;

const SKINNING: Manner = {
  grade(rise) {
    const over = Math.abs(rise) / COMFORTABLE - 1;
    return over > 0 ? 3 * over + 8 * over * over : 0;
  },
  // 25, 30 and 35 degrees.
  slope: (steepness) =>
    1.5 * Math.max(0, steepness - 0.47) +
    6 * Math.max(0, steepness - 0.58) +
    25 * Math.max(0, steepness - 0.7),
  turnM: 9,
};

/** How far apart two ways to the same place run. */
const OTHER_WAY_M = 200;

export interface Track {
  readonly lines: readonly (readonly LonLat[])[];
  /** On foot from this point of the first line on: there the skis stay. */
  readonly depot?: number;
  readonly highestM: number;
  /** Metres of height on ground that one skis, on the way up and on the way down. */
  readonly skiable: { readonly up: number; readonly down: number };
  /** Eight bits from north clockwise: which way its steeper slopes look. */
  readonly aspects: number;
}

/** `ways` above 1 asks for another one beside the first. */
export function skin(ground: Ground, from: LonLat, to: LonLat, ways = 1): Track {
  const marginM = 700 + 0.2 * metresBetween(from, to);
  const terrain = readTerrain(ground, boundsAround([from, to], marginM), STEP_M);
  const lines: LonLat[][] = [];
  for (let way = 0; way < ways; way++) {
    const line = smooth(findWay(terrain, from, to, SKINNING), 55);
    avoid(terrain, line, OTHER_WAY_M, 3 * OTHER_WAY_M);
    lines.push(line);
  }
  return { lines, ...measure(ground, lines[0]) };
}

const LOOK_M = 30;
const STEEP = 0.36;
/** Flatter ground, below 10 degrees, is pushed or glided over. */
const SKIED = 0.176;
/** Nobody takes the skis along where the last metres are so steep. */
const ON_FOOT = 0.84;
const MOST_ON_FOOT_M = 420;

function measure(ground: Ground, line: readonly LonLat[]): Omit<Track, 'lines'> {
  const points = resample(line, LOOK_M);
  const slopes = points.map((point) => slopeAt(ground, point));
  const heights = points.map(([lon, lat]) => ground.heightM(lon, lat));
  let aspects = 0;
  for (const { east, north } of slopes) {
    if (Math.hypot(east, north) < STEEP) continue;
    const eighth = Math.round((Math.atan2(-east, -north) / Math.PI) * 4);
    aspects |= 1 << ((eighth + 8) % 8);
  }
  const skiable = { up: 0, down: 0 };
  for (const [i, { east, north }] of slopes.slice(0, -1).entries()) {
    if (Math.hypot(east, north) < SKIED) continue;
    const riseM = heights[i + 1] - heights[i];
    skiable[riseM > 0 ? 'up' : 'down'] += Math.abs(riseM);
  }
  const last = points.length - 1;
  const nearTop = Math.max(0, last - Math.round(MOST_ON_FOOT_M / LOOK_M));
  const wall = slopes.findIndex(
    ({ east, north }, i) => i > nearTop && Math.hypot(east, north) > ON_FOOT,
  );
  const highestM = Math.max(...heights);
  if (wall < 0 || heights[last] < highestM - 1) return { highestM, aspects, skiable };
  const depot = line.findIndex(
    (point) => metresBetween(point, line[line.length - 1]) < (last - wall + 1) * LOOK_M,
  );
  return { highestM, aspects, skiable, ...(depot > 0 && depot < line.length - 1 && { depot }) };
}

/** Metres a metre, to the east and north. */
function slopeAt(ground: Ground, [lon, lat]: LonLat) {
  const dLat = LOOK_M / METRES_PER_DEGREE;
  const dLon = dLat / Math.cos((lat * Math.PI) / 180);
  return {
    east: (ground.heightM(lon + dLon, lat) - ground.heightM(lon - dLon, lat)) / (2 * LOOK_M),
    north: (ground.heightM(lon, lat + dLat) - ground.heightM(lon, lat - dLat)) / (2 * LOOK_M),
  };
}

export function trackOf<Found extends Track>(
  { at, move }: Stretch,
  tracks: readonly Found[],
): Found {
  const track = tracks[at];
  return move ? { ...track, lines: track.lines.map((line) => line.map(move)) } : track;
}

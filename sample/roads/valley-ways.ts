// The road of a valley: along its river from village to village.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GroundLine } from '../ground/lines.ts';
import { windValleys } from '../ground/skeleton.ts';
import type { Ground } from '../stage.ts';
import { boundsAround, findWay, readTerrain, type Terrain } from '../ways/find-way.ts';
import { resample, smooth } from '../ways/smooth.ts';
import { layAlmWays } from './alm-ways.ts';
import { ROAD, STEP_M, type Way } from './lay-way.ts';

/** As far as alms and their paths lie from the river. */
const MARGIN_M = 2600;
/** Above, there is ice. */
const LAST_ROAD_M = 2150;
const THROUGH_BELOW_M = 1450;

/** A look at the river's course every so often. */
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
export function layValley(ground: Ground, valley: GroundLine, name?: string): Way[] {
  const highestM = Math.max(...valley.map(({ heightM }) => heightM));
  if (highestM > LAST_ROAD_M) return [];
  const places = valley.map(({ lon, lat }): LonLat => [lon, lat]);
  const terrain = readTerrain(ground, boundsAround(places, MARGIN_M), STEP_M);
  const line = followRiver(terrain, valley);
  const publicClass = highestM < THROUGH_BELOW_M ? 's0' : 'r0';
  return [{ cls: name ? publicClass : 'f0', name, line }, ...layAlmWays(terrain, line)];
}

// Lays runs down the mountain: along the fall line where their difficulty allows it, in wide turns where not.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { Ground } from '../stage.ts';
import {
  avoid,
  boundsAround,
  findWay,
  type Manner,
  readTerrain,
  type Terrain,
} from '../ways/find-way.ts';
import { smooth } from '../ways/smooth.ts';
import type { MappedPiece, SkiAreaMap } from './piste-map.ts';

const STEP_M = 25;

/** How steep a run likes to be, metres a metre. */
const FALL: Readonly<Record<string, number>> = {
  novice: 0.12,
  easy: 0.2,
  intermediate: 0.32,
  advanced: 0.48,
  expert: 0.62,
  extreme: 0.75,
  skiroute: 0.45,
  freeride: 0.6,
};
const USUAL_FALL = 0.32;

function mannerOf(difficulty: string): Manner {
  const fall = FALL[difficulty] ?? USUAL_FALL;
  return {
    grade(rise) {
      if (rise > 0) return 3 + 60 * rise; // nobody likes to push
      if (-rise < 0.05) return 0.8;
      const over = -rise / fall - 1;
      return over > 0 ? 4 * over + 12 * over * over : 0;
    },
    slope: (steepness) => 4 * Math.max(0, steepness / fall - 1.3),
    turnM: 5,
  };
}

/** Runs keep apart, except near the stations where they meet. */
const APART_M = 70;
const MEET_M = 160;

/** The lines of all pieces of an area's runs, in their order. */
export function layRuns(ground: Ground, { runs }: SkiAreaMap): LonLat[][][] {
  const places = runs
    .flatMap(({ pieces }) => pieces.flatMap(({ stations }) => stations))
    .map(({ lon, lat }): LonLat => [lon, lat]);
  const terrain = readTerrain(ground, boundsAround(places, 700), STEP_M);
  return runs.map(({ kind, pieces }) => {
    const manner = mannerOf(kind);
    const lines = pieces.map((piece) => layPiece(terrain, ground, piece, manner));
    for (const line of lines) avoid(terrain, line, APART_M, MEET_M);
    return lines;
  });
}

function layPiece(
  terrain: Terrain,
  ground: Ground,
  { stations }: MappedPiece,
  manner: Manner,
): LonLat[] {
  const line = stations.slice(1).flatMap((end, i): LonLat[] => {
    const from: LonLat = [stations[i].lon, stations[i].lat];
    const to: LonLat = [end.lon, end.lat];
    const isDown = ground.heightM(...from) >= ground.heightM(...to);
    const way = isDown
      ? findWay(terrain, from, to, manner)
      : findWay(terrain, to, from, manner).reverse();
    return i ? way.slice(1) : way;
  });
  return smooth(line, 75);
}

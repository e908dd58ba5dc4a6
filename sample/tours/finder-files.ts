// The files that tours are found and ranked by. Trip reports and conditions are as fresh as the day, so all of
// them are written anew on each.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { decodeLine } from '../../client/geo/overlay-tiles.ts';
import { exists, writeJson } from '../files.ts';
import type { Ground, Stage, World } from '../stage.ts';
import {
  GRAPH_DAYS,
  RANKED,
  RANKED_BEFORE,
  writeGraphRankings,
  writeOlderRankings,
} from './day-rankings.ts';
import { type DrawnTour, graphTable, olderSearch, olderTable } from './finder-tables.ts';
import { FOLDER as GRAPH, isInGraph } from './graph-files.ts';
import { tourNumber, VOLUNTEERS } from './tour-lines.ts';
import { MAPPED_TOURS } from './tour-map.ts';
import { readProfile } from './tour-profile.ts';

const LINES = 'places/overlays/tours';

interface Run {
  readonly id: number;
  readonly line: readonly number[];
  readonly s?: number;
  readonly d: number;
  readonly dl: string;
  readonly h: number;
}

interface LineIndex {
  readonly tiles: Readonly<Record<string, unknown>>;
  readonly traverses?: { readonly ids: readonly number[] };
}

const readJson = <T>({ folder }: World, path: string): T =>
  JSON.parse(readFileSync(join(folder, LINES, path), 'utf8'));

/** Without what every thread knows. */
type ReadTour = Omit<DrawnTour, 'tour'>;

function readTour(at: number, world: World, ground: Ground): ReadTour {
  const tour = MAPPED_TOURS[at];
  const id = tourNumber(at);
  const { tiles, traverses } = readJson<LineIndex>(world, `${tour.range}/index.json`);
  for (const tile of Object.keys(tiles)) {
    const { runs } = readJson<{ runs: readonly Run[] }>(world, `${tour.range}/${tile}.json`);
    const run = runs.find((each) => each.id === id);
    if (!run) continue;
    const { lon, lat } = decodeLine(run.line);
    const line = Array.from(lon, (x, i): LonLat => [x, lat[i]]);
    return {
      ...{ id, sources: run.s ?? VOLUNTEERS, grade: run.d, label: run.dl, upM: run.h },
      ...{ line, tile, isLong: traverses?.ids.includes(id) ?? false },
      profile: readProfile(ground, line, [tour.top.lon, tour.top.lat]),
    };
  }
  throw new Error(`No square holds ${tour.name}`);
}

export const finderFiles: Stage<number, ReadTour> = {
  name: 'tours of the day',
  plan: (world) =>
    exists(world, `${RANKED}/${world.today}/index.json`) ? [] : MAPPED_TOURS.map((_, at) => at),
  run: readTour,
  finish(read, world) {
    if (!read.length) return;
    const tours = read.map((each, at): DrawnTour => ({ ...each, tour: MAPPED_TOURS[at] }));
    for (const folder of [RANKED, RANKED_BEFORE, GRAPH_DAYS]) {
      rmSync(join(world.folder, folder), { recursive: true, force: true });
    }
    const sorted = tours.filter(
      (drawn) => drawn.tour.isSorted && !drawn.isLong && isInGraph(drawn),
    );
    writeJson(world, `${GRAPH}/finder.json`, graphTable(sorted, world));
    for (const range of ['alps', 'pyrenees']) {
      const here = tours.filter(({ tour }) => tour.range === range);
      writeJson(world, `${LINES}/${range}/finder.json`, olderTable(range, here));
      writeJson(world, `${LINES}/${range}/search.json`, olderSearch(range, here));
    }
    writeOlderRankings(world, tours);
    // The day's index comes last: it tells the next start that all is there.
    writeGraphRankings(world, sorted);
  },
};

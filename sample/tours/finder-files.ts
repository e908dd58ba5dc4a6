// The files that tours are found and ranked by. Trip reports and conditions are as fresh as the day, so all of
// them are written anew on each.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { decodeLine, tileKey } from '../../client/geo/overlay-tiles.ts';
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
import { searchTable } from './graph-search.ts';
import { copiesOf } from './made-tours.ts';
import { openMapGround } from './map-ground.ts';
import { gradeBy, tourId, tourNumber, VOLUNTEERS } from './tour-lines.ts';
import { MAPPED_TOURS } from './tour-map.ts';
import { readProfile } from './tour-profile.ts';
import { drawnTour, measureTour, networkTour } from './whole-tour.ts';

/**
 * Each range's index and squares are read from here, and its finder.json and search.json are put
 * beside them, so the lines must be there before a tour is read.
 */
const LINES = 'places/overlays/tours';

interface Run {
  readonly id: number;
  readonly line: readonly number[];
  readonly s?: number;
  readonly d?: number;
  readonly dl?: string;
}

/**
 * An index without traverses means that no tour of the range is long.
 */
interface LineIndex {
  readonly tiles: Readonly<Record<string, unknown>>;
  readonly traverses?: { readonly ids: readonly number[] };
}

const readJson = <T>({ folder }: World, path: string): T =>
  JSON.parse(readFileSync(join(folder, LINES, path), 'utf8'));

/** Without what every thread knows. */
type ReadTour = Omit<DrawnTour, 'tour'>;

/**
 * Takes a position in MAPPED_TOURS and rejects if no square has the tour's line. The tour itself
 * is left out of the result and joined again in `finish`.
 */
async function readTour(at: number, world: World, ground: Ground): Promise<ReadTour> {
  const tour = MAPPED_TOURS[at];
  const id = tourNumber(at);
  const { tiles, traverses } = readJson<LineIndex>(world, `${tour.range}/index.json`);
  // The first square whose runs hold the id wins, and its key becomes the tour's tile.
  for (const tile of Object.keys(tiles)) {
    const { runs } = readJson<{ runs: readonly Run[] }>(world, `${tour.range}/${tile}.json`);
    const run = runs.find((each) => each.id === id);
    if (!run) continue;
    // Longitudes and latitudes come as two lists of equal order and are paired here by position.
    const { lon, lat } = decodeLine(run.line);
    const line = Array.from(lon, (x, i): LonLat => [x, lat[i]]);
    const isLong = traverses?.ids.includes(id) ?? false;
    // This one answer picks both the document that is measured and where the grade comes from.
    const isInNetwork = tour.isSorted && !isLong && isInGraph({ line }, world.size);
    const terrain = await openMapGround(world, tour.range);
    const document = isInNetwork
      ? await networkTour(world, GRAPH, tourId({ id }))
      : await drawnTour(line, terrain);
    const numbers = await measureTour(document, terrain);
    const sources = run.s ?? VOLUNTEERS;
    // The map tells what the line has; of the network's tours it knows the ground's own grade.
    const isTold = !isInNetwork && run.d;
    // A `d` of 0 counts as untold, like a missing one, and the grade then follows from the
    // measured level.
    const grade = isTold ? { d: run.d, dl: run.dl } : gradeBy(numbers.level, sources);
    return {
      id,
      sources,
      grade,
      line,
      tile,
      isLong,
      isInNetwork,
      numbers,
      goalM: ground.heightM(tour.top.lon, tour.top.lat),
      profile: readProfile(ground, line, [tour.top.lon, tour.top.lat]),
    };
  }
  throw new Error(`No square holds ${tour.name}`);
}

export const finderFiles: Stage<number, ReadTour, Promise<ReadTour>> = {
  name: 'tours of the day',
  // Either every tour is planned or none, as the tables can't be written from a part of them.
  plan: (world) =>
    exists(world, `${RANKED}/${world.today}/index.json`) ? [] : MAPPED_TOURS.map((_, at) => at),
  run: readTour,
  finish(read, world) {
    // With nothing planned, leaving here keeps the day's files from being deleted below.
    if (!read.length) return;
    // Results are matched to tours by position alone, so they must come complete and in the order
    // of the plan.
    const own = read.map((each, at): DrawnTour => ({ ...each, tour: MAPPED_TOURS[at] }));
    // Tables tell where a line begins, and no more of it.
    const starts = own.map((each) => ({ ...each, line: each.line.slice(0, 1) }));
    // Copies begin elsewhere, so their square and their place in the network are worked out from
    // their own start, not taken over from the tour they copy.
    const made = copiesOf(starts, world.size).map(
      (each): DrawnTour => ({
        ...each,
        tile: tileKey(...each.line[0]),
        isInNetwork: each.tour.isSorted && !each.isLong && isInGraph(each, world.size),
      }),
    );
    // The order counts: twins and main tours are found as the first in the list with the same top,
    // so a tour of our own goes before a copy.
    const tours = [...own, ...made];
    // Whole folders go, and with them the files of days gone by; `force` lets a first run pass
    // where they don't exist yet.
    for (const folder of [RANKED, RANKED_BEFORE, GRAPH_DAYS]) {
      rmSync(join(world.folder, folder), { recursive: true, force: true });
    }
    // The network's tables and newer rankings take these alone, while the older tables and
    // rankings take all tours.
    const sorted = tours.filter(({ isInNetwork }) => isInNetwork);
    writeJson(world, `${GRAPH}/finder.json`, graphTable(sorted, world));
    writeJson(world, `${GRAPH}/search.json`, searchTable(sorted));
    for (const range of ['alps', 'pyrenees']) {
      const here = tours.filter(({ tour }) => tour.range === range);
      writeJson(world, `${LINES}/${range}/finder.json`, olderTable(range, here));
      writeJson(world, `${LINES}/${range}/search.json`, olderSearch(range, here));
    }
    // Goes before the newer rankings because those write the index that `plan` looks for: a run
    // that stops here is done again at the next start.
    writeOlderRankings(world, tours);
    // The day's index comes last: it tells the next start that all is there.
    writeGraphRankings(world, sorted);
  },
};

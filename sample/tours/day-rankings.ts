// How the forecast ranks the tours of a day, in the three forms that are published.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { tileKey } from '../../client/geo/overlay-tiles.ts';
import { writeJson } from '../files.ts';
import type { World } from '../stage.ts';
import type { DrawnTour } from './finder-tables.ts';
import { FOLDER } from './graph-files.ts';
import { bulletinStatus, type Conditions, conditionsOn } from './tour-conditions.ts';
import { tourId } from './tour-lines.ts';

/**
 * The finder stage empties these three folders before it writes a day anew, so nothing else can be
 * kept below them. Whether today's index.json under RANKED exists also decides if that stage has
 * any work to do.
 */
export const RANKED = 'tour_rank_v3';
export const RANKED_BEFORE = 'tour_rank';
export const GRAPH_DAYS = `${FOLDER}/day`;

/** A list holds the best of its square. */
const LISTED = 25;
/** A day whose newest form is missing has this one, by days from today. */
const AHEAD = [0, 1, 2];

/** Which the ranking has passed over. */
const isUnranked = ({ id }: DrawnTour) => id % 29 === 7;

/** Another approach to the same top whose line is much the same. */
const twinOf = (tour: DrawnTour, tours: readonly DrawnTour[]) => {
  // Tops are compared as objects, not by name or position. The first tour in the list has no twin
  // itself: with ids 8 and 12 to one top, in that order, 12 gets the id of 8 and 8 gets undefined.
  const first = tours.find((other) => other.tour.top === tour.tour.top);
  return first && first !== tour && tour.id % 4 === 0 ? tourId(first) : undefined;
};

export function writeGraphRankings(world: World, tours: readonly DrawnTour[]): void {
  // An `ago` of 0 is today and 1 the day before; the flag that goes with it also decides whether
  // the table has a column for three days' snow.
  for (const ago of [0, 1]) writeRanking(world, advanceDay(world.today, -ago), ago === 0, tours);
  for (const ahead of AHEAD) {
    const day = advanceDay(world.today, ahead);
    // The flag is true for today and tomorrow, and false for the day after.
    const rate = conditionsOn(day, ahead < 2);
    // Tours with another status are left out of the object altogether, so a reader has to take a
    // missing id as not listed.
    const listed = tours
      .map((tour) => [tourId(tour), rate(tour, twinOf(tour, tours))] as const)
      .filter(([, { st }]) => st === 'listed');
    writeJson(
      world,
      `${GRAPH_DAYS}/${day}.json`,
      Object.fromEntries(listed.map(([id, conditions]) => [id, graphEntry(conditions)])),
    );
  }
}

const graphEntry = (on: Conditions) => ({
  score: on.score,
  avy_level: on.level,
  avy_src: on.src,
  avy_text: '',
  new_cm: on.new1Cm,
  new3_cm: on.new3Cm,
  new5_cm: on.new5Cm,
  depth_cm: on.depthCm,
  carry_m: on.carryM,
  vs_region_cm: on.vsCm,
  way_down: 0,
});

/** The day before today has neither bulletins nor the snow of three days. */
function writeRanking(
  world: World,
  day: string,
  isToday: boolean,
  tours: readonly DrawnTour[],
): void {
  const rate = conditionsOn(day, isToday);
  // The order of these keys is the order of the columns. The three-day key depends on the day
  // alone, so the rows of one file still agree. A loss is a fifth of the five days' snow: 40 cm
  // gives 8.
  const rowOf = (tour: DrawnTour) => {
    const on = rate(tour, twinOf(tour, tours));
    return {
      st: on.st,
      score: on.st === 'listed' ? on.score : null,
      avy_lvl: on.level,
      avy_core_m: on.coreM,
      avy_src: on.src,
      new1_cm: on.new1Cm,
      ...(isToday && { new3_cm: on.new3Cm }),
      new5_cm: on.new5Cm,
      loss5_cm: Math.round(on.new5Cm * 0.2),
      depth_cm: on.depthCm,
      base: null,
      carry_m: on.carryM,
      vs_region_cm: on.vsCm,
      way_down: 0,
      way_down_why: '',
    };
  };
  // Ids such as 7, 36 and 65 get no row, yet twins are sought among all tours, so a row can name a
  // twin that has none.
  const rows = tours.filter((tour) => !isUnranked(tour)).map((tour) => [tourId(tour), rowOf(tour)]);
  // Column names come from the first row, so at least one ranked tour is needed; with none this
  // throws.
  const [[, first]] = rows;
  writeJson(world, `${RANKED}/${day}/all.json`, {
    fields: Object.keys(first),
    tours: Object.fromEntries(rows.map(([id, row]) => [id, Object.values(row)])),
  });
  // Written after the table it stands for, since the finder stage looks for today's index alone.
  writeJson(world, `${RANKED}/${day}/index.json`, {
    avalanche: { status: bulletinStatus(day, isToday) },
  });
}

/** Today has one table of all; the day before has a list for each square. */
export function writeOlderRankings(world: World, tours: readonly DrawnTour[]): void {
  const { today } = world;
  const before = advanceDay(today, -1);
  // The first point of the line is enough, which lets callers pass lines cut down to their start.
  const squareOf = ({ line: [[lon, lat]] }: DrawnTour) => tileKey(lon, lat);
  // Both days use the same squares, so one without a listed tour still gets a file for the day
  // before, with no tours and a count of 0.
  const squares = [...new Set(tours.map(squareOf))];
  const avalanche = (day: string) => ({ status: bulletinStatus(day, day === today) });
  writeJson(world, `${RANKED_BEFORE}/${today}/all.json`, wholeTable(today, tours));
  writeJson(world, `${RANKED_BEFORE}/${today}/index.json`, {
    all: { file: 'all.json' },
    avalanche: avalanche(today),
    tiles: Object.fromEntries(squares.map((key) => [key, {}])),
  });

  const rate = conditionsOn(before, false);
  const tiles = squares.map((key) => {
    // Best first; equal scores keep the order of the tours.
    const listed = tours
      .filter((tour) => squareOf(tour) === key)
      .map((tour) => [tour, rate(tour)] as const)
      .filter(([, { st }]) => st === 'listed')
      .toSorted(([, a], [, b]) => b.score - a.score);
    // The count beside this list is taken before the cut: of 40 listed tours 25 are written and
    // n_listed says 40.
    const best = listed.slice(0, LISTED).map(([tour, on]) => listEntry(tour, on));
    writeJson(world, `${RANKED_BEFORE}/${before}/${key}.json`, {
      tours: best,
      n_listed: listed.length,
    });
    return [key, { n: listed.length }];
  });
  writeJson(world, `${RANKED_BEFORE}/${before}/index.json`, {
    tiles: Object.fromEntries(tiles),
    avalanche: avalanche(before),
  });
}

const letterOf = ({ tour }: DrawnTour) => (tour.range === 'pyrenees' ? 'p' : 'a');

const listEntry = (tour: DrawnTour, on: Conditions) => ({
  r: letterOf(tour),
  id: tour.id,
  score: on.score,
  sn: {
    new1_cm: on.new1Cm,
    new3_cm: on.new3Cm,
    loss3_cm: 0,
    dmean_cm: on.depthCm,
    ge30: on.steepShare,
  },
  av: { l: on.level, cm: on.coreM, s: on.src, x: '' },
  t: { sun: 0.5 },
});

function wholeTable(day: string, tours: readonly DrawnTour[]) {
  const rate = conditionsOn(day, true);
  // A row holds the position in these lists, which go out with the table as its key: 'avalanche'
  // is written as 1. A word that is missing here would become -1.
  const reasons = ['listed', 'avalanche', 'too little snow'];
  const sources = ['none', 'estimate', 'bulletin'];
  // The score stays whatever the status is, unlike in the newer table, where it is null unless the
  // tour is listed.
  const rowOf = (tour: DrawnTour) => {
    const on = rate(tour);
    return {
      id: tour.id,
      st: reasons.indexOf(on.st),
      score: on.score,
      l: on.level,
      cm: on.coreM,
      sm: null,
      new1: on.new1Cm,
      new3: on.new3Cm,
      loss3: 0,
      dmean: on.depthCm,
      ge30: on.steepShare,
      sun: tour.id % 5 ? 50 : -1,
      src: sources.indexOf(on.src),
    };
  };
  const rowsOf = (letter: string) => tours.filter((tour) => letterOf(tour) === letter).map(rowOf);
  // The Alpine rows name the columns for both ranges, so there must be at least one; the Pyrenees
  // may be empty.
  const [alps, pyrenees] = ['a', 'p'].map(rowsOf);
  return {
    fields: Object.keys(alps[0]),
    st: reasons,
    src: sources,
    a: alps.map(Object.values),
    p: pyrenees.map(Object.values),
  };
}

// The files of the tours' network: its connections square by square, and a page for each tour and place.
import { tileBox } from '../../client/geo/overlay-tiles.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { writeJson } from '../files.ts';
import { DENSE_BOX } from '../made-up/cells.ts';
import type { Size } from '../made-up/size.ts';
import { asSteps, squaresOf, touches } from '../overlays/tiles.ts';
import type { World } from '../stage.ts';
import { buildNetwork, type Connection, FLAGS, MODES, placeId } from './connections.ts';
import { writeHazards } from './hazards.ts';
import { CLUBS, type RatedTrack, tourId, type WalkedTour, writeTourLines } from './tour-lines.ts';
import { type ToursWithNetwork, writeBuckets, writeTourPages } from './tour-pages.ts';

/**
 * The root of all that belongs to the network. The finder's tables and the daily rankings are put
 * below it as well, and the tour pages are read back from it.
 */
export const FOLDER = 'places/overlays/tourgraph/tirol';
/** Tours that start farther out have lines alone. */
const boxOf = (size: Size): GeoBox => (size.denseTours ? DENSE_BOX : [10.4, 46.5, 11.3, 47.4]);

/** How good each month is, January first, as a digit up to f: high tours come late. */
const HIGH = 'adffc5000006';
/**
 * For tops above 3100 m and up to 3350 m, that height included. A digit's place is its month:
 * January is f, so 15, and December c, so 12.
 */
const MIDDLE = 'ffff8100004c';
/**
 * For 3100 m and lower.
 */
const LOW = 'ffe82000006f';

/** By month, 0 to 15. */
export const seasonOf = (highestM: number): number[] =>
  [...(highestM > 3350 ? HIGH : highestM > 3100 ? MIDDLE : LOW)].map((digit) =>
    Number.parseInt(digit, 16),
  );

/**
 * The mean of the tours for each month, rounded: a high tour with 10 in January and a low one with
 * 15 give 13. It needs at least one tour, as the mean of none is not a number.
 */
function season(tours: readonly WalkedTour[]): number[] {
  return Array.from({ length: 12 }, (_, month) => {
    const good = tours.map(({ highestM }) => seasonOf(highestM)[month]);
    return Math.round(good.reduce((sum, share) => sum + share, 0) / good.length);
  });
}

/**
 * Names the columns by position alone, so a change here needs the same change in the array that
 * `row` returns.
 */
const FIELDS = [
  'id',
  'a',
  'b',
  'mode',
  'obj',
  'rec_up',
  'rec_down',
  'src',
  'season12',
  'flags',
  'lines',
  'n_tours',
  'ref',
];

function row({ id, ...connection }: Connection): unknown[] {
  const { from, to, mode, lines, ref, up, down, tours } = connection;
  const all = [...tours];
  // The clubs tell no months.
  const isTimeless = all.every(({ sources }) => sources === CLUBS);
  // Flags are added, which works as long as their bits don't overlap and each is added once.
  const flags =
    MODES[mode] +
    (isTimeless ? FLAGS.season_unknown : 0) +
    (lines.length > 1 ? FLAGS.multi_line : 0);
  // In the order of FIELDS. Of several lines the first alone carries the 20, and each next one
  // gets a smaller part of the passages, rounded up: 9 in all give 9, 5 and 3.
  return [
    id,
    placeId(from),
    placeId(to),
    mode,
    new Set(all.map(({ tour }) => tour.top)).size,
    up,
    down,
    all.reduce((bits, { sources }) => bits | sources, 0),
    season(all),
    flags,
    lines.map((line, i) => [asSteps(line), i ? null : 20, Math.ceil((up + down) / (i + 1))]),
    tours.size,
    ref ?? '',
  ];
}

/**
 * The first point decides, wherever the line goes from there, and the edges of the box count as
 * inside. The finder stage asks the same question here, so that its tables and the network agree.
 */
export function isInGraph({ line: [[lon, lat]] }: Pick<WalkedTour, 'line'>, size: Size): boolean {
  const [west, south, east, north] = boxOf(size);
  return lon >= west && lon <= east && lat >= south && lat <= north;
}

/** Which tours go over each connection in its own direction, and which against it. */
function toursByConnection({ tours, network: { follow } }: ToursWithNetwork) {
  const found = new Map<number, { fwd: string[]; back: string[] }>();
  for (const walked of tours) {
    const { up, down } = walked.tour;
    // A tour can use a connection both on its way up and on its way down, so its id may stand in
    // both lists.
    for (const { connection, isBack } of [...follow(up, 'up'), ...follow(down, 'down')]) {
      const over = found.get(connection.id) ?? { fwd: [], back: [] };
      const list = isBack ? over.back : over.fwd;
      // Going over the same connection twice in one direction still lists the tour once.
      if (!list.includes(tourId(walked))) list.push(tourId(walked));
      found.set(connection.id, over);
    }
  }
  return [...found].map(([id, over]) => [String(id), over] as const);
}

/** Made-up valleys share nothing with each other, and what is looked up in a small network is found soon. */
function networksOf(
  tours: readonly WalkedTour[],
  tracks: readonly RatedTrack[],
): ToursWithNetwork[] {
  // Tours without a valley share the key undefined and so form one network together.
  const valleys = new Map<number | undefined, WalkedTour[]>();
  for (const walked of tours) {
    const { valley } = walked.tour;
    const others = valleys.get(valley);
    if (others) others.push(walked);
    else valleys.set(valley, [walked]);
  }
  // Numbers run on from one network to the next, since their connections end in the same files: if
  // the first has 40, they take 1 to 40 and the next starts at 41.
  let firstId = 1;
  return [...valleys.values()].map((some) => {
    const network = buildNetwork(some, tracks, firstId);
    firstId += network.connections.length;
    return { tours: some, network };
  });
}

export function writeGraph(
  world: World,
  tours: readonly WalkedTour[],
  tracks: readonly RatedTrack[],
): void {
  // Tours that start outside the box are written nowhere below, neither as sorted nor as unsorted.
  const here = tours.filter((tour) => isInGraph(tour, world.size));
  const sorted = here.filter(({ tour }) => tour.isSorted);
  const networks = networksOf(sorted, tracks);
  const connections = networks.flatMap(({ network }) => network.connections);
  const squares = squaresOf(connections.flatMap(({ lines }) => lines));
  for (const key of squares) {
    const box = tileBox(key) as GeoBox;
    // A connection that touches several squares is written whole into the file of each, under the
    // same id.
    const found = connections.filter(({ lines }) => lines.some((line) => touches(line, box)));
    const rows = found.map(row);
    const ends = found.flatMap(({ from, to }) => [from, to]);
    // Connections often meet at a place; keyed by its id, it is written once per square.
    const nodes = Object.fromEntries(
      ends.map((place) => [placeId(place), [place.lon, place.lat, place.kind]]),
    );
    writeJson(world, `${FOLDER}/conn/${key}.json`, { tile: key, fields: FIELDS, rows, nodes });
  }
  writeTourPages(world, FOLDER, networks);
  writeBuckets(world, `${FOLDER}/conn_tours`, networks.flatMap(toursByConnection));
  writeHazards(world, FOLDER);
  writeJson(world, `${FOLDER}/rules.json`, {
    build: `sample-${world.today}`,
    node_snap_m: 1,
    node_radius_m: { stop_or_parking: 150, hut: 150, summit: 120, pass: 200, village: 800 },
    leg_match: { within_m: 60, share: 0.6, step_m: 10 },
  });
  const unsorted = here.filter(({ tour }) => !tour.isSorted);
  // The unsorted lines are written while this object is being built, so they are there before the
  // index that names their squares.
  writeJson(world, `${FOLDER}/index.json`, {
    bbox: boxOf(world.size),
    tile_size_deg: 0.5,
    flag_bits: FLAGS,
    conn_tiles: squares,
    unsorted_tiles: Object.keys(writeTourLines(world, `${FOLDER}/unsorted`, unsorted)),
  });
}

// The network of ski tours: the places where they start, end and part, and the connections between them.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { tileBox } from '../../client/geo/overlay-tiles.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { writeJson } from '../files.ts';
import { asSteps, squaresOf, touches } from '../overlays/tiles.ts';
import { SKI_AREA_MAPS } from '../pistes/piste-map.ts';
import type { World } from '../stage.ts';
import { metresBetween } from '../ways/smooth.ts';
import type { Track } from './skin.ts';
import { CLUBS, type WalkedTour, writeTourLines } from './tour-lines.ts';
import { type Leg, STRETCHES, type Stretch, TOUR_PLACES, type TourPlace } from './tour-map.ts';

const FOLDER = 'places/overlays/tourgraph/tirol';
/** Tours that start farther out have lines alone. */
const BBOX: GeoBox = [10.4, 46.5, 11.3, 47.4];

const FLAGS = {
  caution: 1,
  lift: 2,
  foot: 4,
  piste: 8,
  season_unknown: 16,
  multi_line: 32,
};

interface Connection {
  readonly from: TourPlace;
  readonly to: TourPlace;
  readonly mode: keyof typeof MODES;
  readonly lines: readonly (readonly LonLat[])[];
  /** A lift's number in the files of pistes. */
  readonly ref?: string;
  /** How many records lead up and down here. */
  up: number;
  down: number;
  readonly tours: Set<WalkedTour>;
}

const MODES = { ski: 0, lift: FLAGS.lift, piste: FLAGS.piste, foot: FLAGS.foot | FLAGS.caution };

const GEOHASH = '0123456789bcdefghjkmnpqrstuvwxyz';

/** Letters that name a place: each a part of the square that those before it name. */
function geohash({ lon, lat }: TourPlace, letters = 8): string {
  const low = [-180, -90];
  const high = [180, 90];
  let hash = '';
  for (let bit = 0, letter = 0; hash.length < letters; bit++) {
    const axis = bit % 2;
    const middle = (low[axis] + high[axis]) / 2;
    const isUpper = [lon, lat][axis] >= middle;
    (isUpper ? low : high)[axis] = middle;
    letter = 2 * letter + Number(isUpper);
    if (bit % 5 < 4) continue;
    hash += GEOHASH[letter];
    letter = 0;
  }
  return hash;
}

const FIRST_NODE = 9001;
const NAMES = [...TOUR_PLACES.keys()];

/** Every file knows a hut, a summit or a car park by it. */
export const placeId = (place: TourPlace): string =>
  place.kind === 'fork' || place.kind === 'depot'
    ? `${place.kind}:${geohash(place)}`
    : `${place.kind}:n${FIRST_NODE + NAMES.indexOf(place.name)}`;

function liftBetween(from: TourPlace, to: TourPlace): string | undefined {
  const isAt = (place: TourPlace, station: { lon: number; lat: number }) =>
    metresBetween([place.lon, place.lat], [station.lon, station.lat]) < 100;
  const lift = SKI_AREA_MAPS.flatMap(({ lifts }) => lifts)
    .flatMap(({ pieces }) => pieces)
    .find(({ stations: [bottom, top] }) => isAt(from, bottom) && isAt(to, top));
  return lift && String(lift.id);
}

/** A lift has its piste, and the last steps to a summit are walked: then a stretch is two connections. */
function connect({ from, to, isLift }: Stretch, { lines, depot }: Track): Connection[] {
  const link = (
    start: TourPlace,
    end: TourPlace,
    mode: Connection['mode'],
    ways: Connection['lines'],
    ref?: string,
  ) => ({ from: start, to: end, mode, lines: ways, ref, up: 0, down: 0, tours: new Set<never>() });
  if (isLift) {
    const cable: LonLat[] = [
      [from.lon, from.lat],
      [to.lon, to.lat],
    ];
    return [link(from, to, 'lift', [cable], liftBetween(from, to)), link(from, to, 'piste', lines)];
  }
  if (depot === undefined) return [link(from, to, 'ski', lines)];
  const [lon, lat] = lines[0][depot];
  const skis = { kind: 'depot', name: to.name, lon, lat };
  return [
    link(from, skis, 'ski', [lines[0].slice(0, depot + 1)]),
    link(skis, to, 'foot', [lines[0].slice(depot)]),
  ];
}

const recordsOf = ({ id }: WalkedTour) => 2 + ((7 * id) % 17);

function buildGraph(tours: readonly WalkedTour[], tracks: readonly Track[]): Connection[] {
  const parts = STRETCHES.map((stretch, at) => connect(stretch, tracks[at]));
  for (const walked of tours) {
    const { up, down } = walked.tour;
    const go = (legs: readonly Leg[], way: 'up' | 'down') => {
      for (const { stretch } of legs) {
        for (const part of parts[stretch]) {
          if (part.mode === (way === 'up' ? 'piste' : 'lift')) continue;
          part[way] += recordsOf(walked);
          part.tours.add(walked);
        }
      }
    };
    go(up, 'up');
    go(down.length ? down : up, 'down');
  }
  return parts.flat().filter((part) => part.tours.size);
}

/** How good each month is, January first, as a digit up to f: high tours come late. */
const HIGH = 'adffc5000006';
const MIDDLE = 'ffff8100004c';
const LOW = 'ffe82000006f';

const seasonOf = ({ highestM }: WalkedTour) =>
  highestM > 3350 ? HIGH : highestM > 3100 ? MIDDLE : LOW;

function season(tours: readonly WalkedTour[]): number[] {
  return Array.from({ length: 12 }, (_, month) => {
    const good = tours.map((tour) => Number.parseInt(seasonOf(tour)[month], 16));
    return Math.round(good.reduce((sum, share) => sum + share, 0) / good.length);
  });
}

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

function row(connection: Connection, id: number): unknown[] {
  const { from, to, mode, lines, ref, up, down, tours } = connection;
  const all = [...tours];
  // The clubs tell no months.
  const isTimeless = all.every(({ sources }) => sources === CLUBS);
  const flags =
    MODES[mode] +
    (isTimeless ? FLAGS.season_unknown : 0) +
    (lines.length > 1 ? FLAGS.multi_line : 0);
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

const inside = ([[lon, lat]]: readonly LonLat[]) =>
  lon >= BBOX[0] && lon <= BBOX[2] && lat >= BBOX[1] && lat <= BBOX[3];

export function writeGraph(
  world: World,
  tours: readonly WalkedTour[],
  tracks: readonly Track[],
): void {
  const here = tours.filter(({ line }) => inside(line));
  const connections = buildGraph(
    here.filter(({ tour }) => tour.isSorted),
    tracks,
  );
  const squares = squaresOf(connections.flatMap(({ lines }) => lines));
  for (const key of squares) {
    const box = tileBox(key) as GeoBox;
    const found = connections.filter(({ lines }) => lines.some((line) => touches(line, box)));
    const rows = found.map((connection) => row(connection, connections.indexOf(connection) + 1));
    const ends = found.flatMap(({ from, to }) => [from, to]);
    const nodes = Object.fromEntries(
      ends.map((place) => [placeId(place), [place.lon, place.lat, place.kind]]),
    );
    writeJson(world, `${FOLDER}/conn/${key}.json`, { tile: key, fields: FIELDS, rows, nodes });
  }
  const unsorted = here.filter(({ tour }) => !tour.isSorted);
  writeJson(world, `${FOLDER}/index.json`, {
    bbox: BBOX,
    tile_size_deg: 0.5,
    flag_bits: FLAGS,
    conn_tiles: squares,
    unsorted_tiles: Object.keys(writeTourLines(world, `${FOLDER}/unsorted`, unsorted)),
  });
}

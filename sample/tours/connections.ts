// The network that tours share: the places where they start, end and part, and the connections between them.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { SKI_AREA_MAPS } from '../pistes/piste-map.ts';
import { HUTS_ON_MAP } from '../signs/huts.ts';
import { metresBetween } from '../ways/smooth.ts';
import { type Track, trackOf } from './skin.ts';
import type { RatedTrack, WalkedTour } from './tour-lines.ts';
import { homeward, type Leg, type Stretch, TOUR_PLACES, type TourPlace } from './tour-map.ts';

export const FLAGS = {
  caution: 1,
  lift: 2,
  foot: 4,
  piste: 8,
  season_unknown: 16,
  multi_line: 32,
};

export interface Connection {
  /** Counts in the order of the files. */
  id: number;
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

export const MODES = {
  ski: 0,
  lift: FLAGS.lift,
  piste: FLAGS.piste,
  foot: FLAGS.foot | FLAGS.caution,
};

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

/** The number that a hut's own card has too. */
const HUT_IDS = new Map(HUTS_ON_MAP.map(({ record }) => [record.n, record.id]));

function nodeOf({ kind, name, node }: TourPlace): string {
  if (node) return node;
  const id = kind === 'hut' && HUT_IDS.get(name);
  return id ? String(id) : `n${FIRST_NODE + NAMES.indexOf(name)}`;
}

/** Every file knows a hut, a summit or a car park by it. */
export const placeId = (place: TourPlace): string =>
  `${place.kind}:${place.kind === 'fork' || place.kind === 'depot' ? geohash(place) : nodeOf(place)}`;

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
  ): Connection => ({
    id: 0,
    from: start,
    to: end,
    mode,
    lines: ways,
    ref,
    up: 0,
    down: 0,
    tours: new Set(),
  });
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

export const recordsOf = ({ id }: WalkedTour) => 2 + ((7 * id) % 17);

export interface Step {
  readonly connection: Connection;
  /** Against the connection's own direction. */
  readonly isBack: boolean;
}

export type Way = 'up' | 'down';

export interface Network {
  readonly connections: readonly Connection[];
  /** The connections of some legs, in the order of travel. Lifts lead up only, and pistes down. */
  follow(legs: readonly Leg[], way: Way): Step[];
  /** Metres up and along, without what a lift does. */
  measure(legs: readonly Leg[]): { upM: number; lengthM: number; skiedM: number };
}

export function buildNetwork(
  tours: readonly WalkedTour[],
  tracks: readonly RatedTrack[],
  firstId = 1,
): Network {
  const legs = tours.flatMap(({ tour: { up, down } }) => [...up, ...down]);
  const stretches = [...new Set(legs.map(({ stretch }) => stretch))].sort((a, b) => a.at - b.at);
  const parts = new Map(
    stretches.map((stretch) => [stretch, connect(stretch, trackOf(stretch, tracks))]),
  );
  const follow: Network['follow'] = (legs, way) =>
    legs.flatMap(({ stretch, isBack }) => {
      const all = parts.get(stretch) ?? [];
      const own = all.filter(({ mode }) => mode !== (way === 'up' ? 'piste' : 'lift'));
      return (isBack ? own.toReversed() : own).map((connection) => ({ connection, isBack }));
    });
  for (const walked of tours) {
    const { up, down } = walked.tour;
    const ways = { up, down: down.length ? down : homeward(up) };
    for (const way of ['up', 'down'] as const) {
      for (const { connection } of follow(ways[way], way)) {
        connection[way] += recordsOf(walked);
        connection.tours.add(walked);
      }
    }
  }
  const connections = [...parts.values()].flat().filter((part) => part.tours.size);
  for (const [at, connection] of connections.entries()) connection.id = firstId + at;
  const measure: Network['measure'] = (legs) => {
    const walked = legs.filter(({ stretch }) => !stretch.isLift);
    const sum = (of: (leg: Leg) => number) => walked.reduce((total, leg) => total + of(leg), 0);
    return {
      upM: sum(({ stretch, isBack }) => tracks[stretch.at].facts[isBack ? 'down' : 'up']),
      skiedM: sum(({ stretch, isBack }) => tracks[stretch.at].skiable[isBack ? 'up' : 'down']),
      lengthM: sum(({ stretch }) => tracks[stretch.at].facts.length),
    };
  };
  return { connections, follow, measure };
}

// A page for each tour of the network, and one for each place on the way.
import { pageBucket } from '../../client/tour/pages/tour-page.ts';
import { writeJson } from '../files.ts';
import { ENCYCLOPEDIA_IDS } from '../places/gazetteer.ts';
import type { World } from '../stage.ts';
import { lengthM } from '../ways/smooth.ts';
import { homeward, type Network, placeId, recordsOf, type Step } from './connections.ts';
import { CLUB_SITE, CLUBS, SURVEY, TOUR_SITE, VOLUNTEERS, type WalkedTour } from './tour-lines.ts';
import { type Leg, STRETCHES, type TourPlace } from './tour-map.ts';
import { photoReferences, photosOf, photoTable } from './tour-photos.ts';
import { TOUR_NOTES } from './tour-texts.ts';

/** No file has it. */
const LOST_CONNECTION = 9999;

const SOURCES = [
  [TOUR_SITE, 'camptocamp', 'CC BY-SA 3.0'],
  [CLUB_SITE, 'alpenvereinaktiv', ''],
  [CLUBS, 'oeav_network', 'CC BY-ND 4.0'],
  [SURVEY, 'swisstopo', ''],
  [VOLUNTEERS, 'osm', 'ODbL'],
] as const;

export const tourId = ({ id }: WalkedTour): string => `t-${id}`;

/** Where each leg leads. */
const placesAlong = (legs: readonly Leg[]): TourPlace[] =>
  legs.map(({ stretch, isBack }) => STRETCHES[stretch][isBack ? 'from' : 'to']);

const direction = ({ isBack }: Step) => (isBack ? -1 : 1);

interface WayDown {
  readonly conns: readonly number[];
  readonly dirs: readonly number[];
  readonly name: string;
  readonly to?: string;
  readonly to_n?: string;
  readonly via_n?: readonly string[];
  readonly fun_m?: number;
  readonly evidence: string | readonly string[];
  readonly records: number | readonly string[];
}

function wayDown(
  { follow }: Network,
  legs: readonly Leg[],
  { evidence, records }: Pick<WayDown, 'evidence' | 'records'>,
): WayDown {
  const steps = follow(legs, 'down');
  const places = placesAlong(legs);
  const end = places[places.length - 1];
  const skied = steps.filter(({ connection }) => connection.mode === 'ski');
  return {
    conns: steps.map(({ connection }) => connection.id),
    dirs: steps.map(direction),
    name: places.map(({ name }) => name).join(' – '),
    to: placeId(end),
    to_n: end.name,
    via_n: places.slice(0, -1).map(({ name }) => name),
    fun_m: Math.round(skied.reduce((sum, { connection }) => sum + lengthM(connection.lines[0]), 0)),
    evidence,
    records,
  };
}

const startOf = ({ tour: { up } }: WalkedTour): TourPlace => {
  const [{ stretch, isBack }] = up;
  return STRETCHES[stretch][isBack ? 'to' : 'from'];
};

const endsAt = ({ tour: { up, down } }: WalkedTour): TourPlace =>
  placesAlong(down.length ? down : homeward(up)).at(-1) as TourPlace;

function shapeOf(walked: WalkedTour): string {
  if (!walked.tour.down.length) return 'out_back';
  return endsAt(walked) === startOf(walked) ? 'loop' : 'day_traverse';
}

/** Volunteers draw no ways down. */
function ownWays(walked: WalkedTour, network: Network): WayDown[] {
  const { id, sources, tour } = walked;
  const records = recordsOf(walked);
  const { described, broken } = TOUR_NOTES[tour.name] ?? {};
  const ways: WayDown[] = [];
  if (described) {
    ways.push({ conns: [], dirs: [], name: described, evidence: 'described', records: 1 });
  }
  if (tour.down.length) {
    const seen = Array.from({ length: records }, (_, i) => `camptocamp|${5 * id + i}`);
    ways.push(wayDown(network, tour.down, { evidence: ['recorded'], records: seen }));
  }
  if (sources !== VOLUNTEERS && shapeOf(walked) !== 'loop') {
    const evidence = sources === CLUBS ? 'conventional' : 'retrace';
    const less = Math.ceil(records / 2);
    ways.push(wayDown(network, homeward(tour.up), { evidence, records: less }));
  }
  if (broken) {
    const [way] = ways;
    const conns = [...way.conns.slice(0, -1), LOST_CONNECTION];
    ways.push({ ...way, conns, name: broken, evidence: 'recorded', records: 1 });
  }
  return ways;
}

const sameWay = (a: WayDown, b: WayDown) => a.conns.join() === b.conns.join();

function pageOf(walked: WalkedTour, tours: readonly WalkedTour[], network: Network) {
  const { tour, sources, id } = walked;
  const own = ownWays(walked, network);
  const others = tours
    .filter((other) => other !== walked && other.tour.top === tour.top)
    .flatMap((other) => ownWays(other, network))
    .filter((way, i, all) => {
      const isKnown = [...own, ...all.slice(0, i)].some((known) => sameWay(known, way));
      return way.conns.length > 0 && !isKnown;
    });
  const steps = network.follow(tour.up, 'up');
  const { text = {}, remarks } = TOUR_NOTES[tour.name] ?? {};
  const src = sources & CLUB_SITE ? 'alpenvereinaktiv' : 'camptocamp';
  const texts = Object.entries(text).map(([lang, words]) => ({
    ...{ field: 'description', text: words, lang, src },
  }));
  return {
    id: tourId(walked),
    name: tour.name,
    name_src: tour.name,
    shape: shapeOf(walked),
    start: placeId(startOf(walked)),
    dest: placeId(tour.top),
    via: placesAlong(tour.up.slice(0, -1)).map(placeId),
    up: steps.map(({ connection }) => connection.id),
    up_dir: steps.map(direction),
    // Where two tracks run side by side, few tours take the second.
    up_line: steps.map(({ connection }) => (id % 5 ? 0 : connection.lines.length - 1)),
    down: own,
    other_descents: others,
    ...(!own.length && { descent_assumed: true }),
    texts: remarks ? [{ field: 'remarks', text: remarks, lang: 'de', src }, ...texts] : texts,
    media: photosOf(walked),
    records: SOURCES.filter(([bit]) => sources & bit).map(([, source, licence]) => ({
      ...{ src: source, id, url: `https://tours.example/${source}/${id}` },
      ...(licence && { licence }),
    })),
  };
}

function writeBuckets(world: World, folder: string, pages: readonly (readonly [string, object])[]) {
  const buckets = new Map<string, Record<string, object>>();
  for (const [id, page] of pages) {
    const bucket = pageBucket(id);
    buckets.set(bucket, { ...buckets.get(bucket), [id]: page });
  }
  for (const [bucket, held] of buckets) writeJson(world, `${folder}/${bucket}.json`, held);
}

export function writeTourPages(
  world: World,
  folder: string,
  tours: readonly WalkedTour[],
  network: Network,
): void {
  const pages = tours.map((walked) => pageOf(walked, tours, network));
  writeBuckets(
    world,
    `${folder}/tour`,
    pages.map((page) => [page.id, page]),
  );
  const places = new Set(
    tours.flatMap((walked) => [startOf(walked), ...placesAlong(walked.tour.up), endsAt(walked)]),
  );
  writeBuckets(
    world,
    `${folder}/place`,
    [...places].map((place) => {
      const { kind, name } = place;
      const wd = ENCYCLOPEDIA_IDS[name];
      return [
        placeId(place),
        { kind, name, ...(wd && { wd }), media: photoReferences(place, tours) },
      ];
    }),
  );
  writeJson(world, `${folder}/media.json`, photoTable(tours));
}

// A page for each tour of the network, and one for each place on the way.
import { pageBucket } from '../../client/tour/pages/tour-page.ts';
import { writeJson } from '../files.ts';
import type { World } from '../stage.ts';
import { type Network, placeId, recordsOf, type Step } from './connections.ts';
import { placeEntries } from './place-entries.ts';
import {
  CLUB_SITE,
  CLUBS,
  SURVEY,
  TOUR_SITE,
  tourId,
  VOLUNTEERS,
  type WalkedTour,
} from './tour-lines.ts';
import { homeward, type Leg, passedBy, placesAlong, shapeOf, startOf } from './tour-map.ts';
import { photosOf, photoTable } from './tour-photos.ts';
import { TOUR_NOTES } from './tour-texts.ts';

/** No file has it. */
const LOST_CONNECTION = 9999;

/**
 * A page gets one record for each row whose bit is set in the tour's sources, in the order given
 * here. Sources of 12, which is 4 | 8, match the first two rows.
 */
const SOURCES = [
  [TOUR_SITE, 'camptocamp', 'CC BY-SA 3.0'],
  [CLUB_SITE, 'alpenvereinaktiv', ''],
  [CLUBS, 'oeav_network', 'CC BY-ND 4.0'],
  [SURVEY, 'swisstopo', ''],
  [VOLUNTEERS, 'osm', 'ODbL'],
] as const;

const direction = ({ isBack }: Step) => (isBack ? -1 : 1);

/**
 * A descent as a page holds it. One without connections is known by its name alone. `records` is
 * either a count or a list of the recordings themselves.
 */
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
  { follow, measure }: Network,
  legs: readonly Leg[],
  { evidence, records }: Pick<WayDown, 'evidence' | 'records'>,
): WayDown {
  const steps = follow(legs, 'down');
  // Needs at least one leg, or `end` is undefined. These are the places that legs lead to, so the
  // top isn't among them: the recorded way down from Zuckerhütl is named `Sulzenau – Ranalt`, with
  // Sulzenau in `via_n` and Ranalt as `to_n`.
  const places = placesAlong(legs);
  const end = places[places.length - 1];
  return {
    conns: steps.map(({ connection }) => connection.id),
    dirs: steps.map(direction),
    name: places.map(({ name }) => name).join(' – '),
    to: placeId(end),
    to_n: end.name,
    via_n: places.slice(0, -1).map(({ name }) => name),
    fun_m: Math.round(measure(legs).skiedM),
    evidence,
    records,
  };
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
    // Each tour has five numbers to itself: those of 70_005 begin at 350_025 and those of 70_006
    // at 350_030. More than five records would run into the next tour's.
    const seen = Array.from({ length: records }, (_, i) => `camptocamp|${5 * id + i}`);
    ways.push(wayDown(network, tour.down, { evidence: ['recorded'], records: seen }));
  }
  // A tour with its own way down still gets the way up as a second descent, unless it is a loop.
  // Half the records count for it, rounded up, so three give two.
  if (sources !== VOLUNTEERS && shapeOf(tour) !== 'loop') {
    const evidence = sources === CLUBS ? 'conventional' : 'retrace';
    const less = Math.ceil(records / 2);
    ways.push(wayDown(network, homeward(tour.up), { evidence, records: less }));
  }
  if (broken) {
    // This block has to follow the others, as it needs a way to copy. It takes the first one and
    // puts LOST_CONNECTION in place of the last connection, so three connections stay three.
    const [way] = ways;
    const conns = [...way.conns.slice(0, -1), LOST_CONNECTION];
    ways.push({ ...way, conns, name: broken, evidence: 'recorded', records: 1 });
  }
  return ways;
}

/**
 * Only the connections and their order decide; names, directions and evidence may differ.
 */
const sameWay = (a: WayDown, b: WayDown) => a.conns.join() === b.conns.join();

function pageOf(walked: WalkedTour, tours: readonly WalkedTour[], network: Network) {
  const { tour, sources, id } = walked;
  const own = ownWays(walked, network);
  const others = tours
    .filter((other) => other !== walked && other.tour.top === tour.top)
    .flatMap((other) => ownWays(other, network))
    .filter((way, i, all) => {
      // Each way is checked against the page's own and against those before it, so the first of
      // several equal ones stays. Ways without connections drop out, since sameWay can't tell them
      // apart.
      const isKnown = [...own, ...all.slice(0, i)].some((known) => sameWay(known, way));
      return way.conns.length > 0 && !isKnown;
    });
  const steps = network.follow(tour.up, 'up');
  const { text = {}, remarks } = TOUR_NOTES[tour.name] ?? {};
  const src = sources & CLUB_SITE ? 'alpenvereinaktiv' : 'camptocamp';
  const texts = Object.entries(text).map(([lang, words]) => ({
    field: 'description',
    text: words,
    lang,
    src,
  }));
  return {
    id: tourId(walked),
    name: tour.name,
    name_src: tour.name,
    shape: shapeOf(tour),
    start: placeId(startOf(tour)),
    dest: placeId(tour.top),
    via: passedBy(tour).map(placeId),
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
      src: source,
      id,
      url: `https://tours.example/${source}/${id}`,
      ...(licence && { licence }),
    })),
  };
}

export function writeBuckets(
  world: World,
  folder: string,
  pages: readonly (readonly [string, object])[],
) {
  // Pages are gathered by bucket first, so a file is written once with all its pages. If an id
  // comes twice, the later page stays.
  const buckets = new Map<string, Record<string, object>>();
  for (const [id, page] of pages) {
    const bucket = pageBucket(id);
    const held = buckets.get(bucket) ?? {};
    held[id] = page;
    buckets.set(bucket, held);
  }
  for (const [bucket, held] of buckets) writeJson(world, `${folder}/${bucket}.json`, held);
}

/**
 * Keeps tours together with the network that their legs are followed in. Other descents to the
 * same top are sought within one such pair.
 */
export interface ToursWithNetwork {
  readonly tours: readonly WalkedTour[];
  readonly network: Network;
}

export function writeTourPages(
  world: World,
  folder: string,
  networks: readonly ToursWithNetwork[],
): void {
  // Pages of all networks end up in the same buckets, so tour ids have to differ between networks
  // too.
  const pages = networks.flatMap(({ tours, network }) =>
    tours.map((walked) => pageOf(walked, tours, network)),
  );
  writeBuckets(
    world,
    `${folder}/tour`,
    pages.map((page) => [page.id, page]),
  );
  const places = networks.flatMap(({ tours, network }) => placeEntries(tours, network));
  writeBuckets(world, `${folder}/place`, places);
  writeJson(world, `${folder}/media.json`, photoTable(networks.flatMap(({ tours }) => tours)));
}

// The tables that tours are chosen from: one for those of the network, and the older one for all that are drawn.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { pageBucket } from '../../client/tour/pages/tour-page.ts';
import type { World } from '../stage.ts';
import { placeId } from './connections.ts';
import { FOLDER, seasonOf } from './graph-files.ts';
import { termsOf } from './graph-search.ts';
import { roundTo, sourceCount } from './place-entries.ts';
import { reportsOf } from './route-details.ts';
import { CLUB_SITE, CLUBS, type Grade, isGraded, SURVEY, TOUR_SITE, tourId } from './tour-lines.ts';
import { areaAround, type MappedTour, passedBy, shapeOf, startOf } from './tour-map.ts';
import { photosOf } from './tour-photos.ts';
import type { Profile, Spot } from './tour-profile.ts';
import { TOUR_NOTES } from './tour-texts.ts';
import type { TourNumbers } from './whole-tour.ts';

/** A tour as its line tells of it. */
export interface DrawnTour {
  /**
   * Tours to the same goal share one `top` object, and the tables find them by comparing it, so a
   * place must not be cloned on the way here.
   */
  readonly tour: MappedTour;
  readonly id: number;
  /**
   * A set of bits, one for each kind of source, so a tour can have several at once.
   */
  readonly sources: number;
  readonly grade: Grade;
  readonly numbers: TourNumbers;
  /** Of its goal, however near the line comes to it. */
  readonly goalM: number;
  /**
   * At least the first point, as longitude and latitude. The tables read no further, and the
   * finder stage cuts the rest away.
   */
  readonly line: readonly LonLat[];
  /** The square that holds its line. */
  readonly tile: string;
  /** Takes several days. */
  readonly isLong: boolean;
  /** Sorted into the network, which the map shows it by. */
  readonly isInNetwork: boolean;
  readonly profile: Profile;
}

type Row = Readonly<Record<string, unknown>>;

const tableOf = (region: string, rows: readonly Row[]) => {
  // Columns are the union of all rows' keys in the order they are first met, so a row may leave
  // keys out. Rows {id: 1, a: 2} and {id: 3, b: 4} give the fields id, a, b and the items [1, 2,
  // null] and [3, null, 4]. An undefined value turns to null too, while 0 and '' stay.
  const fields = [...new Set(rows.flatMap((row) => Object.keys(row)))];
  return { region, fields, items: rows.map((row) => fields.map((field) => row[field] ?? null)) };
};

/** Bits of the older table. */
const FLAG = { traverse: 1, lift: 2, text: 4, photos: 8 };
/**
 * Flatter ground than this is not counted as skiing, though the way loses height on it.
 */
const SKIED_DEG = 10;

/**
 * Relies on each tour having at least one part in its way up.
 */
const startsByLift = ({ up }: MappedTour) => up[0].stretch.isLift;
const hasText = ({ name }: MappedTour) => Boolean(TOUR_NOTES[name]?.text);
const degrees = (value: number) => Number(value.toFixed(5));
const tenths = (value: number) => Math.round(10 * value) / 10;

/**
 * The columns that both tables share. The numbers under `c` and `av` are made from the id where
 * the source's bit is set, and are 0 elsewhere: id 12 gives 60 and 132.
 */
function baseRow({ tour, id, sources, grade, numbers }: DrawnTour): Row {
  const { lon, lat } = startOf(tour); // where a lift comes first, the line begins at its top
  return {
    lon: degrees(lon),
    lat: degrees(lat),
    tlon: tour.top.lon,
    tlat: tour.top.lat,
    zmax: Math.round(numbers.topM),
    smax: Math.round(numbers.steepDeg),
    asc: Math.round(numbers.upM),
    len: Math.round(numbers.lengthM),
    d: grade.d,
    dl: grade.dl,
    dsrc: isGraded(sources) ? 'source' : 'terrain',
    s: sources,
    c: sources & TOUR_SITE ? 5 * id : 0,
    av: sources & CLUB_SITE ? 11 * id : 0,
  };
}

/** How the skiing lies: metres of descent by aspect, and the heights between which most of them are. */
function skiing(down: readonly Spot[]) {
  const byAspect = Array.from({ length: 8 }, () => 0);
  const heights: number[] = [];
  // Each spot is paired with the next one down and gives its own aspect and slope to the drop
  // between them. The last has no next, so its drop is 0 and it is skipped, as are level and
  // rising parts.
  for (const [i, { heightM, slopeDeg, octant }] of down.entries()) {
    const dropM = heightM - (down[i + 1]?.heightM ?? heightM);
    if (slopeDeg < SKIED_DEG || dropM <= 0) continue;
    byAspect[octant] += dropM;
    heights.push(heightM);
  }
  const totalM = byAspect.reduce((sum, dropM) => sum + dropM, 0);
  // Without a comparison of its own, sort would order the numbers as text and put 1000 before 900.
  heights.sort((a, b) => a - b);
  // Takes a height by its rank among the skied spots, each counting once however far it drops. Of
  // 11 heights, 0.1 picks the second lowest and 0.9 the second highest.
  const share = (part: number) => roundTo(10, heights[Math.floor(part * (heights.length - 1))]);
  return {
    fun_asp: byAspect.map((dropM) => Math.round((1000 * dropM) / totalM) / 1000),
    fun_m: Math.round(totalM),
    fun_lo: share(0.1),
    fun_hi: share(0.9),
  };
}

/**
 * Optional, so that an empty object can be spread over a row without wiping the value that is
 * there.
 */
interface Skied {
  readonly fun_m?: number;
}

/** As a tour's own page tells of its usual way down; nothing where it knows none. */
function readSkied({ folder }: World): (drawn: DrawnTour) => Skied {
  // Several tours share a page file, so each file is parsed once and kept for as long as the
  // returned function lives.
  const buckets = new Map<string, Record<string, { readonly down: readonly Skied[] }>>();
  return (drawn) => {
    const id = tourId(drawn);
    const bucket = pageBucket(id);
    const file = join(folder, FOLDER, `tour/${bucket}.json`);
    // The network's tour pages must have been written by now: a missing file throws here, and a
    // missing tour on the next use of its page.
    const pages = buckets.get(bucket) ?? JSON.parse(readFileSync(file, 'utf8'));
    buckets.set(bucket, pages);
    // A way down whose metres are 0 is passed over like one that has none.
    const way = pages[id].down.find(({ fun_m }: Skied) => fun_m);
    return way ? { fun_m: way.fun_m } : {};
  };
}

/** What the climbs leave of the hours is the way down. */
const effort = ({ numbers: { hours, flat, skin, boot } }: DrawnTour) => ({
  effort_h: tenths(hours),
  effort_flat_h: tenths(flat.hours),
  effort_skin_h: tenths(skin.hours),
  effort_boot_h: tenths(boot.hours),
  slog_km: tenths(flat.lengthM / 1000),
  boot_m: roundTo(10, boot.lengthM),
});

/**
 * A kind that is not named here ends as null in the table.
 */
const START_KINDS: Readonly<Record<string, string>> = {
  parking: 'parking',
  bus: 'bus',
  lift_top: 'lift_top',
  lift_bottom: 'lift_bottom',
};

/** Whose ground nobody has measured. */
const isUnmeasured = ({ id }: DrawnTour) => id % 13 === 5;

export function graphTable(tours: readonly DrawnTour[], world: World) {
  // Made once for the whole table, so that the rows share its pages.
  const skiedOf = readSkied(world);
  const rows = tours.map((drawn): Row => {
    const { tour, id, sources, profile } = drawn;
    const start = startOf(tour);
    const hut = passedBy(tour).find(({ kind }) => kind === 'hut');
    // The search can't fail, since the tour itself is in the list. The first tour to a top is the
    // main one, and others name it only if they go out and back.
    const main = tours.find((other) => other.tour.top === tour.top) as DrawnTour;
    const isFromLift = startsByLift(tour) || start.kind === 'lift_top';
    const shape = shapeOf(tour);
    // Without the tour site's bit no reports are sought: the count is then 0 and the last one
    // null.
    const reports = sources & TOUR_SITE ? reportsOf(drawn, world) : null;
    // Order matters among the spread parts: the page's metres of skiing come after those of the
    // profile and replace them where the page knows any. Unmeasured tours, such as ids 5, 18 and
    // 31, lack these keys, and tableOf fills them with null.
    return {
      // Tours that nobody had drawn before have no older number.
      id: tourId(drawn),
      old: id % 9 ? id : null,
      name: tour.name,
      sname: hut && hut !== tour.top ? `${tour.top.name}, ${hut.name}` : '',
      ...baseRow(drawn),
      nsrc: sourceCount(drawn),
      nphoto: photosOf(drawn).length,
      ntext: hasText(tour) ? 1 : 0,
      rep: reports?.count ?? 0,
      last: reports?.last,
      flags: [...(isFromLift ? ['lift'] : []), ...(shape === 'multi_day' ? ['multi_day'] : [])],
      ...(!isUnmeasured(drawn) && {
        ...skiing(profile.down),
        ...skiedOf(drawn),
        ...effort(drawn),
      }),
      season12: sources === SURVEY ? null : seasonOf(tour.top === start ? 0 : drawn.numbers.topM),
      season_guess: sources === CLUBS,
      shape,
      main: main === drawn || shape !== 'out_back' ? '' : tourId(main),
      start: placeId(start),
      start_n: start.name,
      start_kind: START_KINDS[start.kind],
      area: placeId(areaAround(start)),
      area_n: areaAround(start).name,
      hut: hut && placeId(hut),
      hut_n: hut?.name ?? '',
      dest: placeId(tour.top),
      dest_n: tour.top.name,
      via: passedBy(tour).map(placeId),
    };
  });
  return tableOf('alps', rows);
}

/** A number that names a place in the older tables. */
const oldPlace = (id: string) => Number(id.replace(/\D/g, '')) || 0;

/**
 * Each bit is added at most once, so the sum is the same as joining them: a long tour with a text
 * is 1 + 4 = 5.
 */
const flagsOf = ({ tour, isLong, id }: DrawnTour) =>
  (isLong ? FLAG.traverse : 0) +
  (startsByLift(tour) ? FLAG.lift : 0) +
  (hasText(tour) ? FLAG.text : 0) +
  (photosOf({ tour, id }).length ? FLAG.photos : 0);

/**
 * Places go by number here, made of the digits in their id; one without digits gets 0.
 */
export function olderTable(region: string, tours: readonly DrawnTour[]) {
  const rows = tours.map((drawn): Row => {
    const { tour, id } = drawn;
    const start = startOf(tour);
    return {
      id,
      name: tour.name,
      from: start.name,
      to: tour.top.name,
      g: oldPlace(placeId(start)),
      v: oldPlace(placeId(tour.top)),
      ...baseRow(drawn),
      flags: flagsOf(drawn),
    };
  });
  return tableOf(region, rows);
}

export function olderSearch(region: string, tours: readonly DrawnTour[]) {
  const rows = tours.map((drawn): Row => {
    const { tour, id, tile, line } = drawn;
    const [from, to] = [startOf(tour).name, tour.top.name];
    // The position is where the drawn line begins, whereas the table gives the tour's start. The
    // two differ where a lift comes first.
    return {
      name: tour.name,
      terms: termsOf(tour.name, from, to),
      id,
      tile,
      lon: degrees(line[0][0]),
      lat: degrees(line[0][1]),
      flags: flagsOf(drawn),
      from,
      to,
    };
  });
  return tableOf(region, rows);
}

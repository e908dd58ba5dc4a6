// Whatever the reader asks for, the finder lists the tours that a look at each of them finds, by what its filters say to
// people. `SEEDS=50000` tries more questions than `npm test` does.
import { expect, test } from 'vitest';
import { fakeRuntime, randomFrom } from '../../core/fake-runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { AspectStates, FinderPlace } from '../core/finder-filter.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { GROUPS, type GroupMode } from '../core/groups.ts';
import { GRAPH_SORTS, type SortMode } from '../core/order.ts';
import { adaptLegacy, parseIndex, parseTable } from '../core/tables.ts';
import { type TourDayRecord, UNKNOWN_DANGER } from '../core/tour-day.ts';
import { DEF, type FinderFilterState, type Pair, RADII } from './filter-state.ts';
import { createTourSearch } from './tour-search.ts';

const SEEDS = Number(process.env.SEEDS ?? 1000);
/** The reader plans ahead: today is the 20th. */
const SHOWN_DAY = '2027-01-23';
/** So many kilometres north of the map's middle. */
const north = (km: number): LonLat => [11, 47 + km / 111.195];
/**
 * None of the starts lies here: those at 1, 8, 20, 40 and 90 km are 21, 14, 2, 18 and 68 km away.
 * A radius around the reader thus picks other tours than the view around the map's middle.
 */
const READER_KM = 22;

const VILLAGES = ['Vent', 'Obergurgl', 'Maiern'];
const VALLEYS = ['Venter Tal', 'Gurgler Tal'];
const HUTS = ['Langtalereck', 'Martin Busch'];
const PEAKS = ['Similaun', 'Seelenkogel', 'Ramolkogel'];

type Dice = ReturnType<typeof diceOf>;

/**
 * All chance comes from the one `random`, so a seed gives the same tours and question again.
 * Adding, dropping or moving a draw changes what every seed stands for.
 */
function diceOf(random: () => number) {
  const below = (count: number) => Math.floor(count * random());
  const chance = (share: number) => random() < share;
  // Needs a list that is not empty: otherwise this gives undefined, which the `!` hides from the
  // type checker.
  const pick = <Thing>(things: readonly Thing[]): Thing => things[below(things.length)]!;
  return {
    below,
    chance,
    pick,
    /** What nobody knows of some tours. */
    known: <Thing>(value: Thing): Thing | null => (chance(0.2) ? null : value),
    /** Two marks of a slider, the lower one first. */
    span: (marks: readonly number[]): Pair => {
      // Both draws may hit the same mark, so ranges of no width occur too.
      const [a, b] = [pick(marks), pick(marks)];
      return [Math.min(a, b), Math.max(a, b)];
    },
  };
}

type Tour = ReturnType<typeof anyTour>;

/** What older tables say of a tour: nothing of its descent, of the way there, or of where it has been written about. */
const OLDER = {
  skiing: null,
  aspects: null,
  hours: null,
  flatKm: null,
  bootM: null,
  shape: null,
  hut: null,
  passed: null,
  reports: 0,
  reported: null,
  sources: 0,
  carryM: null,
};

/**
 * One such tour is used in three ways: `toursOf` writes it into a table, `recordOf` makes its day
 * record, and `objections` and `around` judge it directly. A new property has to reach the table
 * or the day record as well as the judgement, or the two sides compare different tours.
 */
function anyTour({ below, chance, known, pick, span }: Dice, id: number) {
  // All eight can come out as 0, a case that `facesAway` has to allow for.
  const aspects = Array.from({ length: 8 }, () => (chance(0.5) ? 0 : below(10)));
  const isOlder = chance(0.2);
  // `descent_only` belongs to no choice in `SHAPES`, so any filter on shape hides it.
  const shapes = ['out_back', 'summit', 'day_traverse', 'loop', 'descent_only'];
  // The top lies 6 km to either side, so start and top can fall on different sides of the view's
  // edge: with a view of 5 km, a start at 8 is outside and its top at 2 inside.
  const startKm = pick([1, 8, 20, 40, 90]);
  return {
    id,
    startKm,
    topKm: known(startKm + pick([-6, 6])),
    climbM: known(pick([300, 1000, 1500, 2900])),
    /** Between which heights most of it lies. */
    skiing: known(span([1500, 2000, 2400, 2500, 3000])),
    /** Parts of the descent, from north clockwise. */
    aspects: known(aspects),
    grade: known(1 + below(4)),
    steepestDeg: known(pick([25, 35, 50])),
    hours: known(pick([2, 4.5, 14])),
    flatKm: known(pick([0, 3, 3.1])),
    bootM: known(pick([0, 40])),
    shape: known(pick(shapes)),
    isFromLift: chance(0.2),
    isText: chance(0.5),
    hasPhotos: chance(0.5),
    reports: pick([0, 4, 5]),
    reported: pick([null, '2026-12-01', '2027-01-05', '2027-01-06']),
    sources: 1 + below(3),
    village: pick(VILLAGES),
    valley: pick(VALLEYS),
    hut: known(pick(HUTS)),
    passed: known(pick(HUTS)),
    peak: pick(PEAKS),
    /** What the day's ranking says of it; null for nothing. */
    word: pick(['listed', 'listed', 'avalanche', 'too little snow', null]),
    newCm: known(pick([0, 10, 40])),
    carryM: known(pick([0, 500, 4000])),
    ...(isOlder && OLDER),
    isOlder,
    takesDays: chance(0.1),
  };
}

/**
 * Most filters keep their usual value four times in five, so that a question seldom sets many at
 * once and some tours are left to list.
 */
function anyQuestion({ below, chance, pick, span }: Dice) {
  // `other` is a function so that its dice are thrown only when its value is used.
  const maybe = <Thing>(usual: Thing, other: () => Thing): Thing => (chance(0.2) ? other() : usual);
  const some = <Thing>(things: readonly Thing[]) => things.filter(() => chance(0.5));
  const rose = () => DEF.rose.map(() => pick([0, 0, 0, 1, 2] as const));
  // Kind and names are drawn as a pair, so the place is one that tours of that kind of field can
  // have.
  const [kind, names] = pick([
    ['area', VALLEYS],
    ['start', VILLAGES],
    ['hut', HUTS],
    ['dest', PEAKS],
  ] as const);
  const name = pick(names);
  // `bandMin` and `roseMin` are tenths from 0.1 to 1; `objections` turns them back into whole
  // numbers before it compares.
  const state: FinderFilterState = {
    scope: pick(['near', 'screen', 'place', 'all']),
    radius: pick(RADII),
    sort: pick(Object.keys(GRAPH_SORTS) as SortMode[]),
    group: pick(Object.keys(GROUPS) as GroupMode[]),
    vert: maybe(DEF.vert, () => span([0, 500, 1000, 1500, 2400])),
    band: maybe(null, () => span([1500, 1800, 2200, 2500, 3000])),
    bandMin: (1 + below(10)) / 10,
    rose: maybe<AspectStates>(DEF.rose, rose),
    roseMin: (1 + below(10)) / 10,
    grade: maybe(DEF.grade, () => span([1, 2, 3, 4])),
    effort: maybe(DEF.effort, () => span([0, 2, 4.5, 12])),
    noFlat: maybe(false, () => true),
    noBoot: maybe(false, () => true),
    smax: maybe(0, () => pick([30, 35, 49])),
    avy: pick(['pass', 'warn', 'all']),
    newSnow: maybe(0, () => pick([10, 30])),
    carryMax: maybe<number | null>(null, () => pick([0, 500, 2900])),
    shape: maybe<FinderFilterState['shape']>([], () => some(['out_back', 'traverse', 'loop'])),
    access: maybe<FinderFilterState['access']>('', () => pick(['lift', 'nolift'])),
    content: maybe<FinderFilterState['content']>([], () =>
      some(['text', 'photos', 'reports', 'recent']),
    ),
    classic: maybe<FinderFilterState['classic']>('', () => pick(['classic', 'quiet'])),
  };
  // The words cover several cases: "vent kogel" needs two different names of one tour, "Gurgler"
  // occurs in a valley alone, and "nowhere" matches nothing.
  return {
    state,
    text: maybe('', () => pick(['obergurgl', 'Gurgler', 'vent kogel', 'busch', 'nowhere'])),
    place: chance(0.7) ? ({ kind, id: name, name } satisfies FinderPlace) : null,
    hasPosition: chance(0.7),
    viewKm: pick([5, 25, 60]),
  };
}

type Question = ReturnType<typeof anyQuestion>;

/**
 * Writes the tours as the two kinds of table and reads them back through the parsers, so the
 * search gets its tours in the form those give. The newer ones come first, whatever their ids.
 */
function toursOf(tours: readonly Tour[]): FinderTour[] {
  const rows = (isOlder: boolean, row: (tour: Tour) => Record<string, unknown>) => {
    const records = tours
      .filter((tour) => tour.isOlder === isOlder)
      .map((tour) => {
        const [lon, lat] = north(tour.startKm);
        // Without a known top, both of its coordinates are null.
        const [tlon, tlat] = tour.topKm === null ? [null, null] : north(tour.topKm);
        const { climbM: asc, grade: d, steepestDeg: smax } = tour;
        return { id: tour.id, lon, lat, tlon, tlat, asc, d, smax, ...row(tour) };
      });
    // The first record names the columns for all, and the items are bare values. Every record
    // therefore needs the same keys in the same order, and an unknown value must stay as a key
    // with null or undefined.
    const fields = Object.keys(records[0] ?? {});
    return { fields, items: records.map((record) => Object.values(record)) };
  };
  // A tour of several days loses its own shape here, as the table has one field for both.
  const newer = rows(false, (tour) => ({
    name: '',
    fun_lo: tour.skiing?.[0],
    fun_hi: tour.skiing?.[1],
    fun_asp: tour.aspects,
    effort_h: tour.hours,
    slog_km: tour.flatKm,
    boot_m: tour.bootM,
    shape: tour.takesDays ? 'multi_day' : tour.shape,
    start_kind: tour.isFromLift ? 'lift_top' : 'parking',
    ntext: Number(tour.isText),
    nphoto: Number(tour.hasPhotos),
    rep: tour.reports,
    last: tour.reported,
    nsrc: tour.sources,
    start: tour.village,
    start_n: tour.village,
    area: tour.valley,
    area_n: tour.valley,
    hut: tour.hut,
    hut_n: tour.hut,
    via: tour.passed && [tour.passed],
    dest: tour.peak,
    dest_n: tour.peak,
  }));
  // The flags add up four yes-or-no answers as 1, 2, 4 and 8: a tour from a lift with photos, but
  // neither text nor several days, has 2 + 8 = 10.
  const older = rows(true, (tour) => ({
    name: '',
    from: tour.village,
    to: tour.peak,
    g: tour.village,
    v: tour.peak,
    flags:
      Number(tour.takesDays) +
      2 * Number(tour.isFromLift) +
      4 * Number(tour.isText) +
      8 * Number(tour.hasPhotos),
  }));
  return [...parseTable(newer), ...adaptLegacy(parseIndex(older))];
}

/**
 * A tour without a word has no record at all, so its new snow and carry are unknown to the search
 * even where the tour has numbers for them. `objections` sets both to null for the same reason.
 */
function recordOf({ word, newCm, carryM }: Tour): TourDayRecord | undefined {
  if (!word) return undefined;
  const isListed = word === 'listed';
  const snow = { new3: newCm, carry: carryM };
  return { score: 50, listed: isListed, why: isListed ? '' : word, src: 'bulletin', ...snow };
}

/**
 * Puts the question to the real search, with stubs around it, and reduces the answer to what the
 * test can work out by itself: the ids and the two counts of tours held back.
 */
async function listed(tours: readonly Tour[], question: Question) {
  const { state, text, place, hasPosition, viewKm } = question;
  // Both `day` and `graphDay` answer from here, so a tour has the same record whichever of them is
  // asked. The id must belong to one of `tours`, as `recordOf` takes the result apart at once.
  const get = (id: unknown) => recordOf(tours.find((tour) => tour.id === id) as Tour);
  const [lon, lat] = north(0);
  const search = createTourSearch(
    {
      runtime: fakeRuntime(),
      date: () => SHOWN_DAY,
      view: () => ({ lon, lat, km: viewKm }),
      day: {
        load: async () => ({ all: true }),
        needTiles: async () => null,
        get: (_date, _range, id) => get(id),
        index: () => null,
        hasFailed: () => false,
      },
      graphDay: {
        load: async () => null,
        on: () => (tour) => get(tour.tid),
        index: () => null,
        hasFailed: () => false,
        retry() {},
      },
    },
    { load: async () => toursOf(tours), isCut: false },
    () => UNKNOWN_DANGER,
  );
  const me = hasPosition ? north(READER_KM) : null;
  // `found` is read only after this has resolved.
  await search.ask({ state, search: { text, place }, me, minutesTo: () => null });
  const { groups, unsafe, unknownSnow } = search.found;
  const rows = groups.flatMap((group) => group.rows);
  // A row may stand for several tours, so its variants count as listed too.
  const ids = rows.flatMap(({ tour, variants }) => [tour, ...variants].map(({ id }) => Number(id)));
  // Sorted by id, because grouping and order are drawn at random and are not compared here.
  return { ids: ids.toSorted((a, b) => a - b), unsafe, unknownSnow };
}

/**
 * Both limits are inclusive, but an upper one at the end of the scale is none: with 2400 as the
 * end, a range from 1200 to 2400 still lets a climb of 2900 m through.
 */
const isWithin = (value: number, [lo, hi]: Pair, [, end]: Pair) =>
  value >= lo && (hi === end || value <= hi);

const sum = (numbers: readonly number[]) => numbers.reduce((a, b) => a + b, 0);

const SHAPES = {
  out_back: ['out_back', 'summit'],
  traverse: ['day_traverse'],
  loop: ['loop'],
};

/** Which of the filters hide a tour. What nobody knows hides it only where the words ask for it. */
function objections(tour: Tour, { state }: Question): readonly string[] {
  const { climbM, skiing, aspects, grade, steepestDeg, hours, flatKm, bootM, shape } = tour;
  const { band, rose, content, classic, newSnow, carryMax } = state;
  // See `recordOf`: without a word the day knows nothing of the snow.
  const newCm = tour.word ? tour.newCm : null;
  const carryM = tour.word ? tour.carryM : null;

  function isElsewhere(): boolean {
    if (!band || !skiing) return false;
    const [lo, hi] = skiing;
    // Skiing at a single height has no length to take a share of, so the height itself has to lie
    // in the band.
    if (lo === hi) return lo < band[0] || lo > band[1];
    const inside = Math.min(hi, band[1]) - Math.max(lo, band[0]);
    // Skiing from 2000 to 2500 m in a band from 2200 to 3000 m has 300 m inside. At a share of
    // 0.7, 3000 is less than 7 × 500 = 3500 and the tour is hidden; at 0.6, 3000 equals 3000 and
    // it stays. Whole numbers keep such ties free of rounding errors. The maximum is for ranges
    // that do not meet, where `inside` is negative.
    return 10 * Math.max(0, inside) < Math.round(10 * state.bandMin) * (hi - lo);
  }
  function facesAway(): boolean {
    // Unknown aspects, aspects that add up to 0 and a rose without a choice all raise no
    // objection.
    if (!aspects || !sum(aspects) || !sum(rose)) return false;
    // States 1 and 2 count alike here.
    const facing = sum(aspects.filter((_, octant) => rose[octant]! > 0));
    return 10 * facing < Math.round(10 * state.roseMin) * sum(aspects);
  }
  // Dates in this form compare correctly as strings. The limit, the 6th, is 14 days before today,
  // not before the shown day; a report from the 5th is too old.
  const has = {
    text: tour.isText,
    photos: tour.hasPhotos,
    reports: tour.reports > 0,
    recent: tour.reported !== null && tour.reported >= '2027-01-06',
  };
  const isWellKnown = tour.sources >= 2 && tour.reports >= 5;
  // Not the opposite of `isWellKnown`: a tour with three sources and four reports is neither, so
  // both choices hide it.
  const isLittleKnown = tour.sources < 2 && tour.reports < 5;
  // Unknown snow is an objection only while the filter that needs it is set.
  const lacksNew = newSnow > 0 && newCm === null;
  const lacksCarry = carryMax !== null && carryM === null;
  // The names matter: the test looks for `avalanche` and `unknown snow` by these words. The `snow`
  // entry lets unknown values pass, so that they are objected to once, under `unknown snow`. An
  // unknown steepness does hide a tour, unlike an unknown climb, grade or effort.
  const hidden = {
    climb: climbM !== null && !isWithin(climbM, state.vert, DEF.vert),
    heights: isElsewhere(),
    aspect: facesAway(),
    grade: grade !== null && !isWithin(grade, state.grade, DEF.grade),
    steepness: state.smax > 0 && (steepestDeg === null || steepestDeg > state.smax),
    effort: hours !== null && !isWithin(hours, state.effort, DEF.effort),
    flat: state.noFlat && (flatKm ?? 0) > 3,
    bootpack: state.noBoot && (bootM ?? 0) > 0,
    shape:
      state.shape.length > 0 &&
      (tour.takesDays ||
        (shape !== null && !state.shape.some((choice) => SHAPES[choice].includes(shape)))),
    access: state.access !== '' && tour.isFromLift !== (state.access === 'lift'),
    content: content.some((need) => !has[need]),
    known: (classic === 'classic' && !isWellKnown) || (classic === 'quiet' && !isLittleKnown),
    avalanche: state.avy === 'pass' && tour.word === 'avalanche',
    'unknown snow': lacksNew || lacksCarry,
    snow: (newCm ?? newSnow) < newSnow || (carryMax !== null && (carryM ?? 0) > carryMax),
  };
  return Object.entries(hidden).flatMap(([filter, isHidden]) => (isHidden ? [filter] : []));
}

/** The tours of the place and the name. */
function around(tours: readonly Tour[], question: Question): readonly Tour[] {
  const { text, place, hasPosition, viewKm } = question;
  const { scope, radius } = question.state;
  // `near` without a position and `place` without a place both fall through to the view, where
  // start or top is enough. Near the reader, the start alone counts.
  function isThere(tour: Tour): boolean {
    const { startKm, topKm, village, valley, hut, passed, peak } = tour;
    if (scope === 'all') return true;
    if (scope === 'place' && place) {
      // Older tables have places of their own.
      return !tour.isOlder && [village, valley, hut, passed, peak].includes(place.name);
    }
    if (scope === 'near' && hasPosition) return Math.abs(startKm - READER_KM) <= radius;
    return [startKm, topKm].some((km) => km !== null && Math.abs(km) <= viewKm);
  }
  // Tours of several days turn up only when the reader types a name.
  if (!text) return tours.filter((tour) => !tour.takesDays && isThere(tour));
  const words = text.toLowerCase().split(' ');
  const named = tours.filter(({ village, valley, hut, peak, isOlder }) => {
    // The bar keeps a word from matching across the end of one name and the start of the next.
    const names = [village, !isOlder && valley, hut, peak].join('|').toLowerCase();
    return words.every((word) => names.includes(word));
  });
  const near = named.filter(isThere);
  // A name that nobody has near by is looked for everywhere.
  return near.length || (scope === 'place' && place) ? near : named;
}

test('the list holds what a look at each tour finds', async () => {
  for (let seed = 0; seed < SEEDS; seed++) {
    const dice = diceOf(randomFrom(seed));
    const tours = Array.from({ length: 12 }, (_, id) => anyTour(dice, id + 1));
    const question = anyQuestion(dice);
    // Pairs each tour's id with its objections, joined by commas; an empty string means that it
    // belongs in the list.
    const asked = around(tours, question).map(
      (tour) => [tour.id, objections(tour, question).join()] as const,
    );
    // Compares the whole string, so a tour counts as unsafe only if the avalanche danger is its
    // sole objection. One with "grade,avalanche" is in neither the list nor the counts.
    const idsOf = (why: string) => asked.flatMap(([id, hidden]) => (hidden === why ? [id] : []));
    // The message holds the seed and all that was drawn from it, so a failure can be replayed.
    expect(await listed(tours, question), JSON.stringify({ seed, question, tours, asked })).toEqual(
      {
        ids: idsOf(''),
        unsafe: idsOf('avalanche').length,
        unknownSnow: idsOf('unknown snow').length,
      },
    );
  }
});

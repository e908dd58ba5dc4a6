// Whatever the rankings know of a day, whichever of them can be read, and whatever a filter leaves: what the finder says
// above its list, the order of the list, and the reason beside each tour agree. `SEEDS=20000` tries more lists than `npm test` does.
import { expect, test } from 'vitest';
import { fakeRuntime, randomFrom } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { checkOf } from '../../finder/core/day-check.ts';
import { GRAPH_SORTS, type SortMode } from '../../finder/core/order.ts';
import { adaptLegacy, parseIndex, parseTable } from '../../finder/core/tables.ts';
import { UNKNOWN_DANGER } from '../../finder/core/tour-day.ts';
import { DEF } from '../../finder/panel/filter-state.ts';
import { omissions } from '../../finder/panel/status-line.ts';
import { createTourSearch } from '../../finder/panel/tour-search.ts';
import { createPlaceData } from '../../finder/places/place-data.ts';
import { type Dice, diceOf } from '../avalanche/any-bulletin.ts';
import { createGraphDay } from './graph-day.ts';

/**
 * Seeds run from 0 up to this number, so a larger run repeats the lists of a smaller one and adds
 * new ones.
 */
const SEEDS = Number(process.env.SEEDS ?? 500);
const DAY = '2026-01-20';
/**
 * From this level on, truth() calls a tour risky unless its ranking was checked against at least
 * the same level.
 */
const HIGH = 4;
/**
 * With 'pass' the tours marked 'avalanche' drop out; 'warn' and 'all' keep them and differ only in
 * the reason given.
 */
const AVY = ['pass', 'warn', 'all'] as const;

/** The network's tours and the older ones have a ranking each. */
const KINDS = ['newer', 'older'] as const;
type Kind = (typeof KINDS)[number];

interface Ranking {
  /**
   * For a coming day, the network has a list of its own: of the tours to propose alone, which nobody has checked. The
   * older ranking may have the best of each tile alone.
   */
  readonly state: 'published' | 'coming' | 'best' | 'missing' | 'unreadable';
  /**
   * Decides the status text in the ranking's index. A coming list is read from a single file
   * without an index, so anyList() has it unchecked.
   */
  readonly isChecked: boolean;
}

interface Tour {
  /**
   * Also the tour's index in the list, by which its level is looked up, and what sets its
   * latitude.
   */
  readonly id: number;
  readonly kind: Kind;
  readonly isLong: boolean;
  /** What its ranking says of it; null for nothing. */
  readonly word: 'listed' | 'avalanche' | 'too little snow' | null;
  readonly score: number;
  /** What it was checked against, and what the bulletins have by now; 0 for nothing. */
  readonly ranked: number;
  readonly level: number;
}

interface List {
  readonly rankings: Readonly<Record<Kind, Ranking>>;
  readonly tours: readonly Tour[];
  readonly avy: (typeof AVY)[number];
  readonly sort: SortMode;
  /** Only long tours are asked for. */
  readonly isForLong: boolean;
}

/**
 * Every draw comes from the same dice in a fixed order, so adding or moving one changes the list
 * that a seed stands for.
 */
function anyList({ below, chance, pick }: Dice): List {
  const ranking = (): Ranking => ({
    state: pick(['published', 'published', 'missing', 'unreadable'] as const),
    isChecked: chance(0.7),
  });
  const coming: Ranking = { state: 'coming', isChecked: false };
  // With tours of one kind alone, the state of the other ranking must not show in the finder:
  // truth() asks only for the rankings of tours it has.
  const kinds = pick([['newer'], ['older'], KINDS] as const);
  return {
    rankings: {
      newer: chance(0.2) ? coming : ranking(),
      older: chance(0.2) ? { state: 'best', isChecked: chance(0.7) } : ranking(),
    },
    tours: Array.from({ length: 1 + below(7) }, (_, id) => ({
      id,
      kind: pick<Kind>(kinds),
      isLong: chance(0.5),
      word: pick(['listed', 'listed', 'listed', 'avalanche', 'too little snow', null] as const),
      score: below(100),
      ranked: below(6),
      level: below(6),
    })),
    avy: pick(AVY),
    sort: pick(Object.keys(GRAPH_SORTS) as SortMode[]),
    isForLong: chance(0.3),
  };
}

/**
 * The filter for long tours starts at SHORT_M + 1, which is 501, so it drops the 500 m tours and
 * keeps those of 1500 m.
 */
const [SHORT_M, LONG_M] = [500, 1500];
/** All tours start in it. */
const TILE = 'E0110_N0470';

/**
 * Only 'unreadable' changes. A missing ranking stays missing, since its 404 is an answer and no
 * failed read.
 */
function readable({ newer, older }: List['rankings']): List['rankings'] {
  const heal = (ranking: Ranking): Ranking =>
    ranking.state === 'unreadable' ? { ...ranking, state: 'published' } : ranking;
  return { newer: heal(newer), older: heal(older) };
}

/**
 * The older ranking stores positions in this array, and ships the array itself as its `st`.
 */
const WORDS = ['listed', 'avalanche', 'too little snow'];
const SOURCES = ['none', 'bulletin'];

/**
 * Keys are the paths that read() is asked for. Tour 3, marked 'avalanche' with score 40 and ranked
 * 4, becomes `t3: ['avalanche', 40, 4, 'bulletin']` in the newer table and `[3, 1, 40, 4, 1]` in
 * the older.
 */
function filesOf({ rankings, tours }: List): Readonly<Record<string, object>> {
  // A tour without a word gets no row, so its ranking can be read and still be silent about it.
  const rowsOf = (kind: Kind) => tours.filter((tour) => tour.kind === kind && tour.word);
  const files: Readonly<Record<Kind, object>> = {
    newer: {
      fields: ['st', 'score', 'avy_lvl', 'avy_src'],
      tours: Object.fromEntries(
        rowsOf('newer').map(({ id, word, score, ranked }) => [
          `t${id}`,
          [word, score, ranked || null, SOURCES[Math.min(ranked, 1)]],
        ]),
      ),
    },
    older: {
      fields: ['id', 'st', 'score', 'l', 'src'],
      st: WORDS,
      src: SOURCES,
      p: rowsOf('older').map(({ id, word, score, ranked }) => [
        id,
        WORDS.indexOf(word ?? ''),
        score,
        ranked,
        Math.min(ranked, 1),
      ]),
    },
  };
  // Only listed tours get in, so one marked 'avalanche' looks the same here as one without a word;
  // `isTold` in truth() follows from that.
  const ownDay = rowsOf('newer')
    .filter(({ word }) => word === 'listed')
    .map(({ id, score, ranked }) => [`t${id}`, { score, avy_level: ranked, avy_src: 'bulletin' }]);
  // Holds listed tours alone, too, and `n_listed` below is one higher than the rows, so the tile
  // declares more tours than it has.
  const best = rowsOf('older')
    .filter(({ word }) => word === 'listed')
    .map(({ id, score, ranked: l }) => ({ r: 'p', id, score, av: { l, s: l ? 'bulletin' : '' } }));
  const folders = { newer: 'tour_rank_v3', older: 'tour_rank' };
  return Object.fromEntries(
    KINDS.flatMap((kind) => {
      const { state, isChecked } = rankings[kind];
      const path = `${folders[kind]}/${DAY}`;
      const status = isChecked ? 'bulletins from 2 services' : 'none';
      const avalanche = { status };
      const index = [`${path}/index.json`, { all: true, avalanche }];
      // An Error as the value makes read() throw it, while 'missing' adds no path at all and so
      // ends in a 404.
      return {
        published: [index, [`${path}/all.json`, files[kind]]],
        unreadable: [index, [`${path}/all.json`, new Error('offline')]],
        coming: [[`places/overlays/tourgraph/alps/day/${DAY}.json`, Object.fromEntries(ownDay)]],
        best: [
          [`${path}/index.json`, { tiles: { [TILE]: {} }, avalanche }],
          [`${path}/${TILE}.json`, { tours: best, n_listed: best.length + 1 }],
        ],
        missing: [],
      }[state];
    }),
  );
}

/** A finder over the list, and what it says of it. */
function open(list: List) {
  // A copy that read() keeps looking into: heal() changes this same object, and the next read sees
  // the new files.
  const files = { ...filesOf(list) };
  async function read(url: string) {
    const file = files[url];
    if (!file) throw statusError(404, url);
    if (file instanceof Error) throw file;
    return file;
  }
  const runtime = fakeRuntime();
  const data = createPlaceData({
    nowMs: runtime.nowMs,
    // No bulletin is ever read here; the present level of a tour comes from the function passed
    // last to createTourSearch.
    bulletin: () => Promise.reject(new Error('offline')),
    read,
    readNew: read,
  });
  // The first lies the farthest away.
  const items = (kind: Kind) =>
    list.tours
      .filter((tour) => tour.kind === kind)
      .map(({ id, isLong }) => [id, 11, 47.1 - id / 100, isLong ? LONG_M : SHORT_M]);
  // A newer tour has its plain number and the key its ranking uses: a short tour 3 is [3, 11,
  // 47.07, 500, 't3']. Found tours must carry the plain number as id, because look() and the level
  // lookup pass it to Number().
  const fields = ['old', 'lon', 'lat', 'asc', 'id'];
  const tours = [
    ...parseTable({ fields, items: items('newer').map((row) => [...row, `t${row[0]}`]) }),
    ...adaptLegacy(
      parseIndex({
        region: 'pyrenees',
        fields: ['id', 'lon', 'lat', 'asc'],
        items: items('older'),
      }),
    ),
  ];
  const search = createTourSearch(
    {
      runtime,
      date: () => DAY,
      // Tours lie at most a tenth of a degree north of this point, about 11 km, so the 'screen'
      // scope leaves none out.
      view: () => ({ lon: 11, lat: 47, km: 100 }),
      day: data.olderDays,
      graphDay: createGraphDay(data, (region) => region),
    },
    { load: async () => tours, isCut: false },
    ({ id }) => ({ ...UNKNOWN_DANGER, level: list.tours[Number(id)].level }),
  );
  const vert = list.isForLong ? ([SHORT_M + 1, DEF.vert[1]] as const) : DEF.vert;
  const state = { ...DEF, scope: 'screen', avy: list.avy, sort: list.sort, vert } as const;
  const nowhere = { me: null, minutesTo: () => null };
  return {
    async look() {
      // The results are read from `search.found`, so the question has to be settled first.
      await search.ask({ state, search: { text: '', place: null }, ...nowhere });
      const { tours: found, groups, day, ...counts } = search.found;
      const line = omissions({
        ...counts,
        ...day,
        tours: found.length,
        groups: groups.length,
        scope: 'screen',
        radius: 0,
        place: null,
        hasPosition: false,
        hasView: true,
        unmeasured: 0,
        isCut: false,
        isChecked: checkOf(day.index) !== null,
        isDayCut: day.isCut,
      });
      return {
        order: found.map(({ id }) => Number(id)),
        reasons: found.map((tour) => search.objectionTo(tour, list.avy)),
        // Without what is counted.
        line: line.split(' · ').filter((words) => /^[^\d]/.test(words)),
      };
    },
    /** The network is back. */
    async heal(healed: List) {
      Object.assign(files, filesOf(healed));
      // Listens before the retry starts, so that its news cannot be missed.
      const heard = new Promise<void>((tell) => data.followDay(tell));
      data.retry();
      await heard;
    },
  };
}

/** The same, from what is true of each tour. */
function truth(list: List, shownOrder: readonly number[]) {
  const { rankings, avy, sort, isForLong } = list;
  const passing = list.tours.filter(({ isLong }) => isLong || !isForLong);
  // Of a list that is empty for its length, the line speaks of the tours around.
  const facts = (passing.length ? passing : list.tours).map((tour) => {
    const { state, isChecked } = rankings[tour.kind];
    const isKnown = state === 'published' || state === 'coming' || state === 'best';
    // A published ranking passes on whatever word it has; the coming and best lists can only tell
    // that a tour is listed.
    const isTold = state === 'published' || (isKnown && tour.word === 'listed');
    const word = isTold ? tour.word : null;
    // An unchecked ranking counts as 0, whatever level it names.
    const checkedFor = word && isChecked ? tour.ranked : 0;
    // The higher of both levels counts. Ranked 4 and now 2, a checked tour is not risky, but an
    // unchecked one is; ranked 4 and now 5, it is risky even if checked.
    const level = Math.max(tour.level, word ? tour.ranked : 0);
    return { ...tour, isKnown, word, checkedFor, isRisky: level >= HIGH && checkedFor < level };
  });
  const isCut = facts.some(({ kind }) => rankings[kind].state === 'unreadable');
  const isRanked = facts.some(({ isKnown }) => isKnown);
  const isDayChecked = facts.some(({ kind, isKnown }) => isKnown && rankings[kind].isChecked);
  const listed = facts.filter(
    ({ word }) => passing.length > 0 && (avy !== 'pass' || word !== 'avalanche'),
  );
  const factOf = (id: number) => facts.find((fact) => fact.id === id) as (typeof facts)[number];
  const risky = listed.filter(({ isRisky }) => isRisky);

  // Parts of the list from top to bottom: 0 for listed tours, 1 for those without a good word, 2
  // for avalanche or risky ones. Risk outweighs being listed.
  function partOf(id: number): number {
    const { word, isRisky } = factOf(id);
    if (isRisky || word === 'avalanche') return 2;
    return word === 'listed' ? 0 : 1;
  }
  // The first match wins, so the order matters: a risky tour with too little snow is told of the
  // snow, not that it is unchecked.
  function reasonOf(id: number): string {
    const { kind, isKnown, isRisky, word } = factOf(id);
    if (partOf(id) === 0) return '';
    if (word === 'avalanche' && avy === 'warn') {
      return "filtered: steep slopes in the day's avalanche problem zones";
    }
    if (word && word !== 'listed') return `Not on the day's list: ${word}`;
    // The network's ranking would have it.
    if (isKnown && !word && kind === 'newer') return "Not on the day's list";
    if (isRisky) return 'tour not checked';
    // Stays silent where the line above the list already says that conditions could not be read or
    // that there is no ranking.
    return isCut || !isRanked ? '' : "The day's score is not available for this tour yet";
  }
  // Of the other orders, only their parts are looked at.
  const ids = sort === 'near' ? listed.map(({ id }) => id).toReversed() : shownOrder;
  // The sort is stable, so tours keep their order within a part: by nearness 2, 1, 0 becomes 2, 0,
  // 1 if tour 1 alone is risky.
  const order = ids.toSorted((a, b) => partOf(a) - partOf(b));
  const lacks = (isLacking: boolean, words: string) => (isLacking ? [words] : []);
  // A lacking ranking or check is only claimed for a list that has tours and whose rankings could
  // all be read; otherwise the failed read is told instead.
  const isWhole = listed.length > 0 && !isCut;
  return {
    order,
    reasons: order.map(reasonOf),
    line: [
      ...lacks(isCut, 'not all conditions of this day could be read'),
      ...lacks(isWhole && !isRanked, 'no tour ranking for this day'),
      ...lacks(isWhole && !isDayChecked, 'no avalanche check for this day'),
      ...lacks(
        risky.length > 0 && risky.length < listed.length,
        'unchecked tours of level 4 and 5 come last',
      ),
    ],
  };
}

test('what stands above a list, its order, and the reasons in its rows agree', async () => {
  for (let seed = 0; seed < SEEDS; seed++) {
    const list = anyList(diceOf(randomFrom(seed)));
    const { look, heal } = open(list);
    const early = await look();
    const what = JSON.stringify({ seed, ...list });
    expect(early, what).toEqual(truth(list, early.order));
    // Without a failed read that concerns these tours, there is nothing to heal.
    if (!early.line.includes('not all conditions of this day could be read')) continue;
    const healed = { ...list, rankings: readable(list.rankings) };
    await heal(healed);
    // Asks the same search again, which must now agree with the healed list and keep nothing from
    // the failed read.
    const late = await look();
    expect(late, `healed: ${what}`).toEqual(truth(healed, late.order));
  }
});

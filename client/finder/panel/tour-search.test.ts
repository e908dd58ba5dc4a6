/*
 * Puts questions to the tour search over six made-up tours and checks the order of the names, the
 * counts of what is hidden and what is said of the day. Each setup builds a new search, so neither
 * the last answer nor the kept scope leaks from one case into another. The ranking's record and
 * the bulletin's present level are set apart from each other, since the search compares the two. A
 * question runs through the tables, the scope, the day's load and the filters before its answer
 * replaces the one found before.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { parseTable } from '../core/tables.ts';
import { type TourDayAnswer, type TourDayRecord, UNKNOWN_DANGER } from '../core/tour-day.ts';
import { DEF, type FinderFilterState } from './filter-state.ts';
import type { Search } from './question.ts';
import { createTourSearch } from './tour-search.ts';

/**
 * The rose in the case sorted by aspect gives the first slot 2 and the second 1. So Nederkogel
 * comes before Festkogel there, though their scores are 10 and 50.
 */
const NORTH = [1, 0, 0, 0, 0, 0, 0, 0];
const NORTH_EAST = [0, 1, 0, 0, 0, 0, 0, 0];
/**
 * The view's middle is at 11.0, 47 and reaches 10 km. Four tours lie within some 2.5 km of it,
 * Olperer about 45 km east, and Aneto far outside. The ascents set them apart too: from 1900 to
 * 2400 only Olperer fits, and from 2300 to 2400 none does.
 */
const tours = parseTable({
  fields: ['id', 'name', 'lon', 'lat', 'asc', 'shape', 'fun_asp'],
  items: [
    ['near', 'Festkogel', 11.0, 47, 1000, null, NORTH_EAST],
    ['steep', 'Granatenkogel', 11.02, 47, 1400, null],
    ['bare', 'Nederkogel', 11.03, 47, 1600, null, NORTH],
    ['far', 'Aneto', 0.6, 42.6, 1500, null],
    ['next', 'Olperer', 11.6, 47, 2000, null],
    ['days', 'Venter Runde', 11.01, 47, 2700, 'multi_day'],
  ],
});
/**
 * With 12 of new snow this passes a filter of 10 and fails one of 20. That is a known lack, so it
 * doesn't count as unknown snow.
 */
const listed: TourDayRecord = { score: 50, listed: true, why: '', src: 'bulletin', new3: 12 };
/**
 * The reason "avalanche" is what puts a tour among the flagged ones, which are then filtered again
 * without the check to count the unsafe.
 */
const flagged: TourDayAnswer = { score: 0, listed: false, why: 'avalanche', src: 'bulletin' };

/** Poorer than the others, and of unknown snow. */
const bare: TourDayRecord = { ...listed, score: 10, new3: null };

/** What the ranking has for the best tour, the Festkogel. */
interface Danger extends Partial<Pick<TourDayRecord, 'score' | 'l' | 'src' | 'checkedBy'>> {
  /** What the bulletin has for it now. */
  readonly level?: number;
}

/**
 * The level goes to the danger of now for Festkogel alone, and the rest of that object overwrites
 * its ranking record. Older tours carry no graph mark, so their day is asked of the other source,
 * which has nothing here.
 */
function setUp(
  loadDay: () => Promise<unknown> = async () => {},
  { level = 0, ...ranked }: Danger = {},
  onBare = (): TourDayAnswer => bare,
  isOlder = false,
) {
  const search = createTourSearch(
    {
      runtime: fakeRuntime(),
      date: () => '2027-01-20',
      view: () => ({ lon: 11, lat: 47, km: 10 }),
      day: {
        load: async () => null,
        needTiles: async () => null,
        get: () => undefined,
        index: () => null,
        hasFailed: () => false,
      },
      graphDay: {
        load: loadDay,
        // Stays the same even where all tours are older, so that case shows that this status isn't
        // taken over for them.
        index: () => ({ avalanche: { status: 'bulletins from 4 services' } }),
        hasFailed: () => false,
        retry() {},
        on:
          () =>
          ({ tid }) =>
            tid === 'steep' ? flagged : tid === 'bare' ? onBare() : { ...listed, ...ranked },
      },
    },
    { load: async () => tours.map((tour) => ({ ...tour, graph: !isOlder })), isCut: false },
    ({ tid }) => ({ ...UNKNOWN_DANGER, level: tid === 'near' ? level : 0 }),
  );
  const ask = async (
    text = '',
    chosen: Partial<FinderFilterState> = {},
    place: Search['place'] = null,
  ) => {
    const isNewest = await search.ask({
      state: { ...DEF, scope: 'screen', ...chosen },
      search: { text, place },
      me: null,
      minutesTo: () => null,
    });
    // Read after the wait, whatever it resolved to: an overtaken question therefore reports the
    // list of the newer one.
    const { tours: found, ...more } = search.found;
    return { isNewest, names: found.map(({ name }) => name), ...more };
  };
  return { ask };
}

test.each<[string, Partial<FinderFilterState>, object]>([
  ['', {}, { names: ['Festkogel', 'Nederkogel'], unsafe: 1, unknownSnow: 0 }],
  ['', { avy: 'warn' }, { names: ['Festkogel', 'Nederkogel', 'Granatenkogel'], unsafe: 0 }],
  // Whose snow nobody knows is hidden, and counted.
  ['', { newSnow: 10 }, { names: ['Festkogel'], unsafe: 0, unknownSnow: 1 }],
  ['', { newSnow: 20, vert: [0, 1500] }, { names: [], unsafe: 0, unknownSnow: 0 }],
  // Both face a chosen way. The order puts the ideal one first, though its day is the poorer one.
  [
    '',
    { rose: [2, 1, 0, 0, 0, 0, 0, 0], roseMin: 1, sort: 'aspect' },
    { names: ['Nederkogel', 'Festkogel'] },
  ],
  // Nothing answers on the screen, but some 45 km away; or nothing within reach.
  ['', { vert: [1900, 2400] }, { names: [], nextKm: expect.closeTo(50, 0) }],
  ['', { vert: [2300, 2400] }, { names: [], nextKm: null }],
  // A name finds what takes several days, and what lies elsewhere when nothing near has it.
  ['runde', {}, { names: ['Venter Runde'], isWidened: false }],
  ['aneto', {}, { names: ['Aneto'], isWidened: true }],
])('"%s" with %o', async (text, chosen, expected) => {
  expect(await setUp().ask(text, chosen)).toMatchObject(expected);
});

// Festkogel has a score of 50 against 10, so it comes second only where it counts as unchecked. A
// ranking made for level 3 while the bulletin has 4 counts both as raised and as unchecked.
test.each<[string, Danger, object]>([
  [
    'nobody checked',
    { l: 4, checkedBy: 'none' },
    { names: ['Nederkogel', 'Festkogel'], unchecked: 1, raised: 0 },
  ],
  [
    'was checked against it',
    { l: 4, level: 4 },
    { names: ['Festkogel', 'Nederkogel'], unchecked: 0, raised: 0 },
  ],
  [
    'was checked before its bulletin was raised',
    { l: 3, level: 4 },
    { names: ['Nederkogel', 'Festkogel'], unchecked: 1, raised: 1 },
  ],
])('a tour of level 4 that %s', async (_, danger, expected) => {
  expect(await setUp(undefined, danger).ask()).toMatchObject(expected);
});

// Festkogel would win either way, with a score of 90 against none and a place at the very middle
// of the view. Only the missing check can put it last.
test.each(['best', 'near'] as const)(
  'an unchecked tour of level 4 stands behind one without a ranking, by "%s"',
  async (sort) => {
    const unchecked = { score: 90, l: null, src: 'none', checkedBy: 'none', level: 4 } as const;
    const { ask } = setUp(undefined, unchecked, () => undefined);
    expect(await ask('', { sort })).toMatchObject({
      names: ['Nederkogel', 'Festkogel'],
      unchecked: 1,
    });
  },
);

test('the check of other tours says nothing of those that no ranking has', async () => {
  const { ask } = setUp(undefined, {}, undefined, true);
  expect((await ask()).day).toMatchObject({ isRanked: false, isChecked: false, index: null });
  // Their own check holds for a list that it has emptied.
  const emptied = await setUp().ask('granatenkogel');
  // The avalanche check hides the one tour of that name, yet the day was noted from its record
  // before it was hidden.
  expect([emptied.names, emptied.day.isChecked]).toEqual([[], true]);
});

test('an answer that a newer question has overtaken is dropped', async () => {
  const waiting: (() => void)[] = [];
  const { ask } = setUp(() => new Promise<void>((go) => waiting.push(go)));
  const first = ask('aneto');
  // The first question must have got as far as loading the day. Overtaken any earlier, it would
  // give up before that, and the first waiting entry would belong to the second question.
  await expect.poll(() => waiting.length).toBe(1);
  const second = ask('festkogel');
  await expect.poll(() => waiting.length).toBe(2);
  waiting[1]!();
  expect(await second).toMatchObject({ isNewest: true, names: ['Festkogel'] });
  // The older load ends last and must not replace the list that the newer one has made.
  waiting[0]!();
  expect(await first).toMatchObject({ isNewest: false, names: ['Festkogel'] });
});

test('around a place of the map, the nearest to it come first while nobody knows where the reader is', async () => {
  const place = { name: 'Hintertux', lon: 11.6, lat: 47 };
  // Measured from the place, Olperer is at 0 km, Nederkogel at about 43 and Festkogel at about 45.
  // From the middle of the view Festkogel would be the first.
  const { names } = await setUp().ask('', { scope: 'place', radius: 100, sort: 'near' }, place);
  expect(names).toEqual(['Olperer', 'Nederkogel', 'Festkogel']);
});

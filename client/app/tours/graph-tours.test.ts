/*
 * Runs `createGraphTours` against a fake stage and an in-memory set of files for one tour,
 * `ridge`. The stage's `show` runs the read at once, records the tour with its result, then calls
 * `opening` and `document`, the two steps that start the late reading of names and set `rated`.
 * Recorded tours are the live objects, so a test sees what changes in them after opening. The
 * tests cover place names that arrive late, and which opened ways pass a danger level on to the
 * lists.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { type GraphRows, graphRows } from '../../finder/places/graph-rows.ts';
import { pageBucket } from '../../tour/pages/tour-page.ts';
import { createGraphTours, type GraphTourOptions, type GraphTourParts } from './graph-tours.ts';
import type { ReadTour, TourStage } from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';

vi.stubGlobal(
  'DocumentFragment',
  class {
    childNodes = [];
    append() {}
  },
);

/** Up a ridge, and down to a hut on the other side. */
const PAGE = {
  id: 'ridge',
  name: 'Ridge',
  start: 'parking:1',
  dest: 'summit:2',
  up: [1],
  down: [{ conns: [2], dirs: [1], to: 'hut:3' }],
};
/**
 * For `lon` 11.2 the steps start with 1,120,000 and 4,710,000, which is 11.2 and 47.1 times 1e5.
 * Adding the 1000s gives 11.21 and 47.11, where `TABLE` has the hut.
 */
const connection = (id: number, lon: number) => {
  const steps = [1e5 * lon, 4_710_000, 1000, 1000];
  return [id, 'a', 'b', 'tour', 0, 0, 0, [], [], 0, [[steps, 0, 0]], 0, ''];
};
const TABLE = {
  fields: ['id', 'kind', 'name', 'lon', 'lat'],
  items: [
    ['parking:1', 'parking', 'Kehre', 11.1, 47.1],
    ['hut:3', 'hut', 'Berghaus', 11.21, 47.11],
  ],
};

/**
 * Keys are paths below the region's folder without `.json`, as `readFile` in `tirol` looks them
 * up. The tile named in `index` has to match the `conn/` key, and it holds both connections that
 * the page refers to.
 */
const filesOf = (page: object): Readonly<Record<string, unknown>> => ({
  [`tour/${pageBucket('ridge')}`]: { ridge: page },
  index: { conn_tiles: ['E0110_N0470'] },
  'conn/E0110_N0470': [connection(1, 11.1), connection(2, 11.2)],
});

function tirol(page: object, parts: Partial<GraphTourParts>) {
  const clock = fakeRuntime();
  const files = filesOf(page);
  const shown: { tour: OpenTour; read: ReadTour }[] = [];
  const stage = {
    view: { renderTourView() {} },
    async show(tour: OpenTour, run: (patient: object) => Promise<ReadTour>) {
      const read = await run({ clock, isWanted: () => true, failed() {} });
      shown.push({ tour, read });
      read.opening?.();
      await read.document({} as never);
      return true;
    },
  } as unknown as TourStage;
  const { openGraphTourView } = createGraphTours(stage, {
    root: '.',
    extras: { read() {} },
    tellLevel() {},
    needGraphRows: async () => null,
    async readFile(url) {
      // `…/tirol/index.json` becomes `index`. A path that is not in `files` ends as a 404, like a
      // file that the site does not have.
      const file = files[/tirol\/(.*)\.json/.exec(url)?.[1] ?? ''];
      if (!file) throw statusError(404, url);
      return file;
    },
    ...parts,
  });
  return {
    clock,
    shown,
    open: (options?: GraphTourOptions) => openGraphTourView('ridge', 'tirol', options),
  };
}

test('a tour opens though the names of its places cannot be read, and has them once they can', async () => {
  let table: GraphRows | null = null;
  const { clock, open, shown } = tirol(PAGE, {
    async needGraphRows() {
      if (!table) throw new Error('the names of places are missing');
      return table;
    },
  });
  // Not awaited yet: the read gets the fake clock, so its waits pass only once `advance` is
  // called.
  const opening = open();
  await clock.advance(10_000);
  expect(await opening).toBe(true);
  const [{ read, tour }] = shown;
  // `document` returns the same object at each call, and late names are written into that object,
  // so asking again shows them.
  const names = () => {
    const { features } = read.document({} as never) as { features: { properties: object }[] };
    return features.flatMap(({ properties }) => ('name' in properties ? [properties.name] : []));
  };
  const ways = () => tour.about?.ways?.list.map(({ name }) => name);
  expect([names(), ways()]).toEqual([[], ['descent']]);
  table = graphRows(TABLE, 'tirol');
  await clock.advance(60_000);
  // `summit:2` has no row in `TABLE`, so two names appear. The page gives the way down no name of
  // its own, so it changes from the general word to that of `hut:3`.
  expect([names(), ways()]).toEqual([['Kehre', 'Berghaus'], ['Berghaus']]);
});

test('lists hear how dangerous the usual way is, and of no other way down', async () => {
  const tellLevel = vi.fn();
  const page = { ...PAGE, other_descents: [{ conns: [2], dirs: [1], to: 'hut:4' }] };
  const { open, shown } = tirol(page, { tellLevel });
  await open();
  shown[0].tour.way?.('objective:0');
  // `way` returns nothing to await, so the test waits for the stage to have shown the other way.
  await vi.waitFor(() => expect(shown).toHaveLength(2));
  await open({ downKey: 'objective:0' });
  shown[2].tour.way?.('own:0');
  await vi.waitFor(() => expect(shown).toHaveLength(4));
  // Levels 2 to 5 go to the four tours in order. Those on `objective:0` have no `rated`, so 3 and
  // 4 are dropped; the first and the last are on the usual way and pass on 2 and 5.
  for (const [i, { tour }] of shown.entries()) tour.rated?.('2027-01-20', { level: 2 + i });
  expect(shown.map(({ tour }) => tour.about?.ways?.selected)).toEqual([
    'own:0',
    'objective:0',
    'objective:0',
    'own:0',
  ]);
  expect(
    tellLevel.mock.calls.map(([region, day, id, { level }]) => [region, day, id, level].join(' ')),
  ).toEqual(['tirol 2027-01-20 ridge 2', 'tirol 2027-01-20 ridge 5']);
});

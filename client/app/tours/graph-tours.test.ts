import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { type GraphRows, graphRows } from '../../finder/places/graph-rows.ts';
import { pageBucket } from '../../tour/pages/tour-page.ts';
import { createGraphTours } from './graph-tours.ts';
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
const connection = (id: number, lon: number) => {
  const steps = [1e5 * lon, 4_710_000, 1000, 1000];
  return [id, 'a', 'b', 'tour', 0, 0, 0, [], [], 0, [[steps, 0, 0]], 0, ''];
};
const FILES: Readonly<Record<string, unknown>> = {
  [`tour/${pageBucket('ridge')}`]: { ridge: PAGE },
  index: { conn_tiles: ['E0110_N0470'] },
  'conn/E0110_N0470': [connection(1, 11.1), connection(2, 11.2)],
};
const TABLE = {
  fields: ['id', 'kind', 'name', 'lon', 'lat'],
  items: [
    ['parking:1', 'parking', 'Kehre', 11.1, 47.1],
    ['hut:3', 'hut', 'Berghaus', 11.21, 47.11],
  ],
};

test('a tour opens though the names of its places cannot be read, and has them once they can', async () => {
  const clock = fakeRuntime();
  let read: ReadTour | undefined;
  let tour: OpenTour | undefined;
  const stage = {
    view: { renderTourView() {} },
    async show(own: OpenTour, run: (patient: object) => Promise<ReadTour>) {
      tour = own;
      read = await run({ clock, isWanted: () => true, failed() {} });
      read.opening?.();
      return true;
    },
  } as unknown as TourStage;
  let table: GraphRows | null = null;
  const { openGraphTourView } = createGraphTours(stage, {
    root: '.',
    extras: { read() {} },
    tellLevel() {},
    async needGraphRows() {
      if (!table) throw new Error('the names of places are missing');
      return table;
    },
    async readFile(url) {
      const file = FILES[/tirol\/(.*)\.json/.exec(url)?.[1] ?? ''];
      if (!file) throw statusError(404, url);
      return file;
    },
  });
  const opening = openGraphTourView('ridge', 'tirol');
  await clock.advance(10_000);
  expect(await opening).toBe(true);
  const names = () => {
    const { features } = read!.document({} as never) as { features: { properties: object }[] };
    return features.flatMap(({ properties }) => ('name' in properties ? [properties.name] : []));
  };
  const ways = () => tour?.about?.ways?.list.map(({ name }) => name);
  expect([names(), ways()]).toEqual([[], ['descent']]);
  table = graphRows(TABLE, 'tirol');
  await clock.advance(60_000);
  expect([names(), ways()]).toEqual([['Kehre', 'Berghaus'], ['Berghaus']]);
});

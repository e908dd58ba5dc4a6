/*
 * Checks that a published tour page still gives the lines of its way when the place names fail to
 * load. A fake reader serves three small files, the graph rows reject at every call, and ways() is
 * asked twice: the first call rejects, the second goes on without places. steps() needs the names
 * and so rejects even then.
 */
import { expect, test } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import type { FinderTour } from '../../finder/core/finder-tour.ts';
import type { TourPlaces } from '../../finder/places/tour-places.ts';
import { pageBucket } from '../../tour/pages/tour-page.ts';
import { createTourPages } from './tour-pages.ts';

const connection = [
  1,
  'a',
  'b',
  'tour',
  0,
  0,
  0,
  [],
  [],
  0,
  [[[1_110_000, 4_710_000, 1000, 1000], 0, 0]],
  0,
  '',
];
const FILES: Readonly<Record<string, unknown>> = {
  [`tour/${pageBucket('ridge')}`]: { ridge: { id: 'ridge', start: 'parking:1', up: [1] } },
  index: { conn_tiles: ['E0110_N0470'] },
  'conn/E0110_N0470': [connection],
};

test('the way of a tour is known though the names of its places cannot be read', async () => {
  const data = {
    needGraphRows: () => Promise.reject(new Error('the names of places are missing')),
  };
  const read = createTourPages({
    root: '.',
    folderOf: () => 'tirol',
    places: { data: async () => data } as unknown as TourPlaces,
    async readFile(url) {
      // The pattern keeps what stands between the folder and ".json", so a URL ending in
      // tirol/index.json reads the entry "index".
      const file = FILES[/tirol\/(.*)\.json/.exec(url)?.[1] ?? ''];
      if (!file) throw statusError(404, url);
      return file;
    },
  });
  const page = await read({ tid: 'ridge', region: 'alps' } as FinderTour);
  // The packed line starts at 1110000, 4710000 and moves on by 1000, 1000. In units of 1/100000
  // degree that is 11.1, 47.1 and then 11.11, 47.11.
  const there = [11.1, 47.1];
  const on = [11.11, 47.11];
  await expect(page?.ways?.()).rejects.toThrow(); // it may be over in a moment
  expect(await page?.ways?.()).toEqual([
    [there, on],
    [on, there],
  ]);
  await expect(page?.steps?.()).rejects.toThrow();
});

/*
 * Runs the loader of place data against an object of files in memory and follows what it keeps,
 * what it calls failed and whom it tells. The tests turn on one distinction: a 404 means that
 * there is nothing, while any other error means that there may be something.
 */
import { expect, test, vi } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import { readLink, writeLink } from './page-link.ts';
import { createPlaceData } from './place-data.ts';

/**
 * Files are looked up at each read, so a test can swap an error for content later on. A path
 * without an entry gives a 404, and an Error as content is thrown.
 */
function setUp(files: Record<string, unknown>) {
  const asked: string[] = [];
  async function read(url: string) {
    asked.push(url);
    if (!(url in files)) throw statusError(404, url);
    if (files[url] instanceof Error) throw files[url];
    return files[url];
  }
  const data = createPlaceData({
    nowMs: () => 0,
    // Without a bulletin, the levels in these tests come from the day files and tellLevel alone.
    bulletin: () => Promise.reject(new Error('offline')),
    read,
    readNew: read,
  });
  return { asked, data };
}

test('reads each file once, and knows a failure from a place that is not there', async () => {
  const files: Record<string, unknown> = {
    'places/overlays/tourgraph/tirol/place/24.json': { 'hut:w95812262': { name: 'Hut' } },
    'places/overlays/tourgraph/tirol/search.json': new Error('offline'),
  };
  const { asked, data } = setUp(files);
  const hut = () => data.loadPlace('tirol', 'hut:w95812262');
  // Both calls start before the file has come and must share one read, which the count at the end
  // proves.
  expect(await Promise.all([hut(), hut()])).toMatchObject([
    { id: 'hut:w95812262' },
    { name: 'Hut' },
  ]);
  // Objects inherit a toString, so a plain lookup would find a function where the file has no such
  // place.
  expect(await data.loadPlace('tirol', 'toString')).toBeNull();
  expect(data.hasFailed('tirol')).toBe(false);
  expect(await data.loadGraphRows('tirol')).toBeNull();
  expect([data.hasFailed('tirol'), data.hasFailed('pyrenees')]).toEqual([true, false]);
  files['places/overlays/tourgraph/tirol/search.json'] = { items: [] };
  // Only the failed table needs another read: the place file is still asked for once after this.
  data.retry();
  expect(await data.loadGraphRows('tirol')).toMatchObject({ placeRows: [] });
  expect(data.hasFailed('tirol')).toBe(false);
  expect(asked.filter((url) => url.includes('24'))).toHaveLength(1);
});

test('a hut has a page under one of its ids, or may have one while that cannot be read', async () => {
  const file = (folder: string) => `places/overlays/tourgraph/${folder}/place/24.json`;
  const { data } = setUp({
    [file('tirol')]: { 'hut:wd:Q348379': { name: 'Hut' } },
    [file('ticino')]: new Error('offline'),
  });
  const found = ['tirol', 'pyrenees', 'ticino'].map((folder) =>
    data.findPlace(folder, ['hut:w95812262', 'hut:wd:Q348379']),
  );
  // In tirol the second id is in the file; pyrenees has no file, so null; ticino's file can't be
  // read, so the first id that may be in it is given.
  expect(await Promise.all(found)).toEqual(['hut:wd:Q348379', null, 'hut:w95812262']);
  const ids = ['hut:n31000977', 'hut:w95812262'];
  expect(await data.findPlace('ticino', ids), 'only the second file failed').toBe(ids[1]);
  expect(await data.findPlace('ticino', ['hut:n31000977']), 'none of its files failed').toBeNull();
});

test('who needs the names of places is not told that there are none while they cannot be read', async () => {
  const table = 'places/overlays/tourgraph/tirol/search.json';
  const files: Record<string, unknown> = { [table]: new Error('offline') };
  const { data } = setUp(files);
  await expect(data.needGraphRows('tirol')).rejects.toThrow();
  expect(await data.needGraphRows('pyrenees')).toBeNull();
  files[table] = { items: [] };
  // No retry() is needed here, because needGraphRows clears the failure itself before it rejects.
  expect(await data.needGraphRows('tirol')).toMatchObject({ placeRows: [] });
});

test('tells once when a day that was asked for has come', async () => {
  const { data } = setUp({
    'places/overlays/tourgraph/tirol/day/2027-01-20.json': { a: { score: 5 } },
  });
  const onDay = vi.fn();
  const ask = (date: string) => data.requireDay('tirol', date, onDay);
  // The second ask for the same day adds no further call of onDay, and the day without a file
  // makes none.
  expect([ask('2027-01-20'), ask('2027-01-20'), ask('2027-01-21')]).toEqual([null, null, null]);
  await vi.waitFor(() => expect(data.dayRecord('tirol', '2027-01-20', 'a')?.score).toBe(5));
  expect(ask('2027-01-20')?.has('a')).toBe(true);
  // Gives a surplus call the chance to arrive before the count.
  await Promise.resolve();
  expect(onDay).toHaveBeenCalledTimes(1);
});

test('no row tells a tour safer than its line is, once somebody has opened it', async () => {
  const { data } = setUp({
    'places/overlays/tourgraph/tirol/day/2027-01-20.json': { a: { score: 5, avy_level: 3 } },
  });
  const day = await data.loadDay('tirol', '2027-01-20');
  // Read through the day loaded above, which must show levels learnt after it was loaded.
  const levels = () => ['a', 'unlisted'].map((id) => day?.get(id)?.l);
  const heard: unknown[] = [];
  data.followDay(() => heard.push(levels()));
  // Level 2 is below a's 3, so only the unlisted tour makes news; the first 4 is news for both in
  // turn, the second for neither. That makes three calls.
  for (const level of [2, 4, 4]) {
    for (const id of ['a', 'unlisted']) data.tellLevel('tirol', '2027-01-20', id, { level });
  }
  // Lists that show beside the tour are drawn anew, and only for news.
  expect(heard).toEqual([
    [3, 2],
    [4, 2],
    [4, 4],
  ]);
  // A learnt level doesn't make the day know the tour.
  expect(day?.has('unlisted')).toBe(false);
  // An estimate of the same level is none of a service.
  data.tellLevel('tirol', '2027-01-20', 'a', { level: 4, isEstimate: true });
  // The level is still 4, but its source has changed, and tellLevel compares both.
  expect(heard).toHaveLength(4);
});

// A place's id may hold colons and slashes, since only the first slash ends the region. What
// follows names a connection only if it has the form of a tile and an id, as W0005_N0425/17 does.
test.each([
  { region: 'tirol', place: 'hut:wd:Q348379' },
  { region: 'tirol', place: 'valley:place:Zuckerhütl/Süd' },
  { region: 'pyrenees', tile: 'W0005_N0425', conn: '17' },
])('an address names the page %j', (link) => {
  expect(readLink(writeLink(link))).toEqual(link);
});

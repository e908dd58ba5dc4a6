import { expect, test } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import { createPlaceData } from '../../finder/places/place-data.ts';
import { createGraphDay } from './graph-day.ts';

const DAY = '2027-01-20';
const RANKING = `tour_rank_v3/${DAY}/all.json`;
const OWN = `places/overlays/tourgraph/alps/day/${DAY}.json`;

function day(files: Record<string, unknown>) {
  async function read(url: string) {
    if (!Object.hasOwn(files, url)) throw statusError(404, url);
    if (files[url] instanceof Error) throw files[url];
    return files[url];
  }
  let nowMs = 0;
  const data = createPlaceData({
    nowMs: () => nowMs,
    bulletin: () => Promise.reject(new Error('offline')),
    read,
    readNew: read,
  });
  const graphDay = createGraphDay(data, (region) => region);
  const get = (tid: string) => graphDay.on(DAY)({ tid, region: 'alps' });
  return {
    ...graphDay,
    get,
    data,
    /** It is looked at again hours later. */
    later() {
      nowMs += 8 * 3_600_000;
      data.dayFiles.keepNew(DAY);
    },
  };
}

test('takes the ranking of all tours, and what a network tells itself', async () => {
  const fields = ['st', 'score', 'new3_cm'];
  const tours = { 't-1': ['listed', 40, 12], 't-2': ['avalanche', 9, 0] };
  const { load, get, index } = day({
    [RANKING]: { fields, tours },
    [`tour_rank_v3/${DAY}/index.json`]: { avalanche: { source: 'estimates only' } },
    [OWN]: { 't-3': { score: 1 } },
  });
  expect([get('t-1'), index(DAY)]).toEqual([undefined, null]);
  await load(DAY, ['alps']);
  expect(index(DAY)?.avalanche?.status).toBe('estimates only');
  expect(get('t-1')).toMatchObject({ listed: true, score: 40, new3: 12 });
  expect(get('t-2')).toMatchObject({ listed: false, why: 'avalanche' });
  expect(get('t-3')).toMatchObject({ listed: true, score: 1 });
  expect(get('t-4')).toMatchObject({ listed: false, absent: true });
});

test("takes each region's own day where no ranking is published", async () => {
  const { load, get } = day({ [OWN]: { 't-1': { score: 7, new5_cm: 30 } } });
  await load(DAY, ['alps']);
  expect(get('t-1')).toMatchObject({ listed: true, new5: 30 });
  expect(get('t-2')).toMatchObject({ listed: false, absent: true });
});

test('says nothing of a day without any list, and waits for one that could not be read', async () => {
  const none = day({});
  await none.load(DAY, ['alps']);
  expect([none.hasFailed(DAY), none.get('t-1')]).toEqual([false, undefined]);

  const files: Record<string, unknown> = { [OWN]: new Error('offline') };
  const cut = day(files);
  await cut.load(DAY, ['alps']);
  expect([cut.hasFailed(DAY), cut.get('t-1')]).toEqual([true, undefined]);
  files[OWN] = { 't-1': { score: 7 } };
  cut.retry();
  await expect.poll(() => cut.get('t-1')).toMatchObject({ score: 7 });
});

test("a network's own day says nothing while the ranking is unread, which may take its tours off the list", async () => {
  const ofRanking = async (ranking: unknown) => {
    const { load, get } = day({ [RANKING]: ranking, [OWN]: { 't-1': { score: 7 } } });
    void load(DAY, ['alps']);
    await new Promise((done) => setTimeout(done));
    return get('t-1');
  };
  expect(await ofRanking(new Promise(() => {}))).toBeUndefined();
  expect(await ofRanking(new Error('offline'))).toBeUndefined();
  const ranking = { fields: ['st'], tours: { 't-1': ['avalanche'] } };
  expect(await ofRanking(ranking)).toMatchObject({ listed: false, why: 'avalanche' });
});

test('what is published anew for a day replaces what was read before, and whoever shows it hears so', async () => {
  const fields = ['st', 'score', 'avy_lvl'];
  const old = `tour_rank/${DAY}/index.json`;
  const table = `tour_rank/${DAY}/all.json`;
  const files: Record<string, unknown> = {
    [RANKING]: { fields, tours: { 't-1': ['listed', 80, 2], 't-2': ['listed', 70, 2] } },
    [OWN]: { 't-1': { score: 80, avy_level: 2 }, 't-2': { score: 70, avy_level: 2 } },
    [old]: { all: true },
    [table]: { fields: ['id', 'st', 'score'], a: [[7, 0, 60]] },
  };
  const { data, get, later, load } = day(files);
  const told = () => [get('t-1'), get('t-2'), data.olderDays.get(DAY, 'a', 7)];
  await load(DAY, ['alps']);
  await data.olderDays.load(DAY);
  expect(told()).toMatchObject([{ score: 80, l: 2 }, { score: 70 }, { score: 60 }]);

  const heard = new Promise<void>((tell) => data.followDay(tell));
  Object.assign(files, {
    [RANKING]: { fields, tours: { 't-1': ['listed', 40, 3], 't-2': ['avalanche', 0, 4] } },
    [OWN]: { 't-1': { score: 40, avy_level: 3 } },
    [table]: { fields: ['id', 'st', 'score'], a: [] },
  });
  later();
  await heard;
  expect(told()).toMatchObject([{ score: 40, l: 3 }, { listed: false, why: 'avalanche' }, null]);
});

/*
 * Runs the store of a day's files against a scripted network and a fake clock, to pin down when it
 * reads again, what it goes on holding and when it calls `changed`. Each test passes an object
 * from path to outcome and alters it between steps, which the next read then meets. The paths are
 * fixed at set-up, and a test loads them first, since a day without held files is not renewed.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { type ReadMeta, statusError } from '../../core/net/fetches.ts';
import { createDayFiles } from './day-files.ts';

const DAY = '2027-01-20';
const MINUTE = 60_000;

/** What the network does with a file: `null` for one that is not there, an error for a dead link. */
function setUp(published: Record<string, unknown>) {
  const runtime = fakeRuntime();
  const asked: string[] = [];
  let news = 0;
  const files = createDayFiles({
    nowMs: runtime.nowMs,
    changed: () => void news++,
    async read(path: string, meta: ReadMeta) {
      asked.push(path);
      const file = published[path];
      if (file === null) throw statusError(404, path);
      if (file instanceof Error) throw file;
      // Never settles, so a renewal that meets it stays unfinished.
      if (file === 'silence') return new Promise(() => {});
      Object.assign(meta, { fromSWCache: String(file).startsWith('copy') });
      // A fresh clone for each read: otherwise the check that the first object is kept would pass
      // without any comparison of content.
      return typeof file === 'object' ? structuredClone(file) : file;
    },
  });
  const names = Object.keys(published);
  return {
    files,
    runtime,
    load: () => Promise.all(names.map((name) => files.load(DAY, name))),
    held: () => names.map((name) => files.get(DAY, name)),
    areOld: () => names.map((name) => files.hasFailed(DAY, name)),
    /** The page is looked at after so long. */
    async after(ms: number) {
      // Emptied first, so that the answer has just the paths read because of this look.
      asked.length = 0;
      runtime.sleep(ms);
      files.keepNew(DAY);
      await runtime.advance(0);
      return [...asked];
    },
    news: () => news,
  };
}

test('a day is read anew every ten minutes, and what says the same stays the same', async () => {
  const published: Record<string, unknown> = { a: { score: 1 }, b: null };
  const { after, held, load, news } = setUp(published);
  await load();
  const [first] = held();
  expect(await after(9 * MINUTE)).toEqual([]);
  // 9 + 1 minutes make exactly 600,000 ms, and the wait counts as over when it is reached.
  expect(await after(MINUTE)).toEqual(['a', 'b']);
  expect([held()[0] === first, news()]).toEqual([true, 0]);
  Object.assign(published, { a: null, b: { score: 2 } });
  await after(8 * 60 * MINUTE);
  expect([held(), news()]).toEqual([[null, { score: 2 }], 1]);
  // Files reach the site one after another.
  published.a = { score: 3 };
  // One minute is enough here: news cuts the wait from ten minutes to 30 seconds.
  await after(MINUTE);
  expect([held(), news()]).toEqual([[{ score: 3 }, { score: 2 }], 2]);
});

test('the last state stands, and is known for old, until all of a newer one has come', async () => {
  const published: Record<string, unknown> = { a: 'old', b: 'old' };
  const { after, areOld, held, load, news } = setUp(published);
  await load();
  Object.assign(published, { a: 'new', b: new Error('offline') });
  await after(10 * MINUTE);
  // One failed read holds back the whole set: `a` came as new, yet both keep their old content and
  // are marked old, which is itself one change.
  expect([held(), areOld(), news()]).toEqual([['old', 'old'], [true, true], 1]);
  expect(await load()).toEqual(['old', 'old']);
  published.b = 'new';
  expect(await after(MINUTE)).toEqual(['a', 'b']);
  expect([held(), areOld(), news()]).toEqual([['new', 'new'], [false, false], 2]);
  // A link that is dying holds nobody up.
  published.a = 'silence';
  await after(10 * MINUTE);
  // `load` starts a renewal but doesn't wait for it where a file is already held.
  expect(await load()).toEqual(['new', 'new']);
});

test('a copy from the device does until the network answers', async () => {
  const published: Record<string, unknown> = { a: 'copy of Monday' };
  const { after, areOld, held, load } = setUp(published);
  expect([await load(), areOld()]).toEqual([['copy of Monday'], [true]]);
  published.a = 'Wednesday';
  await after(MINUTE);
  expect([held(), areOld()]).toEqual([['Wednesday'], [false]]);
});

test('a file that the phone app has found to be another is read at once', async () => {
  const published: Record<string, unknown> = { 'rank/a.json': 'old' };
  const { files, held, load, runtime } = setUp(published);
  await load();
  published['rank/a.json'] = 'new';
  files.outdate('https://site.example/rank/b.json');
  await runtime.advance(0);
  expect(held()).toEqual(['old']);
  // The address ends with a held path, so the wait drops to 0 and the read starts without the
  // clock moving.
  files.outdate('https://site.example/rank/a.json');
  await runtime.advance(0);
  expect(held()).toEqual(['new']);
});

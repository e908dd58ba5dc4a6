/*
 * Drives the bounded store against a cache in memory and checks, by the names left there, which
 * files it drops and in what order. `start` wires a store with small budgets; calling it twice on
 * one cache plays a restart, since only the cache carries over. Files have to go for two reasons,
 * tested apart: a share exceeds its `limitBytes`, or the fake device refuses a put. The last test
 * wires its own store, with the shares and kinds from `stored-kinds.ts`.
 */
import { expect, test } from 'vitest';
import { createBoundedStore } from './bounded-store.ts';
import { fakeCache } from './fake-caches.ts';
import { createPut } from './full-device.ts';
import { kindOf, SHARES } from './stored-kinds.ts';

const SITE = 'https://map.example/';

/** A worker that the browser may end at any time; what it holds lives on in `cache`. */
function start(cache: Cache, limitBytes = 10) {
  const works: Promise<unknown>[] = [];
  const store = createBoundedStore({
    open: async () => cache,
    shares: [
      { limitBytes, kinds: ['old', 'any'] },
      { limitBytes: 10, kinds: ['dear'] },
    ],
    // Matches anywhere in the name, so `old1` and `dear2` have their kinds too. `kept` is in
    // neither share, so it is never dropped.
    kindOf: (url) => /old|dear|kept/.exec(url)?.[0] ?? 'any',
    putFile: createPut(),
    // Ends at once, so the index is written without the wait of seconds.
    pause: async () => {},
    hold: (work) => void works.push(work),
  });
  return {
    put: (name: string, bytes: number) =>
      store.put(SITE + name, new Response(new Uint8Array(bytes))),
    // Reading counts as a use, so asking for a file moves it to the end of the order.
    has: async (name: string) => (await store.read(SITE + name)) !== undefined,
    size: store.size,
    // Without this, a second store could start before the order of use is saved.
    async end() {
      for (const work of works) await work;
    },
  };
}

/**
 * The index lies in the same cache under another host, and is left out here.
 */
const names = async (cache: Cache) =>
  (await cache.keys()).flatMap(({ url }) => (url.startsWith(SITE) ? [url.slice(SITE.length)] : []));

test('what was unused for longest goes first, also after a restart', async () => {
  const cache = fakeCache();
  const first = start(cache);
  for (const name of ['a', 'b', 'c']) await first.put(name, 3);
  expect(await first.has('a')).toBe(true);
  await first.end();
  const second = start(cache);
  // 9 bytes and 3 more exceed 10. As `a` was just read, `b` is the longest unused.
  await second.put('d', 3);
  expect(await names(cache)).toEqual(['a', 'c', 'd']);
  expect(await second.size()).toEqual({ files: 3, bytes: 9 });
});

test('the file that came last stays, however large it is', async () => {
  const cache = fakeCache();
  const store = start(cache);
  await store.put('a', 3);
  await store.put('b', 30);
  expect(await names(cache)).toEqual(['b']);
});

test('files count although the worker ended before it could list them', async () => {
  const cache = fakeCache();
  await cache.put(`${SITE}a`, new Response(new Uint8Array(8)));
  // Does not parse, so it counts as no index, and the 8 bytes of `a` are measured from its body.
  await cache.put('https://store.invalid/field-index', new Response('{ torn'));
  const store = start(cache);
  expect(await store.size()).toEqual({ files: 1, bytes: 8 });
  await store.put('b', 4);
  expect(await names(cache)).toEqual(['b']);
});

test('on a full device, what was unused for longest makes room', async () => {
  const cache = fakeCache((bytes) => bytes > 9);
  const store = start(cache, 100);
  // `d` would make 12 bytes where 9 fit. Twice its size is asked for, 6 bytes, so both `a` and `b`
  // go.
  for (const name of ['a', 'b', 'c', 'd']) await store.put(name, 3);
  expect(await names(cache)).toEqual(['c', 'd']);
  await expect(store.put('e', 30)).rejects.toThrow('full');
});

test('each share has its own budget, and the lesser kind goes first', async () => {
  const cache = fakeCache();
  const store = start(cache);
  // `c` brings the first share to 12 of 10 bytes, and `old` goes before `a`, though used later.
  // `d` does so again, and now `a` goes.
  for (const name of ['kept', 'dear', 'a', 'old', 'b', 'c', 'd']) await store.put(name, 3);
  expect(await names(cache)).toEqual(['kept', 'dear', 'b', 'c', 'd']);
});

test('on a full device, no file drives out what is worth more', async () => {
  const cache = fakeCache((bytes) => bytes > 12);
  const store = start(cache, 100);
  for (const name of ['kept', 'dear', 'a', 'old1']) await store.put(name, 3);
  await store.put('old2', 3);
  expect(await names(cache)).toEqual(['kept', 'dear', 'a', 'old2']);
  // 6 bytes are asked for: `old2` and then `a` give them, before the turn of `dear` comes.
  await store.put('dear2', 3);
  expect(await names(cache)).toEqual(['kept', 'dear', 'dear2']);
});

test('a device that takes nothing more keeps what it has', async () => {
  let roomBytes = 100;
  const cache = fakeCache((bytes) => bytes > roomBytes);
  const store = start(cache, 100);
  for (const name of 'abcdefghij') await store.put(name, 3);
  roomBytes = 0;
  // `k` costs `a` and `b`, and still does not fit. After that, puts fail without dropping
  // anything.
  for (const name of 'klmnopqrst') await store.put(name, 3).catch(() => {});
  expect(await names(cache)).toEqual([...'cdefghij']);
});

test('past days go first, then days to come, today, and the ground but for what was seen last', async () => {
  const cache = fakeCache();
  const store = createBoundedStore({
    open: async () => cache,
    shares: SHARES,
    kindOf: (url) => kindOf(url, '2027-01-20'),
    putFile: createPut(),
    pause: async () => {},
    hold() {},
  });
  const ground = ['coverage.json', '13/1/1.nq.gz', '13/1/2.nq.gz'];
  const days = ['20', '21', '19'];
  const files = [
    ...ground.map((name) => `terrain/merc/v-1/${name}`),
    ...days.map((day) => `data/x/2027-01-${day}/2027011900/1.nq.gz`),
  ];
  // The store believes this header before it measures a body, so empty files pass for 10 MB each.
  const headers = { 'content-length': '10000000' };
  for (const name of files) await store.put(SITE + name, new Response('', { headers }));
  for (const left of [5, 4, 3]) {
    // A single byte is asked for, so one file goes per round, from the end of `files`.
    await store.makeRoom(1);
    expect(await names(cache)).toEqual(files.slice(0, left));
  }
  await store.makeRoom(1e9);
  expect(await names(cache)).toEqual([files[0], files[2]]);
});

/*
 * Exercises the edge handler in memory, from its pure decisions up to whole publishes. Routing and
 * slugs are checked by direct calls; the wider tests build a `site`, whose one map of objects
 * backs both the bucket and the origin, so that what a publish stores is what a later request
 * finds. Some tests put the client's own `publishTour` in front of that site, which holds both
 * ends of the exchange to the same rules. A test that needs failures, delays or a count of reads
 * swaps a method of the bucket after the site is built, which works because the handler looks the
 * method up at each call.
 */
import { createHash } from 'node:crypto';
import { setImmediate } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { linkedId, publishTour } from '../client/app/tours/publish-tour.ts';
import { DATA_PREFIXES, PAGE_FOLDERS, slugFromPath } from '../client/core/address/place-slug.ts';
import { fakeRuntime, randomFrom } from '../client/core/fake-runtime.ts';
import { addLeg } from '../client/route/document/edit.ts';
import { newRoute } from '../client/route/document/new-route.ts';
import type { TourDocument } from '../client/route/document/types.ts';
import type { Bucket } from './bucket.ts';
import { PREV, route } from './route.ts';
import { sanitizeSlug } from './slug.ts';
import { handle } from './worker.ts';

// An answer is the decision's kind, followed by its target if it has one. `//evil/` must lose its
// double slash before the redirect is made, or the browser would take `evil` for a host. `/betax/`
// has no digits after `beta`, so it counts as a place and loses its slash, while `/beta7/` is a
// folder and keeps it.
test.each([
  ['/', 'shell'],
  ['//serles', 'shell'],
  ['/serles', 'shell'],
  ['/serles/', 'redirect /serles'],
  ['//evil/', 'redirect /evil'],
  ['/tour/abc', 'shell'],
  ['/tour/abc/', 'redirect /tour/abc'],
  ['/tour/abc/def', 'pass'],
  ['/tour/abc.tour', 'pass'],
  ['/x.json', 'pass'],
  ['/DATA/x', 'pass'],
  ['/coverage', 'redirect /coverage/'],
  ['/coverage/', 'folder /coverage/index.html'],
  ['/coverage/sub', 'redirect /coverage/sub/'],
  ['/coverage/map.png', 'pass'],
  ['/beta7/', 'folder /beta7/index.html'],
  ['/betax/', 'redirect /betax'],
  ['/_prev', 'redirect /_prev/'],
  ['/_prev/serles', 'prev-shell'],
  ['/_prev/serles/', 'redirect /_prev/serles'],
  ['/_prev/data/current.json', 'prev-file /data/current.json'],
  ['/_prev/coverage/', 'prev-folder /coverage/index.html'],
])('%s is answered by: %s', (path, answer) => {
  const decision = route(path);
  // Shell and pass decisions carry neither `to` nor `path`; the trim below then removes the blank
  // that the empty detail leaves.
  const detail = 'to' in decision ? decision.to : 'path' in decision ? decision.path : '';
  expect(`${decision.kind} ${detail}`.trim()).toBe(answer);
});

// The client reads places from addresses and the edge reserves some first segments. A name added
// to one of these lists that the client still took for a place would give that place a link which
// the edge answers with a file or folder.
test('no place is given an address that the site answers with something else', () => {
  const names = [...DATA_PREFIXES, ...PAGE_FOLDERS, PREV];
  expect(names.filter((name) => slugFromPath(`/${name}`) !== null)).toEqual([]);
});

// `.TOUR` goes only because the text is in lower case before the ending is cut. `___` survives the
// replacements but starts with no letter or digit, so the id steps in: lower case, without
// hyphens, cut to ten characters, which gives `3f2a9c1e77`. With no id either, the last six digits
// of the clock remain.
test.each([
  ['Großvenediger.TOUR', '', 'grossvenediger'],
  ['Piz Palü – Ostgipfel', '', 'piz-palu-ostgipfel'],
  ['Ｆｕｌｌ ｗｉｄｔｈ', '', 'full-width'],
  ['a/b\\c..d', '', 'a-b-c-d'],
  ['___', '3F2A9C1E-77B4-4E2B', 'tour-3f2a9c1e77'],
  [null, null, 'tour-456789'],
])('the title %s becomes the slug %s', (title, id, slug) => {
  // The clock is passed in, so that the last resort gives 456789 on each run.
  expect(sanitizeSlug(title, id, 123456789)).toBe(slug);
});

/** A site of a few files over a bucket in memory, listed two keys a page. */
function site(files: Record<string, string>) {
  const objects = new Map(Object.entries(files));
  // Metadata is kept apart from the texts, so that a test can search `objects` for what must not
  // be public.
  const hidden = new Map<string, Readonly<Record<string, string>> | undefined>();
  const writes = new Map<string, number>();
  // The tag counts writes: a seeded file has "0", and a key first stored by a put has "1".
  const tagOf = (key: string) => `"${writes.get(key) ?? 0}"`;
  const bucket: Bucket = {
    async get(key) {
      const text = objects.get(key);
      if (text === undefined) return null;
      const body = new Response(text).body as ReadableStream<Uint8Array>;
      const customMetadata = hidden.get(key);
      return { text: async () => text, body, httpEtag: tagOf(key), customMetadata };
    },
    async put(key, value, { onlyIf, customMetadata } = {}) {
      const wanted = onlyIf?.get('if-match') ?? undefined;
      // Stands for both conditions that the handler sends. With `if-match`, the tag must be the
      // present one; without it, the object must not exist yet, which is what `if-none-match: *`
      // asks for. Nothing is awaited between this check and the write, so two puts cannot both
      // pass on the same state.
      if (wanted !== (objects.has(key) ? tagOf(key) : undefined)) return null;
      writes.set(key, (writes.get(key) ?? 0) + 1);
      hidden.set(key, customMetadata);
      // The map that `set` returns is not null, and the handler takes anything but null as stored.
      return objects.set(key, value);
    },
    async list({ prefix = '', cursor = '0' }) {
      const keys = [...objects.keys()].filter((key) => key.startsWith(prefix)).sort();
      const end = Number(cursor) + 2;
      const found = keys.slice(Number(cursor), end).map((key) => ({ key }));
      // A cursor comes even with the last page, so a reader has to go by `truncated`. Five keys
      // give pages that end at 2, 4 and 6, and only the last has `truncated` false.
      return { objects: found, truncated: end < keys.length, cursor: `${end}` };
    },
  };
  async function ask(path: string, init?: RequestInit, env = { TOUR_BUCKET: bucket }) {
    const answer = await handle(
      new Request(`https://map.example${path}`, init),
      env,
      async (request) => {
        const { pathname } = new URL(request.url);
        // Keys have no leading slash, so the pathname loses its own. A snapshot file is found
        // under its full key, such as `_prev/js/a.js`.
        const text = objects.get(pathname.slice(1));
        return new Response(text ?? 'no such object', { status: text === undefined ? 404 : 200 });
      },
    );
    const { status, headers } = answer;
    return {
      status,
      edge: headers.get('x-velmora-edge'),
      to: headers.get('location'),
      openTo: headers.get('access-control-allow-origin'),
      mayBear: headers.get('access-control-allow-headers'),
      etag: headers.get('etag') ?? '',
      text: await answer.text(),
    };
  }
  const publish = async (body: unknown) => {
    // A string goes out as it is, which lets a test send broken JSON; anything else is serialized
    // first.
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    const answer = await ask('/api/tour', { method: 'POST', body: text });
    return { status: answer.status, ...JSON.parse(answer.text) };
  };
  return { objects, bucket, ask, publish };
}

test('navigations get the page, files their own answer', async () => {
  const { ask } = site({
    'index.html': 'page',
    'beta7/index.html': 'beta',
    'data/current.json': '{}',
    '_prev/js/a.js': 'old',
  });
  // The snapshot here holds only `js/a.js`. The other two addresses under `/_prev/` are therefore
  // expected to fall back on the live files, which the tag `prev-live` tells apart from `prev`.
  const answers = await Promise.all(
    [
      '/serles',
      '/beta7/',
      '/data/current.json',
      '/data/none.json',
      '/_prev/js/a.js',
      '/_prev/data/current.json',
      '/_prev/',
    ].map(async (path) => {
      const { status, edge, text } = await ask(path);
      return [status, edge, text];
    }),
  );
  expect(answers).toEqual([
    [200, 'shell', 'page'],
    [200, 'folder', 'beta'],
    [200, 'pass', '{}'],
    [404, 'pass', 'no such object'],
    [200, 'prev', 'old'],
    [200, 'prev-live', '{}'],
    [200, 'prev-live', 'page'],
  ]);
  expect(await ask('/serles/?date=2026-01-10')).toMatchObject({
    status: 301,
    to: '/serles?date=2026-01-10',
  });
  expect((await ask('/serles', { method: 'POST', body: '' })).edge).toBeNull();
});

test.each([
  ['/tours/?date=2026-01-10', '/?date=2026-01-10'],
  ['//tours//', '/'],
  ['/beta7/serles/', '/beta7/'],
  ['/_prev/tours/', '/_prev/'],
])('%s, which has no page, leads to the one above it: %s', async (path, to) => {
  const { ask } = site({ 'index.html': 'page', 'beta7/index.html': 'beta' });
  expect(await ask(path)).toMatchObject({ status: 301, to });
});

/**
 * The node at 0, 0 comes first on purpose: the list must take its position from the first leg
 * instead. The date follows the title's length, so `Serles` with six letters is of 2027-01-06, and
 * tests can foresee the order of a rebuilt list.
 */
const tour = (
  id: string | undefined,
  title: string,
  points = [
    [11.3945678, 47.2612345],
    [11.4, 47.3],
  ],
) => ({
  type: 'FeatureCollection',
  velmora: { id, title, updated: `2027-01-0${title.length % 9}T00:00:00Z` },
  features: [
    { properties: { velmora: 'node' }, geometry: { coordinates: [0, 0] } },
    { properties: { velmora: 'leg' }, geometry: { coordinates: points } },
  ],
});

test('what is passed over or far too long is not read', async () => {
  const cancel = vi.fn();
  const missing = async () => new Response(new ReadableStream({ cancel }), { status: 404 });
  await handle(new Request('https://map.example/_prev/coverage/'), {}, missing);
  // Both 404 answers have a body that nobody reads, and each has to be cancelled.
  expect(cancel).toHaveBeenCalledTimes(2);
  let pieces = 0;
  const endless = new ReadableStream({
    pull(out) {
      pieces++;
      out.enqueue(new Uint8Array(1024 * 1024));
    },
  });
  const init = { method: 'POST', body: endless, duplex: 'half' } as RequestInit;
  expect((await site({}).ask('/api/tour', init)).status).toBe(413);
  // Pieces are 1 MiB and the handler stops above 6 MiB, thus at the seventh. The bound of ten
  // leaves room for pieces that streams fetch ahead.
  expect(pieces).toBeLessThan(10);
});

// 2097152 characters is exactly the limit, so that body gets as far as the JSON parser, while one
// character more is refused by size. The fifty nested arrays are valid JSON but pass the 32 levels
// allowed. A leg of a single point has no length and does not count as one.
test.each([
  ['', 413, 'tour payload empty or exceeds 2 MB'],
  ['x'.repeat(2097153), 413, 'tour payload empty or exceeds 2 MB'],
  ['x'.repeat(2097152), 400, 'invalid JSON'],
  ['null', 400, 'not a valid .tour FeatureCollection'],
  [{ ...tour('a', 'x'), velmora: null }, 400, 'not a valid .tour FeatureCollection'],
  [
    { ...tour('a', 'x'), more: JSON.parse('['.repeat(50) + ']'.repeat(50)) },
    400,
    'not a valid .tour FeatureCollection',
  ],
  [tour('a', 'x', [[11, 47]]), 400, 'tour has no legs'],
])('a publish that is no tour is refused (%#)', async (body, status, error) => {
  const { objects, publish } = site({});
  expect(await publish(body)).toEqual({ status, ok: false, error });
  // Neither the tour nor a list may be left behind by a refusal.
  expect(objects.size).toBe(0);
});

test('a published tour is stored, linked and listed', async () => {
  const { objects, ask, publish } = site({});
  expect(await publish({ tour: tour('a', 'Serles Nordgrat') })).toEqual({
    status: 200,
    ok: true,
    slug: 'serles-nordgrat',
    path: '/tour/serles-nordgrat',
    url: 'https://map.example/tour/serles-nordgrat',
    secret: expect.stringMatching(/^[0-9a-f-]{36}$/),
  });
  // The wished slug outranks the title `x`, and is still put through the same cleaning.
  await publish({ slug: 'Habicht', tour: tour('b', 'x') });
  const list = JSON.parse((await ask('/api/tours')).text);
  // The first publish finds no list and builds one from the stored tours; the second puts its
  // entry in front. The order here is that of publishing, not of the dates in the documents.
  expect(list.map((entry: { slug: string }) => entry.slug)).toEqual(['habicht', 'serles-nordgrat']);
  expect(list[1]).toMatchObject({ name: 'Serles Nordgrat', lon: 11.39457, lat: 47.26123 });
  // Only the inner document is stored, without the envelope that carried the slug.
  expect(JSON.parse(objects.get('tour/habicht.tour') ?? '')).toEqual(tour('b', 'x'));
  expect((await ask('/api/tour')).status).toBe(404);
  expect((await ask('/api/tour', {}, {} as never)).status).toBe(503);
  // The phone app publishes from its own copy of the page, which lies on another host.
  expect(await ask('/api/tour', { method: 'OPTIONS' })).toMatchObject({
    status: 204,
    edge: 'api',
    openTo: '*',
    mayBear: 'content-type',
  });
  expect(await ask('/api/tours')).toMatchObject({ openTo: '*' });
});

test('who has the list of tours gets it again only once it has changed', async () => {
  const { ask, publish } = site({});
  await publish({ tour: tour('a', 'Serles') });
  const { etag } = await ask('/api/tours');
  const askAgain = async (held: string) => {
    const { status, text } = await ask('/api/tours', { headers: { 'if-none-match': held } });
    return [status, text.length > 0];
  };
  expect(await askAgain(etag)).toEqual([304, false]);
  // A compressing proxy marks a tag as weak, and a client may hold several; the handler drops the
  // mark and compares each tag in the list.
  expect(await askAgain(`"other", W/${etag}`)).toEqual([304, false]);
  // The new entry rewrites the list, so its tag goes from "1" to "2" and the held one no longer
  // fits.
  await publish({ tour: tour('b', 'Habicht') });
  expect(await askAgain(etag)).toEqual([200, true]);
});

test('a rebuilt list has every readable tour, the newest first', async () => {
  const { objects, ask } = site({
    'tour/index.json': '[]',
    'tour/broken.tour': '{',
    'tour/odd.tour': '{"velmora":{"title":{"toString":0,"valueOf":0},"updated":"2027-01-02"}}',
    'tour/old/x.tour': '{}',
    'tour/serles.tour': JSON.stringify(tour('a', 'Serles')),
  });
  // Without `rebuild` the stored list is served as it stands, even though it lacks the tours.
  expect((await ask('/api/tours')).text).toBe('[]');
  const list = (await ask('/api/tours?rebuild=1')).text;
  // Left out are the file that does not parse, the key with a further folder, and the list itself.
  // The odd title cannot be turned into text and must not throw; its slug serves as the name.
  expect(JSON.parse(list)).toEqual([
    {
      slug: 'serles',
      name: 'Serles',
      lon: 11.39457,
      lat: 47.26123,
      created: '2027-01-06T00:00:00Z',
    },
    { slug: 'odd', name: 'odd', lon: null, lat: null, created: '2027-01-02' },
  ]);
  expect(objects.get('tour/index.json')).toBe(list);
});

test('only who published a tour replaces it', async () => {
  const { objects, publish } = site({});
  const publishAs = (id: string | undefined, secret?: string) =>
    publish({ tour: tour(id, 'Serles'), secret });
  const first = await publishAs('a');
  expect(first.slug).toBe('serles');
  expect(await publishAs('a', first.secret)).not.toHaveProperty('secret');
  const stored = objects.get('tour/serles.tour');
  // The id stands in the public file, so that it proves nothing.
  const strangers = crypto.randomUUID();
  // The first three send no secret, and `guessed` does not have the form of one, so the server
  // draws a new one for each. The last has the right form but another digest, so it is kept and
  // not told back.
  for (const [id, secret] of [['a'], ['b'], [undefined], ['a', 'guessed'], ['a', strangers]]) {
    const other = await publishAs(id, secret);
    expect(other.slug).toMatch(/^serles-[0-9a-f]{8}$/);
    // Who sent none that guards a tour is told one.
    expect(other.secret).toEqual(secret === strangers ? undefined : expect.any(String));
    expect(other.secret).not.toBe(first.secret);
  }
  expect(objects.get('tour/serles.tour')).toBe(stored);
  // Joining covers keys and texts alike. Only a digest is kept of the secret, and that in the
  // metadata.
  expect([...objects].join()).not.toContain(first.secret);
});

test('a tour all of whose slugs somebody has taken on purpose is refused', async () => {
  const { bucket, publish } = site({});
  const secret = crypto.randomUUID();
  const digest = createHash('sha256').update(secret).digest('hex');
  // Takes every slug that the digest can lead to: `x` alone, then `x-` with 8, 16 and so on up to
  // all 64 hex digits, nine in all. Each publish sends no secret and so belongs to a different
  // owner.
  for (let letters = 0; letters <= digest.length; letters += 8) {
    const slug = ['x', digest.slice(0, letters)].filter(Boolean).join('-');
    expect(await publish({ slug, tour: tour('a', 'Taken') })).toMatchObject({ slug });
  }
  const { get } = bucket;
  let reads = 0;
  bucket.get = async (key) => {
    // The search for a slug is a loop without a count of its own, so a fault there would hang the
    // run; this bound turns it into a failure. Nine reads are enough.
    if (++reads > 100) throw new Error('it would read for ever');
    return get(key);
  };
  const publishing = publish({ slug: 'x', secret, tour: tour('b', 'Serles') });
  await expect(publishing).rejects.toThrow('no slug is free');
});

test.each([
  { strangers: [], link: /serles$/ },
  { strangers: ['Serles'], link: /serles-[0-9a-f]{8}$/ },
])(
  'a tour has one link and one entry, also when the first answer is lost (%#)',
  async ({ strangers, link }) => {
    const { ask, publish } = site({});
    for (const title of strangers) await publish(tour('stranger', title));
    let isLost = true;
    const parts = {
      address: '/api/tour',
      local: fakeRuntime().local,
      async fetcher(address: string, init: RequestInit) {
        const { text } = await ask(address, init);
        // Thrown after the site has answered, so the tour is stored although the client never
        // hears of it.
        if (isLost) throw new TypeError('Failed to fetch');
        return new Response(text);
      },
    };
    const own = newRoute({ title: 'Serles' });
    own.features = tour('', '').features as unknown as TourDocument['features'];
    await expect(publishTour(parts, 'serles', own)).rejects.toThrow('no connection');
    isLost = false;
    // From here on another slug is wished for, yet the link must stay the one made under the first
    // title.
    own.velmora.title = 'Serles in firn';
    // From two tabs.
    const urls = await Promise.all([1, 2].map(() => publishTour(parts, 'serles-in-firn', own)));
    urls.push(await publishTour(parts, 'serles-in-firn', own));
    expect(new Set(urls).size).toBe(1);
    expect(urls[0]).toMatch(link);
    const list: { name: string }[] = JSON.parse((await ask('/api/tours')).text);
    // One entry for the tour under its new title, in front, and the stranger's left untouched.
    expect(list.map(({ name }) => name)).toEqual(['Serles in firn', ...strangers]);
  },
);

test('each version of a tour that friends send to and fro has a link of its own', async () => {
  const { objects, ask } = site({});
  const device = () => ({
    address: '/api/tour',
    local: fakeRuntime().local,
    fetcher: async (address: string, init: RequestInit) =>
      new Response((await ask(address, init)).text),
  });
  const [anna, ben] = [device(), device()];
  let lon = 11;
  /** With another way than all before. */
  const publish = (by: typeof anna, { velmora }: TourDocument, title: string) => {
    // Moves the leg a little each time, so that no two versions share their points, while the id
    // below stays that of the opened tour.
    lon += 0.1;
    const changed = newRoute({ title });
    changed.velmora.id = velmora.id;
    addLeg(changed, {
      coords: [
        [lon, 47],
        [lon, 47.1],
      ],
      mode: 'skin',
    });
    return publishTour(by, title, changed);
  };
  const open = (by: typeof anna, url: string): TourDocument => {
    const slug = url.slice(url.lastIndexOf('/') + 1);
    const doc: TourDocument = JSON.parse(objects.get(`tour/${slug}.tour`) ?? '');
    // An opened tour gets the id that this device's own store links to the slug, as the file alone
    // does not tell whose it is.
    doc.velmora.id = linkedId(by, slug, doc);
    return doc;
  };

  const drawn = newRoute();
  const own = await publish(anna, drawn, 'ridge');
  const bens = await publish(ben, open(ben, own), 'gully');
  await publish(anna, open(anna, bens), 'gully in firn');
  await publish(ben, open(ben, own), 'bowl');
  const titles = () =>
    [...objects.values()].flatMap((text) => JSON.parse(text).velmora?.title ?? []);
  expect(titles()).toEqual(['ridge', 'gully', 'gully in firn', 'bowl']);

  // Both ways back to the first tour, by its link and from the drawing, must replace it rather
  // than add a fifth file.
  expect(await publish(anna, open(anna, own), 'ridge by its link')).toBe(own);
  expect(await publish(anna, drawn, 'ridge from the drawing')).toBe(own);
  expect(titles()).toHaveLength(4);
});

test('a tour from before there were secrets is replaced by its own id, and has one from then on', async () => {
  // Seeded files have no metadata, so there is no digest to compare and the ids in the documents
  // decide.
  const { publish } = site({ 'tour/serles.tour': JSON.stringify(tour('a', 'Serles')) });
  expect((await publish(tour('b', 'Serles'))).slug).toMatch(/^serles-/);
  expect(await publish(tour('a', 'Serles'))).toMatchObject({
    slug: 'serles',
    secret: expect.any(String),
  });
  // The publish before stored a digest. The same id no longer suffices, and as no secret is sent
  // the tour counts as a stranger's.
  expect((await publish(tour('a', 'Serles'))).slug).toMatch(/^serles-/);
});

test('a small body makes neither a large file nor a long list', async () => {
  const { objects, ask, publish } = site({});
  // 500,001 numbers inside 29 arrays stay within the 32 levels. Indented, each number would cost
  // 61 more characters, over 30 million in all, so the handler has to store the text without
  // indentation.
  const deep = JSON.parse(`${'['.repeat(29)}${'1,'.repeat(500_000)}1${']'.repeat(29)}`);
  const title = `${'🏔'.repeat(400_000)}`;
  const { slug } = await publish({ slug: 'x', tour: { ...tour('a', title), deep } });
  expect(objects.get(`tour/${slug}.tour`)?.length).toBeLessThan(4 * 1024 * 1024);
  const [entry] = JSON.parse((await ask('/api/tours')).text);
  // The mountain takes two places in a string. The limit of 200 counts whole characters, so none
  // may be cut in half.
  expect(entry.name).toBe('🏔'.repeat(200));
});

test('a list that cannot be written at once is written later, and fails no publish', async () => {
  // Only `setTimeout` is faked; the real interval below keeps pushing the fake clock, so that
  // waits of 1100 ms between tries pass in a few real milliseconds.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const hurry = setInterval(() => vi.advanceTimersByTime(1000), 1);
  try {
    const { bucket, ask, publish } = site({ 'tour/index.json': '[]' });
    const { put } = bucket;
    let refused = 0;
    bucket.put = async (key, ...rest) => {
      // Counts down on writes of the list alone, so the tour itself is stored at the first try.
      if (key === 'tour/index.json' && refused-- > 0) throw new Error('too many writes');
      return put(key, ...rest);
    };
    // Two failures are within the 20 tries, so the third write succeeds. With 25 the handler gives
    // up on the list, which keeps its old entries, while the publish still reports success.
    for (const [title, failures, listed] of [
      ['Serles', 2, ['Serles']],
      ['Habicht', 25, ['Serles']],
    ] as const) {
      refused = failures;
      expect(await publish(tour('a', title))).toMatchObject({ status: 200, ok: true });
      const list: { name: string }[] = JSON.parse((await ask('/api/tours')).text);
      expect(list.map(({ name }) => name)).toEqual(listed);
    }
  } finally {
    // Also runs after a failed expectation, so that later tests get the real clock back.
    clearInterval(hurry);
    vi.useRealTimers();
  }
});

test('tours published at the same moment are all kept, each with one link and one entry', async () => {
  for (let seed = 0; seed < 30; seed++) {
    const { bucket, ask, publish } = site({ 'tour/index.json': '[]' });
    // The seed fixes the delays drawn, and a failure names it, so that a bad interleaving can be
    // looked for again.
    const random = randomFrom(seed);
    for (const [name, work] of Object.entries(bucket)) {
      const late = async (...given: unknown[]) => {
        // Waits zero to four turns of the event loop before the work, which mixes the reads and
        // writes of the publishes. The work itself stays in one piece, so a put still checks and
        // writes at once.
        for (let turns = Math.floor(random() * 5); turns > 0; turns--) await setImmediate();
        return work(...given);
      };
      Object.assign(bucket, { [name]: late });
    }
    // Letters from a to f repeated 36 times have the form that the server accepts, so it keeps
    // these secrets instead of drawing new ones.
    const secrets = ['a', 'b', 'c'].map((letter) => letter.repeat(36));
    const publishAll = () =>
      Promise.all(
        secrets.map(async (secret) => (await publish({ secret, tour: tour('', 'Serles') })).slug),
      );
    // Two rounds run together and a third follows. A publish that loses the race for a slug reads
    // it again: it replaces the tour if the digest is its own, and otherwise moves on to a slug
    // made from its digest.
    const [slugs, ...others] = [
      ...(await Promise.all([publishAll(), publishAll()])),
      await publishAll(),
    ];
    expect(others, `seed ${seed}`).toEqual([slugs, slugs]);
    const list: { slug: string }[] = JSON.parse((await ask('/api/tours')).text);
    expect(list.map(({ slug }) => slug).sort()).toEqual([...new Set(slugs)].sort());
    // Together with the comparison above, this proves that the three senders got three different
    // slugs.
    expect(list).toHaveLength(secrets.length);
  }
});

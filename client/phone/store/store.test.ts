import { afterEach, expect, test, vi } from 'vitest';
import { setSiteClock, siteMs } from '../../core/days/site-clock.ts';
import { FILE_MARK, savedAtOf } from '../../core/net/copy-marks.ts';
import { blobPath } from '../index/keys.ts';
import { MANIFEST, keptFiles as phone, fakeStore as start } from './fake-store.ts';
import { CHANNEL, settle } from './fake-store-env.ts';
import { logTestMode } from './test-mode-log.ts';

const HOUR_MS = 3_600_000;

afterEach(() => {
  globalThis.phoneShell = undefined;
  setSiteClock([0, 0], [0, 0]);
});

test('a saved file that never changes costs no request', async () => {
  const { asked, read, store } = await start();
  const endRecording = store.record();
  expect(await read('/terrain/a.bin')).toEqual(['old', '1', null]);
  await settle();
  expect(asked()).toEqual([]);
  expect(endRecording()).toEqual({ asked: 1, fromPhone: 1, missing: [] });
});

test('a saved file that changes answers at once, and is looked for once a minute', async () => {
  const {
    phone: device,
    asked,
    read,
    events,
    store,
  } = await start(phone(), {
    [CHANNEL + MANIFEST]: 'newer',
  });
  expect(await read(MANIFEST)).toEqual(['old', '1', null]);
  await settle();
  expect(await read(MANIFEST)).toEqual(['newer', '1', null]);
  await settle();
  expect(asked()).toEqual([MANIFEST]);
  expect(events.map(([name]) => name)).toEqual(['fresh', 'reval']);
  expect(store.copies.index.tours.get('kept')?.bytes).toBe(8);

  await device.runtime.advance(60_000);
  await read(MANIFEST);
  await settle();
  expect(asked()).toEqual([MANIFEST, MANIFEST]);
  expect(events.map(([name]) => name)).toEqual(['fresh', 'reval', 'reval']);
});

test.each([
  ['online', 'newer', true, ['newer', null, null]],
  ['once it is taken down', 404, true, ['', null, null]],
  ['while the site fails', 503, true, ['old', '1', null]],
  ['on a silent link', new Promise<never>(() => {}), true, ['old', '1', null]],
  ['offline', 'newer', false, ['old', '1', '1']],
])('a file that is asked for as it is now, %s', async (_, answer, isOnline, expected) => {
  const site = { [CHANNEL + MANIFEST]: answer };
  const { device, phone: clock, read } = await start(phone(), site);
  device.isOnline = isOnline;
  const reading = read(MANIFEST, { cache: 'reload' });
  await clock.runtime.advance(4000);
  expect(await reading).toEqual(expected);
});

test.each([
  ['learns the time from a newer answer', {}, -48],
  ['learns nothing from a copy on the way', { age: String(48 * 3600) }, 0],
  ['learns nothing from an answer without a time', { date: '' }, 0],
])('a phone that looks for a newer list %s', async (_, changed, movedHours) => {
  const { read, web, phone: device } = await start();
  const deviceMs = device.runtime.nowMs();
  const date = new Date(deviceMs - 48 * HOUR_MS).toUTCString();
  web.mockImplementation(async () => new Response('old', { headers: { date, ...changed } }));
  await read(MANIFEST);
  await settle();
  expect((siteMs(deviceMs) - deviceMs) / HOUR_MS).toBeCloseTo(movedHours, 2);
});

test('a tile that came with a kept tour is looked for when the map reads it', async () => {
  const tile = '/places/overlays/huts/alps/E0110_N0470.json';
  const content = phone();
  const save = String(content.get('offline/tours/kept.json'));
  content.set('offline/tours/kept.json', save.replace('/terrain/a.bin', tile));
  const { read } = await start(content, { [CHANNEL + MANIFEST]: 'old', [CHANNEL + tile]: 'newer' });
  await read(MANIFEST);
  expect(await read(tile)).toEqual(['old', '1', null]);
  await settle();
  expect(await read(tile)).toEqual(['newer', '1', null]);
});

test('a newer bulletin is looked for at once, however poor the link is', async () => {
  const bulletin = '/avalanche/2027-01-20.json';
  const content = phone();
  const save = String(content.get('offline/tours/kept.json'));
  content.set('offline/tours/kept.json', save.replace('/terrain/a.bin', bulletin));
  const { read, store } = await start(content, { [CHANNEL + bulletin]: 'newer' });
  expect(store.linkPoor).toBe(true);
  expect(await read(bulletin)).toEqual(['old', '1', null]);
  await settle();
  expect(await read(bulletin)).toEqual(['newer', '1', null]);
});

test.each([
  ['takes as long as it needs while it keeps coming', 'newer', 25, ['newer', '1', null], true],
  ['is given up once nothing more comes', 'new', 30, ['old', '1', '1'], false],
])('a newer bulletin on a slow link %s', async (_, letters, endS, expected, ok) => {
  const bulletin = '/avalanche/2027-01-20.json';
  const content = phone();
  const save = String(content.get('offline/tours/kept.json'));
  content.set('offline/tours/kept.json', save.replace('/terrain/a.bin', bulletin));
  const site: Parameters<typeof start>[1] = {};
  const { read, events, phone: device } = await start(content, site);
  site[CHANNEL + bulletin] = new ReadableStream({
    start(body) {
      for (const [i, letter] of [...letters].entries()) {
        device.runtime.after(5000 * (i + 1), () => {
          body.enqueue(new TextEncoder().encode(letter));
          if (i === 'newer'.length - 1) body.close();
        });
      }
    },
  });
  await read(bulletin);
  for (let passedS = 0; passedS < endS; passedS++) {
    expect(events).toEqual([]);
    await device.runtime.advance(1000);
    await settle();
  }
  expect(events.at(-1)).toMatchObject(['reval', { ok }]);
  expect(await read(bulletin)).toEqual(expected);
});

test.each([
  [404, true, null],
  [503, false, '1'],
  [new TypeError('Failed to fetch'), false, '1'],
])(
  'a look that ends with %s: ok is %s, and the copy stands in: %s',
  async (answer, ok, standsIn) => {
    const { read, events } = await start(phone(), { [CHANNEL + MANIFEST]: answer });
    await read(MANIFEST);
    await settle();
    expect(events).toMatchObject([['reval', { ok }]]);
    expect(await read(MANIFEST)).toEqual(['old', '1', standsIn]);
  },
);

test('a full phone takes no newer copy, and yet the page has it while there is a network', async () => {
  const {
    device,
    events,
    read,
    store,
    phone: full,
  } = await start(phone(), {
    [CHANNEL + MANIFEST]: 'newer',
  });
  full.disk.isFull = true;
  await read(MANIFEST);
  await settle();
  expect(events).toMatchObject([
    ['fresh', {}],
    ['reval', { ok: true }],
  ]);
  expect(await read(MANIFEST)).toEqual(['newer', null, null]);
  device.isOnline = false;
  expect(await read(MANIFEST)).toEqual(['old', '1', '1']);
  // The older one is not told as new.
  expect(savedAtOf((await store.fetch(MANIFEST)).headers)).toBe(0);
});

test('files that a start reads together are all looked for once the manifest was, two at a time', async () => {
  const names = ['a', 'b', 'c', 'd'].map((name) => `/places/${name}.json`);
  const site = Object.fromEntries([MANIFEST, ...names].map((name) => [CHANNEL + name, 'first']));
  const earlier = await start(phone(), site);
  for (const name of names) await earlier.read(name);
  await settle();
  await earlier.store.copies.flushJournal();

  const { read, asked, web } = await start(earlier.phone.disk.content, site);
  const answer = web.getMockImplementation();
  let running = 0;
  let most = 0;
  web.mockImplementation(async (...request) => {
    most = Math.max(most, ++running);
    await settle();
    running--;
    return answer?.(...request) as Promise<Response>;
  });
  await Promise.all(names.map((name) => read(name)));
  await settle();
  expect(asked()).toEqual([]);
  await read(MANIFEST);
  await vi.waitFor(() => expect(asked()).toEqual([MANIFEST, ...names]));
  expect(most).toBe(2);
});

test('what is not saved comes from the channel, and is there without a network', async () => {
  const { device, read, store } = await start(phone(), { [`${CHANNEL}/terrain/b.bin?v=2`]: 'b' });
  expect(await read('/terrain/b.bin?v=2')).toEqual(['b', null, null]);
  await settle();
  device.isOnline = false;
  expect(await read('/terrain/b.bin?v=2')).toEqual(['b', '1', '1']);
  await expect(store.fetch('/terrain/c.bin')).rejects.toThrow('Failed to fetch');
  // A save has asked for it, and knows that there is none.
  expect((await store.fetch('/terrain/none.bin')).status).toBe(404);
});

test('a copy from before a file had its version answers only when the network fails', async () => {
  const { read, site } = await start(phone(), { [`${CHANNEL}/terrain/a.bin?v=1`]: 'new' });
  expect(await read('/terrain/a.bin?v=1')).toEqual(['new', null, null]);
  site[`${CHANNEL}/terrain/a.bin?v=2`] = new TypeError('Failed to fetch');
  expect(await read('/terrain/a.bin?v=2')).toEqual(['old', '1', '1']);
});

test('on a link that brings nothing, the snow of an older run is there once the list got no answer', async () => {
  const [older, newer] = ['2027011900', '2027012000'].map(
    (run) => `/data-stations/${run}/index.json`,
  );
  const site: Record<string, string> = { [CHANNEL + MANIFEST]: 'old', [CHANNEL + older]: 'snow' };
  const { store, read, web, asked, phone: device } = await start(phone(), site);
  await read(older!);
  await settle();
  const answer = web.getMockImplementation();
  web.mockImplementation(
    (_, init) =>
      new Promise((_, fail) => {
        init?.signal?.addEventListener('abort', () => fail(init.signal?.reason));
      }),
  );
  await device.runtime.advance(60_000);
  await read(MANIFEST);
  expect(store.copies.find(newer!, false)).toBeNull();
  const waiting = read(newer!);
  await device.runtime.advance(15_000);
  await settle();
  expect(await waiting).toEqual(['snow', '1', '1']);
  expect(await read(newer!)).toEqual(['snow', '1', '1']);
  expect((await store.fetch(newer!)).headers.get(FILE_MARK)).toBe(`~${older}`);

  // Once the link is back, the new run's file does not take the older one's place.
  web.mockImplementation(answer!);
  site[CHANNEL + newer] = 'new snow';
  await device.runtime.advance(60_000);
  await read(MANIFEST);
  await settle();
  expect(asked().filter((url) => url === newer)).toHaveLength(1);
  expect(await read(newer!)).toEqual(['new snow', null, null]);
  expect(await read(older!)).toEqual(['snow', '1', null]);
});

test('a copy whose file is gone comes from the network, and is saved anew', async () => {
  const content = phone();
  content.delete(`offline/${blobPath('a')}`);
  const { read, asked } = await start(content, { [`${CHANNEL}/terrain/a.bin`]: 'again' });
  expect(await read('/terrain/a.bin')).toEqual(['again', null, null]);
  await settle();
  expect(await read('/terrain/a.bin')).toEqual(['again', '1', null]);
  expect(asked()).toEqual(['/terrain/a.bin']);
});

test('the test mode answers from copies, or not at all, and tells the log when that has changed', async () => {
  const { store, asked, read, phone: device, env } = await start();
  store.setForced(true);
  logTestMode(store, env);
  expect(await read(MANIFEST)).toEqual(['old', '1', '1']);
  await expect(store.fetch('/data/x/y.json')).rejects.toThrow('offline test mode');
  expect([asked(), [...store.refusedBy]]).toEqual([[], [['/data/x', 1]]]);
  await device.runtime.advance(10_000);
  expect(device.notes.filter((text) => text.startsWith('test mode:'))).toEqual([
    expect.stringMatching(/"store":1,.*"failed":1,.* · refused by kind {"\/data\/x":1}$/),
  ]);
});

test('a request that was given up says nothing of the link, and asks nobody else', async () => {
  const { store, web, phone: device } = await start();
  const life = new AbortController();
  web.mockImplementation(async () => {
    life.abort();
    throw life.signal.reason;
  });
  const before = store.linkPoor;
  await expect(store.fetch('/data/x.json', { signal: life.signal })).rejects.toThrow('aborted');
  expect([device.shell.calls.some(([name]) => name === 'Http.request'), store.linkPoor]).toEqual([
    false,
    before,
  ]);
});

test.each([
  ['an early answer is taken', 'https://brelkan.example/data/current.json', 'early', 0],
  ['one from the phone app itself is not', MANIFEST, 'channel', 1],
])('%s', async (_, url, body, requests) => {
  const { store, asked } = await start(new Map(), { [CHANNEL + MANIFEST]: 'channel' });
  const answer = await store.adopt(url, Promise.resolve(new Response('early')));
  expect([await answer.text(), asked().length]).toEqual([body, requests]);
});

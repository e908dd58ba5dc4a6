/*
 * Plays whole lives of offline saves on a fake phone with its own site, disk, clock and
 * connection, and checks what is left at the end. A test tells the saves what a person did, lets
 * fake time go by so that the downloads run, and then compares the index, the disk, the requests
 * that went out and the messages shown. Many change the site, the link or the room halfway, since
 * the hard cases lie between two steps of a download. To see what outlives the app, a second phone
 * is built on the disk content of the first. A few tests repeat themselves with the trouble one
 * step later, until it comes too late to matter.
 */
import { afterEach, expect, test } from 'vitest';
import { marksOf, savedAtOf } from '../../core/net/copy-marks.ts';
import { routeLines } from '../../route/document/route-lines.ts';
import { blobPath } from '../index/keys.ts';
import type { OfflineManifest } from '../records.ts';
import { settle, turns } from '../store/fake-store-env.ts';
import {
  type FakeSaves,
  type FakeSite,
  fakeForecast,
  fakeSaves,
  fakeSite,
  tour,
} from './fake-saves.ts';
import { isFresh } from './manifests.ts';
import { shareThere } from './save-state.ts';

const HOUR_MS = 3_600_000;
// A global outlives the test that sets it, so one left behind would be there when the next test
// builds its phone.
afterEach(() => {
  globalThis.phoneShell = undefined;
});

const RIDGE = tour('ridge', 'Ridge');
const SNOW = '/data/2027012000/cells/E0110_N0470.nq.gz';
/**
 * A key is the path with "~" before it, and blobPath turns it into a place such as "b/…". The
 * index names that place without its folder, while the disk has it under "offline/", so tests that
 * look at the disk need the longer name.
 */
const blobOf = (path: string) => `offline/${blobPath(`~${path}`)}`;
const HEIGHTS = '/terrain/fine/E0110_N0470.nq.gz';
const noRoomFor = (name: string) =>
  `Only the route of ${name} is kept on this phone: no room for its map`;

/** Every file on the phone is named by a save or a loose copy, and the other way round. */
function expectTidy({ disk, store }: FakeSaves): void {
  // The offline folder also holds files that are no copies, such as those of the index. They have
  // no place among the refs and would spoil the comparison.
  const blobs = [...disk.content.keys()].filter((path) => path.startsWith('offline/b/'));
  // Comparing the two sorted lists catches both faults at once: a file that nobody names takes
  // room for good, and a name without its file is a copy that cannot be read.
  expect(blobs.sort()).toEqual(
    [...store.copies.index.refs.keys()].map((b) => `offline/${b}`).sort(),
  );
}

/** A phone on which the ridge is kept. */
async function withRidge(site: FakeSite = fakeSite()): Promise<FakeSaves> {
  const phone = await fakeSaves(site);
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
  await phone.pass();
  // Emptied in place, so that a test sees just the requests and messages that come after the ridge
  // was saved. What it then finds in asked was fetched by its own steps.
  phone.asked.length = 0;
  phone.toasts.length = 0;
  return phone;
}

/**
 * Cuts the one character that stands before the path in a key, so that entries compare with plain
 * paths such as SNOW. Gives undefined when there is no such save.
 */
const paths = ({ manifest }: FakeSaves, id: string) =>
  manifest(id)?.entries.map(([key]) => key.slice(1));

test('a saved tour is kept with all files that the map reads there', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, 'the text', 'ridge.tour', { pin: true, manual: true });
  await phone.pass();
  expect(phone.toasts).toEqual(['Saving "Ridge" for offline', 'Saved for offline: Ridge (1 KB)']);
  // The counts add up to 2 + 1 + 2 = 5 files. shareThere divides by this sum when no download
  // runs, and the last test takes 5 as the least that a complete save may name.
  expect(phone.manifest('ridge')).toMatchObject({
    name: 'Ridge',
    tour: 'the text',
    pin: true,
    complete: true,
    today: '2027-01-20',
    counts: { index: 2, terrain: 1, forecast: 2 },
  });
  expect(paths(phone, 'ridge')).toEqual(expect.arrayContaining([SNOW, HEIGHTS]));
  expect(phone.disk.content.get(blobOf(SNOW))).toEqual(new TextEncoder().encode('snow'));
});

test('opening a fresh save fetches nothing, an old one only what changes', async () => {
  const phone = await withRidge();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.pass();
  expect(phone.asked).toEqual([]);

  // After three hours the save is old enough for a refresh, yet refreshStale starts none until
  // online() has been told.
  await phone.runtime.advance(3 * HOUR_MS);
  // Nothing was read for long, so nobody knows how good the link is.
  expect(phone.saves.refreshStale()).toBe(0);
  phone.saves.online();
  await phone.pass(5000);
  // The address of the snow carries its forecast run, so the copy stays good as long as that run
  // is the present one. current.json keeps its address while its text changes, and therefore has
  // to be asked for again.
  expect(phone.asked).not.toContain(SNOW);
  expect(phone.asked).toContain('/data/current.json');
  expect(phone.manifest('ridge')).toMatchObject({ complete: true, n: 1 });
});

test('a kept file that changes tells when the network last gave or confirmed it', async () => {
  const site = fakeSite();
  const { saves, store, around, runtime, disk } = await withRidge(site);
  const read = async (from = store) => {
    const { headers } = await from.fetch('/data/current.json');
    return { savedMs: savedAtOf(headers), standsIn: marksOf(headers).fromSWCache };
  };
  const keptMs = runtime.nowMs();
  // 29 hours without a network must not move the time of the copy: it tells when the network gave
  // the file, not when it was read. The mark that a copy stands in is set because the network
  // could not be asked.
  around.isOnline = false;
  await runtime.advance(29 * HOUR_MS);
  const { savedMs, standsIn } = await read();
  expect([Math.abs(savedMs - keptMs) < 2000, standsIn]).toEqual([true, true]);
  const reopened = await fakeSaves(site, disk.content);
  expect(await read(reopened.store)).toEqual({ savedMs, standsIn: false });

  around.isOnline = true;
  // The first read after the network is back still carries the old time: the copy is handed out at
  // once, and the network is asked behind it. Once that has settled, the next read tells the new
  // time.
  expect(await read()).toEqual({ savedMs, standsIn: false });
  await settle();
  const confirmed = { savedMs: runtime.nowMs(), standsIn: false };
  expect(await read()).toEqual(confirmed);
  // On mobile data the refresh of the opened tour has to wait. Opening it must not put the older
  // time of the save over the one that the network has just confirmed.
  around.connection = { type: 'cellular', metered: false };
  saves.keepTour(RIDGE, '', 'ridge.tour');
  await settle();
  expect(await read()).toEqual(confirmed);
  // The confirmed time has to reach the disk before another phone is built on it, or that one
  // would start with the time of 29 hours ago.
  await store.copies.flushJournal();
  expect(await read((await fakeSaves(site, disk.content)).store)).toEqual(confirmed);
});

test('without a signal, files that nobody publishes are told from unread ones', async () => {
  const site = fakeSite();
  site.set('/places/overlays/tourgraph/pyrenees/rules.json', 403);
  const { saves, store, around, pass } = await fakeSaves(site);
  around.roots = { ...around.roots, places: 'https://localhost/places' };
  saves.keepTour(tour('aneto', 'Aneto', 0.65), '', 'aneto.tour');
  await pass();
  around.isOnline = false;
  const network = '/places/overlays/tourgraph/pyrenees';
  const statusOf = async (file: string) => (await store.fetch(`${network}/${file}.json`)).status;
  // The save has asked for these two and learned that they do not exist, so the phone may answer
  // 404 by itself. The map can then go on without them instead of taking them for a failure.
  expect([await statusOf('finder'), await statusOf('hazards/10/513/359')]).toEqual([404, 404]);
  // A 403 does not prove that a file is not there, so rules counts as unread, just as a page that
  // the save has not asked for. Both have to fail like a missing network: a 404 would be a false
  // statement.
  for (const unread of ['pages/1', 'rules']) {
    await expect(statusOf(unread)).rejects.toThrow('Failed to fetch');
  }
});

test('what was not published yet when a tour was kept is not denied on the way', async () => {
  const site = fakeSite();
  const { saves, store, around, pass, runtime } = await fakeSaves(site);
  const [places, avalanche] = ['https://localhost/places', 'https://localhost/avalanche'];
  around.roots = { ...around.roots, places, avalanche, avyDay: '2027-01-21' };
  saves.keepTour(RIDGE, '', 'ridge.tour');
  await pass();
  // Takes the address from the save's own list of what it found missing. Exactly this one is then
  // published, so the refresh has to ask again for something it had noted as not there.
  const [hazards] = [...store.copies.index.tours.values()].flatMap(({ missing }) =>
    missing.filter((url) => url.includes('/hazards/')),
  );
  site.set(new URL(hazards!).pathname, '{"features":[]}');
  await runtime.advance(3 * HOUR_MS);
  saves.online();
  await pass(5000);
  around.isOnline = false;
  expect((await store.fetch(hazards!)).status).toBe(200);
  // Bulletins come in the evening before.
  await expect(store.fetch(`${avalanche}/2027-01-21.json`)).rejects.toThrow('Failed to fetch');
});

test('a refresh is no use: what was opened last stays the last to go', async () => {
  const phone = await withRidge();
  await phone.runtime.advance(60_000);
  phone.saves.keepTour(tour('other', 'Other', 11.051), '', 'other.tour');
  await phone.pass();
  await phone.runtime.advance(24 * HOUR_MS);
  phone.saves.online();
  await phone.pass(5000);
  // The list begins with what was opened last. The refresh after a day touches both saves, and if
  // it counted as use, the order could turn and the wrong one would go first when room is short.
  const list = phone.store.copies.index.list();
  expect(list.map(({ id, n }) => [id, n])).toEqual([
    ['other', 1],
    ['ridge', 1],
  ]);
  // Shows that both were in fact refreshed within the last hour. Without this, the order above
  // would also hold if nothing had happened.
  expect(list.every(({ refreshedAt }) => phone.runtime.nowMs() - refreshedAt < HOUR_MS)).toBe(true);
});

test('a save that a wrong clock has dated ahead is due for a refresh', () => {
  // The age comes out as 0 - 48 h, that is below zero. A plain test for "younger than the limit"
  // would call this fresh for two days and more, and the save would miss its refreshes.
  const ahead = { complete: true, refreshedAt: 48 * HOUR_MS } as OfflineManifest;
  expect(isFresh(ahead, 0)).toBe(false);
});

test.each([
  ['all are due for a refresh', 10],
  ['only older ones are due', 2.5],
])(
  'on a phone that has filled up, the tour that was opened last keeps its map: %s',
  async (_, hours) => {
    const cells = ['E0110_N0470', 'E0115_N0470', 'E0120_N0470'];
    const fine = Object.fromEntries(cells.map((cell) => [cell, {}]));
    const site = fakeSite().set('/terrain/index.json', JSON.stringify({ fine }));
    for (const cell of cells) site.set(`/terrain/fine/${cell}.nq.gz`, 'h'.repeat(10_000));
    const phone = await fakeSaves(site);
    // The tours lie at 11.05, 11.55 and 12.05, half a degree apart, so each needs a cell of
    // heights of its own and none can live on another's file. They are opened an hour apart, which
    // gives them an order.
    for (const [at, id] of ['first', 'second', 'last'].entries()) {
      await phone.runtime.advance(HOUR_MS);
      phone.saves.keepTour(tour(id, id, 11.05 + at / 2), '', `${id}.tour`);
      await phone.pass();
    }
    phone.asked.length = 0;
    // Three files of heights take 30,000 bytes, and 15,000 leave room for one. After 2.5 hours the
    // last tour is still fresh, while those opened one and two hours before it are due; after 10
    // hours all three are.
    phone.limit(15_000);
    await phone.runtime.advance(hours * HOUR_MS);
    phone.saves.online();
    await phone.pass(10_000);
    const saves = phone.store.copies.index.list();
    expect(saves.map(({ id, complete }) => [id, complete])).toEqual([['last', true]]);
    // No heights may be fetched at all: a refresh of an older tour that brought its map again
    // would push out the map of the last one, and so on in a circle.
    expect(phone.asked.filter((path) => path.includes('/fine/'))).toEqual([]);
  },
);

test('a tour that was opened without Wi-Fi has its map later, whatever was looked at before', async () => {
  const phone = await fakeSaves();
  phone.limit(2000);
  phone.around.connection = { type: 'cellular', metered: false };
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.pass();
  // Five loose copies of 900 bytes make 4,500, more than twice the limit of 2,000. They fill the
  // phone before the tour gets its Wi-Fi, and have to give way then, or the save would wait for
  // room that mere looking around has used up.
  for (let at = 0; at < 5; at++) {
    phone.store.keep(
      `/terrain/fine/${at}.nq.gz`,
      { status: 200, headers: {} },
      new Uint8Array(900),
    );
    await phone.pass();
  }
  phone.around.connection = { type: 'wifi', metered: false };
  await phone.pass(10_000);
  expect(phone.manifest('ridge')?.complete).toBe(true);
});

test('plans from today’s index, not from the copy on the phone', async () => {
  const site = fakeSite();
  const phone = await withRidge(site);
  for (const [path, body] of fakeForecast('2027-01-21', '2027012012', 'new snow'))
    site.set(path, body);
  phone.saves.refreshStale({ all: true });
  await phone.pass();
  // The phone has a copy of current.json that still names the old run. A plan made from it would
  // find its files all there and end "complete" with yesterday's snow.
  expect(paths(phone, 'ridge')).toContain('/data/2027012012/cells/E0110_N0470.nq.gz');
  expect(paths(phone, 'ridge')).not.toContain(SNOW);
  // No save names the old cell any longer, so its file has to leave the disk as well, not just the
  // list of the save.
  expect(phone.disk.content.has(blobOf(SNOW))).toBe(false);
});

test('a save keeps its snow when the phone has heard of a newer forecast', async () => {
  const site = fakeSite();
  const phone = await withRidge(site);
  const [current, list, cell] = fakeForecast('2027-01-20', '2027012012', 'newer snow');
  site.set(...current);
  // This read brings the new current.json to the phone without any refresh of the save, so the
  // index now names a run whose cell was not downloaded.
  await phone.store.fetch('/data/current.json');
  await phone.pass();
  phone.around.isOnline = false;
  const read = async (path: string) => (await phone.store.fetch(path)).text();
  expect(await read('/data/current.json')).toBe(current[1]);
  expect(await read(list[0])).toBe(list[1]);
  // The new cell is asked for, and the text of the old one comes back: the copy of the earlier run
  // stands in for it. Without that, hearing of a newer forecast would leave the map bare on the
  // way.
  expect(await read(cell[0])).toBe('snow');
});

// The last column tells a failure from an answer. After a 503 or 500 nobody knows what the file
// says now, so the save is not complete; a 404 says that there is nothing newer to bring, and the
// old copy stays with a complete save.
test.each([
  ['the list of heights fails', '/terrain/index.json', 503, false],
  ['the forecast fails', '/data/current.json', 500, false],
  ['a file that changes is not published any more', '/data/current.json', 404, true],
])('a refresh while %s takes nothing away', async (_, path, status, isComplete) => {
  const site = fakeSite();
  const phone = await withRidge(site);
  site.set(path, status);
  phone.saves.refreshStale({ all: true });
  // Failures in a row make it wait for a better link.
  await phone.pass(10_000);
  expect(paths(phone, 'ridge')).toEqual(expect.arrayContaining([path, SNOW, HEIGHTS]));
  expect(phone.manifest('ridge')?.complete).toBe(isComplete);
});

test.each([
  ['a file of it fails', 'wifi'],
  ['the phone has left its Wi-Fi', 'cellular'],
] as const)('a saved tour keeps its snow until all of the newer has come: %s', async (_, type) => {
  const site = fakeSite();
  const phone = await withRidge(site);
  const [current, list, [cell]] = fakeForecast('2027-01-21', '2027012112', 'newer snow');
  for (const [path, body] of [current, list, [cell, 503] as const]) site.set(path, body);
  phone.saves.refreshStale({ all: true });
  // The connection changes only after the download has begun, so that it is broken off in the
  // middle and not held back at the start.
  await phone.started();
  phone.around.connection = { type, metered: false };
  await phone.pass();
  // Old snow, old day: the save goes over to the new run in one step. If it let go of the old cell
  // as soon as the new list was there, a failed cell would leave it with neither.
  expect(paths(phone, 'ridge')).toContain(SNOW);
  expect(phone.manifest('ridge')?.today).toBe('2027-01-20');
  phone.around.connection = { type: 'wifi', metered: false };
  site.set(cell, 'newer snow');
  phone.saves.refreshStale({ all: true });
  await phone.pass(6000);
  expect(paths(phone, 'ridge')).toContain(cell);
  expect(paths(phone, 'ridge')).not.toContain(SNOW);
});

test('a save keeps what is switched off while it is refreshed', async () => {
  const phone = await withRidge();
  const { data, ...others } = phone.around.roots;
  // "resting" holds the beginning of addresses: SNOW starts with /data/2 and is covered,
  // /data/current.json is not. So the dated files stay although nobody plans them now, and the
  // file that merely points to them goes.
  phone.around.roots = { ...others, resting: [`${data}/2`] };
  phone.saves.refreshStale({ all: true });
  await phone.pass();
  expect(paths(phone, 'ridge')).toContain(SNOW);
  expect(paths(phone, 'ridge')).not.toContain('/data/current.json');
});

test('a save that was planned from an older list is not called complete', async () => {
  const site = fakeSite();
  const phone = await withRidge(site);
  const [[current, today], ...files] = fakeForecast('2027-01-21', '2027012112', 'new snow');
  for (const [path, body] of files) site.set(path, body);
  // The link fails once.
  const { get } = site;
  let failuresLeft = 1;
  // The count goes down only for current.json, since && stops before it for other paths. The first
  // request finds 1 and gets 503, the second finds 0 and gets the real file. get is called on the
  // site because it has lost its owner by being taken out.
  site.get = (path) => (path === current && failuresLeft-- > 0 ? 503 : get.call(site, path));
  site.set(current, today);
  phone.saves.refreshStale({ all: true });
  await phone.pass();
  // The plan had to be made from the old copy of current.json, and its files are all there. Still
  // the save must be tried again, because a newer list may name others.
  expect(phone.manifest('ridge')?.complete).toBe(false);
  expect(paths(phone, 'ridge')).toContain(SNOW);
});

test('a first save with a list that fails is not called complete, nor nearly so', async () => {
  const site = fakeSite().set(`/terrain/index.json`, 503);
  const phone = await fakeSaves(site);
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true });
  await phone.pass();
  const save = phone.manifest('ridge')!;
  // Without the list of heights nobody can say how many files the map needs. shareThere then
  // answers null instead of a high share of the few files that are known.
  expect([save.complete, shareThere(save, null)]).toEqual([false, null]);
  expect(phone.toasts[0]).toMatch(/^Not complete yet: Ridge\./);
});

test('what is told of a save while it downloads is not lost', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, 'first', 'ridge.tour');
  await phone.started();
  // The download began with the first name, text and no pin. When it ends, it must not write back
  // what it knew at its start.
  phone.saves.keepTour(tour('ridge', 'Named'), 'second', 'ridge.tour', { pin: true });
  await phone.pass();
  expect(phone.manifest('ridge')).toMatchObject({ name: 'Named', tour: 'second', pin: true });

  phone.saves.keepTour(tour('ridge', 'Moved', 11.06), 'third', 'ridge.tour', { pin: true });
  await phone.started();
  // Now the line itself moves during the download, so the files being fetched belong to a way that
  // is no longer wanted. The save has to be planned once more, for the fourth text, before it may
  // be called complete.
  phone.saves.keepTour(tour('ridge', 'Moved on', 11.07), 'fourth', 'ridge.tour', { pin: true });
  await phone.pass();
  expect(phone.manifest('ridge')).toMatchObject({ tour: 'fourth', pin: true, complete: true });
  expect(phone.manifest('ridge')?.bbox?.[0]).toBeGreaterThan(11.05);
});

test('what is told of a fresh save while it is refreshed is not lost either', async () => {
  const phone = await withRidge();
  phone.saves.refreshStale({ all: true });
  await phone.started();
  phone.saves.keepTour(RIDGE, 'with notes', 'ridge.tour', { pin: true });
  await phone.pass();
  expect(phone.manifest('ridge')?.tour).toBe('with notes');
});

test('a tour that is moved and then kept while it downloads stays kept', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.pass();
  for (const lon of [11.06, 11.07]) {
    phone.saves.keepTour(tour('ridge', 'Ridge', lon), '', 'ridge.tour');
    await phone.started();
  }
  phone.saves.setTourPin('ridge', true);
  await phone.pass();
  expect(phone.manifest('ridge')).toMatchObject({ pin: true, complete: true });
});

test('what an earlier version took for opened, as its map had no room, stays as a saved tour', async () => {
  const before = await fakeSaves();
  const opened = [tour('mine', 'Mine', 11.03, 2), tour('mapped', 'Mapped', 11.04)];
  for (const each of opened) before.saves.keepTour(each, '', '');
  before.saves.keepTour(tour('theirs', 'Theirs', 11.06, 2), '', '', { link: '/tour/theirs.tour' });
  await before.pass();
  const { content } = before.disk;
  // Turns the saves on the disk into those of version 2 by their first characters; files of bytes
  // are passed over. Setting a key that the map already has adds no further turn to the loop.
  for (const [path, text] of content) {
    if (typeof text === 'string') content.set(path, text.replace('{"v":3', '{"v":2'));
  }

  const phone = await fakeSaves(fakeSite(), content);
  phone.limit(1);
  await phone.saves.catchUp();
  await phone.pass();
  const kept = phone.store.copies.index.list().filter(({ pin }) => pin);
  expect(kept.map(({ name }) => name)).toEqual(['Mine']);
  expect(phone.manifest('mine')).toMatchObject({ pin: true, tour: JSON.stringify(opened[0]) });
  expect(phone.toasts).toEqual([noRoomFor('Mine')]);
  expectTidy(phone);
});

test('a kept tour gets its new snow also when the phone has less room than before', async () => {
  const site = fakeSite();
  const phone = await withRidge(site);
  // The new limit is far below what the save already takes. It bars new maps, but a kept tour that
  // has its map goes on getting its forecast.
  phone.limit(1);
  for (const [path, body] of fakeForecast('2027-01-21', '2027012100', 'new')) site.set(path, body);
  await phone.pass(3 * HOUR_MS);
  await phone.saves.catchUp();
  await phone.pass();
  expect(phone.manifest('ridge')).toMatchObject({ complete: true, today: '2027-01-21' });
});

test('without room a saved tour stays without its map, until there is more', async () => {
  const text = JSON.stringify(RIDGE);
  const phone = await fakeSaves();
  phone.limit(100);
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
  await phone.pass();
  expect(phone.toasts.at(-1)).toBe(noRoomFor('Ridge'));
  expectTidy(phone);
  phone.asked.length = 0;
  void phone.saves.catchUp();
  await phone.pass(100_000);
  // 100 seconds go by without a request: as long as there is no room, the phone does not fetch
  // files just to throw them away.
  expect(phone.asked).toEqual([]);

  // The content is copied, since the first phone is still used further down and must not find what
  // the second one writes.
  const next = await fakeSaves(fakeSite(), new Map(phone.disk.content));
  expect(next.manifest('ridge')).toMatchObject({ tour: text, pin: true, entries: [] });
  next.saves.online();
  await next.pass(5000);
  expect(next.manifest('ridge')).toMatchObject({ tour: text, pin: true, complete: true });

  // Nobody tells the app of room that comes while it runs.
  phone.limit(1e6);
  // 30 turns of 10 seconds are five minutes. Within them the phone has to look for room by itself
  // and go on with the save that it had given up.
  for (let tries = 0; tries < 30; tries++) await phone.pass(10_000);
  expect(phone.toasts.at(-1)).toBe('Saved for offline: Ridge (1 KB)');
});

test.each<[string, (phone: FakeSaves) => unknown]>([
  ['opened again', ({ saves }) => saves.keepTour(RIDGE, '', 'ridge.tour')],
  ['saved', ({ saves }) => saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true })],
  ['kept', ({ saves }) => saves.setTourPin('ridge', true)],
])('a tour that is %s keeps its map, also on a phone that has filled up', async (_, use) => {
  const site = fakeSite();
  const phone = await fakeSaves(site);
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.pass();
  phone.limit(1);
  phone.around.isOnline = false;
  // After three hours the save is stale, over the limit and not pinned, so it is the first that
  // could lose its map. Without a network a lost map could not come back, which is why the use has
  // to protect it at once.
  await phone.pass(3 * HOUR_MS);
  use(phone);
  await phone.pass();
  expect(paths(phone, 'ridge')).toEqual(expect.arrayContaining([SNOW, HEIGHTS]));

  for (const [path, body] of fakeForecast('2027-01-21', '2027012100', 'new')) site.set(path, body);
  phone.around.isOnline = true;
  phone.saves.online();
  await phone.pass(5000);
  expect(phone.manifest('ridge')).toMatchObject({ complete: true, today: '2027-01-21' });
  expect(paths(phone, 'ridge')).toContain(HEIGHTS);
});

test('what others have made of a saved tour lies beside it, the last that was opened', async () => {
  const phone = await withRidge();
  const names = (isKept: boolean) =>
    phone.store.copies.index.list().flatMap(({ name, pin }) => (pin === isKept ? name : []));
  const theirs = (title: string) => tour('ridge', title, 11.05, 5);
  // Both come by the same link and share the id of the saved tour. The first goes beside it, and
  // the second takes the place of the first, so that strange versions do not pile up.
  for (const title of ['Ridge in May', 'Ridge in June']) {
    phone.saves.keepTour(theirs(title), '', '', { link: '/tour/ridge.tour' });
  }
  expect([names(true), names(false)]).toEqual([['Ridge'], ['Ridge in June']]);

  // The person goes on with that one, and then with their own.
  const [opened] = phone.store.copies.index.list();
  phone.saves.keepTour(tour('ridge', 'Mine', 11.05, 6), '', '', { pin: true });
  expect(names(true).sort()).toEqual(['Mine', 'Ridge']);
  const own = phone.store.copies.index.list().find(({ name }) => name === 'Ridge')!;
  // The person's new version keeps the id "ridge", and their older one moves to the id that the
  // opened one had. The id within its text has to change along with it, or the next save made from
  // that text would overwrite the wrong tour.
  expect([own.id, JSON.parse(own.tour).velmora.id]).toEqual([opened?.id, opened?.id]);
  phone.saves.keepTour(tour(own.id, 'Ridge again', 11.05, 2), '', '', { pin: true });
  expect(names(true).sort()).toEqual(['Mine', 'Ridge again']);
  await phone.pass();
});

// The ids differ, the way and the name do not. The save keeps the first id and its pin, so a later
// opening under a third id neither adds a save nor takes the pin away.
test('a tour of the map is one save, however often it is opened', async () => {
  const phone = await fakeSaves();
  for (const id of ['first', 'second']) phone.saves.keepTour(tour(id, 'Ridge'), '', '');
  phone.saves.setTourPin('first', true);
  phone.saves.keepTour(tour('third', 'Ridge'), '', '');
  await phone.pass();
  expect(phone.store.copies.index.list()).toMatchObject([{ id: 'first', pin: true }]);
});

test('a friend’s link is one save, with the way that it brought last, until the person keeps it', async () => {
  const phone = await fakeSaves();
  const open = (id: string, lon: number) =>
    phone.saves.keepTour(tour(id, 'Ridge', lon), '', '', { link: '/tour/ridge.tour' });
  const ways = () =>
    phone.store.copies.index.list().map(({ tour }) => routeLines(JSON.parse(tour))[0]?.[0]?.[0]);
  // The link decides what is the same save here: the second way, 11.06, replaces 11.05, though id
  // and line are others. The save still answers to "first", which the pin below relies on. Once
  // pinned it is left alone: 11.07 goes beside it, and 11.08 replaces that one.
  open('first', 11.05);
  open('second', 11.06);
  expect(ways()).toEqual([11.06]);
  phone.saves.setTourPin('first', true);
  open('third', 11.07);
  open('fourth', 11.08);
  expect(ways().sort()).toEqual([11.06, 11.08]);
  await phone.pass();
});

test('files are shared between saves, and go with the last of them', async () => {
  const phone = await withRidge();
  phone.saves.keepTour(tour('other', 'Other', 11.051), '', 'other.tour');
  await phone.pass();
  expect(phone.asked).not.toContain(SNOW);
  await phone.saves.removeTour('ridge');
  expect(phone.disk.content.has(blobOf(SNOW))).toBe(true);
  await phone.saves.clearAutomatic();
  expectTidy(phone);
  expect(phone.store.copies.index.totalBytes()).toBe(0);
});

test('whenever a save is removed, another one that shares its files ends whole', async () => {
  // Each round removes the ridge one turn later in the other's download. isRunning is read before
  // the removal, so the last round is the one in which the download had already ended, and that
  // case is checked too.
  for (let moment = 0, isRunning = true; isRunning; moment++) {
    const phone = await withRidge();
    phone.saves.keepTour(tour('other', 'Other', 11.051), '', 'other.tour', { pin: true });
    await phone.started();
    await turns(moment);
    isRunning = phone.saves.job !== null;
    await phone.saves.removeTour('ridge');
    await phone.pass();
    expect(phone.manifest('other')?.complete, `at moment ${moment}`).toBe(true);
    expectTidy(phone);
  }
});

test('a save that is removed while it downloads leaves nothing behind', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true });
  await phone.started();
  await phone.saves.removeTour('ridge');
  await phone.pass();
  expect(phone.manifest('ridge')).toBeUndefined();
  expectTidy(phone);
});

test('a file that is gone from the phone is fetched again', async () => {
  const phone = await withRidge();
  // The index still names the file that is gone from the disk. A refresh that asked just the index
  // would find nothing to do, so a copy that cannot be read has to count as not saved.
  phone.disk.content.delete(blobOf(SNOW));
  phone.around.isOnline = false;
  await expect(phone.store.fetch(SNOW)).rejects.toThrow();
  phone.around.isOnline = true;
  phone.saves.refreshStale({ all: true });
  await phone.pass();
  expect(phone.asked).toContain(SNOW);
  expect(phone.disk.content.has(blobOf(SNOW))).toBe(true);
});

test('asks once before it uses mobile data, and waits without a good link', async () => {
  const phone = await fakeSaves();
  phone.around.connection = { type: 'cellular', metered: false };
  phone.saves.keepTour(tour('opened', 'Opened'), '', 'opened.tour');
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
  await phone.pass(30_000);
  // Two tours wait, and the question comes for the one that the person saved by hand. Half a
  // minute goes by without a second question.
  expect(phone.questions).toEqual(['Ridge']);
  expect(phone.manifest('ridge')).toMatchObject({ pin: true, complete: false });
  expect(phone.saves.downloads().isBlocked).toBe(true);
  phone.saves.downloadNow('ridge');
  await phone.pass();
  expect(phone.manifest('ridge')?.complete).toBe(true);
  expect(phone.manifest('opened')?.complete).toBe(false);

  phone.around.connection = { type: 'wifi', metered: false };
  // Wi-Fi alone is not enough: on a link this slow, the rest of the queue stays where it is.
  phone.around.effectiveType = '2g';
  phone.asked.length = 0;
  await phone.pass(35_000);
  // Only now and then a look whether the link is better.
  expect(phone.asked).toEqual(['/data/current.json']);
  phone.around.effectiveType = null;
  await phone.pass(10_000);
  expect(phone.manifest('opened')?.complete).toBe(true);
});

test('whoever saves or keeps a tour whose copy is coming is asked about mobile data, too', async () => {
  const cellular = { type: 'cellular', metered: false } as const;
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.started();
  // The copy is already coming as a merely opened tour when the person saves it by hand. The
  // running job has to take this over, or it would stop on mobile data without a question.
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
  phone.around.connection = cellular;
  phone.saves.keepTour(tour('other', 'Other', 11.06), '', 'other.tour');
  await phone.pass();
  expect(phone.questions).toEqual(['Ridge']);
  phone.saves.setTourPin('other', true);
  await phone.pass();
  expect(phone.questions).toEqual(['Ridge', 'Other']);

  // Nobody is asked anew at each start.
  const next = await fakeSaves(fakeSite(), phone.disk.content);
  next.around.connection = cellular;
  next.saves.online();
  await next.pass(10_000);
  expect(next.questions).toEqual([]);
  expect(next.toasts.sort()).toEqual([
    '"Other" will download on your next Wi-Fi',
    '"Ridge" will download on your next Wi-Fi',
  ]);
});

test('a download stops when the phone leaves its Wi-Fi, and goes on from there', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.started();
  phone.around.connection = { type: 'cellular', metered: false };
  await phone.pass();
  expect([phone.saves.job, phone.saves.downloads().isBlocked]).toEqual([null, true]);
  phone.around.connection = { type: 'wifi', metered: false };
  await phone.pass(6000);
  expect(phone.manifest('ridge')?.complete).toBe(true);
});

test('a download outlives a link that falls silent', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour');
  await phone.started();
  // The phone still believes it has its Wi-Fi, but no answers come. After ten seconds the job must
  // still be there, so that it can go on when the link speaks again.
  phone.around.isSilent = true;
  await phone.pass(10_000);
  phone.around.isSilent = false;
  expect(phone.saves.job).not.toBeNull();
  await phone.pass(30_000);
  await phone.pass();
  expect(phone.saves.job).toBeNull();
  phone.saves.refreshStale();
  await phone.pass();
  expect(phone.manifest('ridge')?.complete).toBe(true);
});

test('a link that dies for a moment, at any request of a save, only delays it', async () => {
  for (let first = 0, isCut = true; isCut; first++) {
    const site = fakeSite();
    const phone = await fakeSaves(site);
    const { get } = site;
    let cutAtMs = Number.POSITIVE_INFINITY;
    site.get = (path) => {
      const now = phone.runtime.nowMs();
      // Fixes the moment of the cut at the first request beyond "first". Later requests have a
      // later time, so Math.min leaves it as it is. For the next 3,000 ms requests fail, then the
      // site answers again.
      if (phone.asked.length > first) cutAtMs = Math.min(cutAtMs, now);
      if (now >= cutAtMs && now - cutAtMs < 3000) throw new TypeError('Failed to fetch');
      return get.call(site, path);
    };
    phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
    for (let tries = 0; tries < 50 && !phone.manifest('ridge')?.complete; tries++) {
      await phone.pass(5000);
    }
    // The moment stays infinite when the save needs no more than "first" requests. That round ran
    // without a cut, and there is no later request left to try.
    isCut = Number.isFinite(cutAtMs);
    // Word of a poor link may come or not, depending on where the cut falls. Apart from that the
    // person sees the start and the success, and no failure in between.
    const said = phone.toasts.filter((text) => !text.startsWith('Poor connection'));
    expect(said, `from request ${first} on`).toEqual([
      'Saving "Ridge" for offline',
      'Saved for offline: Ridge (1 KB)',
    ]);
  }
});

test('a full phone keeps what it had, and the person is told', async () => {
  const phone = await withRidge();
  const { write } = phone.disk;
  let room = 3;
  // The file is written before the error is thrown, as on a phone that fails at the last moment.
  // Three writes pass, with room at 3, 2 and 1; from the fourth on, something lies on the disk
  // though the write has failed, and it has to be cleared away.
  phone.disk.write = async (...file) => {
    await write(...file);
    if (room-- <= 0) throw new Error('no space left');
  };
  phone.saves.keepTour(tour('other', 'Other', 11.06), '', '', { pin: true, manual: true });
  await phone.pass();
  expect(phone.toasts.at(-1)).toMatch(/^Could not save for offline: Other\./);
  expectTidy(phone);
  phone.disk.write = write;
  const next = await fakeSaves(fakeSite(), phone.disk.content);
  expect(next.manifest('ridge')?.complete).toBe(true);
  expect(next.manifest('other')?.complete).toBe(false);
});

test('what is told of a save while the phone is full is written once there is room', async () => {
  const phone = await withRidge();
  phone.disk.isFull = true;
  phone.saves.keepTour(RIDGE, 'with notes', 'ridge.tour', { pin: true });
  phone.saves.keepTour(tour('other', 'Other', 11.06), '', 'other.tour', { pin: true });
  await phone.pass();
  phone.disk.isFull = false;
  // While the phone was full, the changes lived in memory alone. The second phone knows just the
  // disk, so it proves that they were written afterwards and not lost with the failed attempt.
  await phone.store.copies.flushJournal();
  const next = await fakeSaves(fakeSite(), phone.disk.content);
  expect(next.manifest('ridge')?.tour).toBe('with notes');
  expect(next.manifest('other')?.pin).toBe(true);
});

test('waits for the map to start', async () => {
  const phone = await fakeSaves();
  const { roots } = phone.around;
  // Without roots nobody can tell which files the map reads. The save has to wait for them, and
  // must not end as a complete one with nothing in it.
  phone.around.roots = {};
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true });
  await phone.pass();
  phone.around.roots = roots;
  await phone.pass(6000);
  expect(phone.manifest('ridge')?.complete).toBe(true);
});

/**
 * Some of these return a promise and some do not, and the test awaits none of them: a way is set
 * going, and the disk dies somewhere within it.
 */
const WAYS: Readonly<Record<string, (phone: FakeSaves) => unknown>> = {
  'saving another tour': ({ saves }) =>
    saves.keepTour(tour('other', 'Other', 11.051), '', 'other.tour', { pin: true }),
  'saving it along other lines': ({ saves }) =>
    saves.keepTour(tour('ridge', 'Ridge', 11.06), '', 'ridge.tour', { pin: true }),
  'refreshing it': ({ saves }) => saves.refreshStale({ all: true }),
  'removing another': ({ saves }) => saves.removeTour('second'),
};

test.each(Object.keys(WAYS))(
  'killed at any change while %s: the kept tour stays whole',
  async (way) => {
    const site = fakeSite();
    const before = await withRidge(site);
    before.saves.keepTour(tour('second', 'Second', 11.052), '', 'second.tour', { pin: true });
    await before.pass();
    for (const [path, body] of fakeForecast('2027-01-20', '2027012012', 'newer snow'))
      site.set(path, body);

    let isKilled = true;
    // The disk takes one change more in each round before it dies. The first round that ends alive
    // has seen the way through to its end, so every point between two changes has been tried.
    for (let changes = 1; isKilled; changes++) {
      // Each round gets its own copy of the content, so that it starts from the two whole saves
      // and not from the wreck of the round before.
      const phone = await fakeSaves(site, new Map(before.disk.content));
      phone.disk.killAfter(changes);
      WAYS[way](phone);
      await phone.pass();
      isKilled = phone.disk.isKilled;

      const next = await fakeSaves(site, phone.disk.content);
      expect(next.manifest('ridge')).toMatchObject({ name: 'Ridge', pin: true });
      for (const { entries, complete, id } of next.store.copies.index.tours.values()) {
        for (const [key, blob, bytes, , mut] of entries) {
          // Reading fails the test if an entry names a file that is not on the disk, whichever
          // save it belongs to. The length of the text can stand for its bytes because one
          // character takes one byte here.
          const body = await next.disk.read(`offline/${blob}`, { text: true });
          // Another save may have brought a newer text of a file that changes: whole it is all the same.
          if (mut) expect(() => JSON.parse(body), `${key} after ${changes} changes`).not.toThrow();
          else expect(body.length, `${key} after ${changes} changes`).toBe(bytes);
        }
        // A save may be incomplete after the kill, but one that calls itself complete must name at
        // least the five files of a whole map: 2 of the index, 1 of terrain, 2 of the forecast.
        if (complete) expect(entries.length, id).toBeGreaterThanOrEqual(5);
      }
    }
  },
);

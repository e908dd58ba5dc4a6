import { expect, test } from 'vitest';
import { createFakeFiles } from '../index/fake-files.ts';
import { blobPath } from '../index/keys.ts';
import { type FakeSaves, type FakeSite, fakeSaves, fakeSite, SITE, tour } from './fake-saves.ts';

const HOUR_MS = 3_600_000;
const RIDGE = tour('ridge', 'Ridge');
const SNOW = '/data/fine/cells/E0110_N0470.nq.gz';
const HEIGHTS = '/terrain/fine/E0110_N0470.nq.gz';

/** A phone on which the ridge is kept. */
async function withRidge(site: FakeSite = fakeSite()): Promise<FakeSaves> {
  const phone = await fakeSaves(site);
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
  await phone.settle();
  phone.asked.length = 0;
  phone.toasts.length = 0;
  return phone;
}

const paths = ({ manifest }: FakeSaves, id: string) =>
  manifest(id)?.entries.map(([key]) => key.slice(1));

test('a saved tour is kept with all files that the map reads there', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, 'the text', 'ridge.tour', { pin: true, manual: true });
  await phone.settle();
  expect(phone.toasts).toEqual(['Saved for offline: Ridge (1 KB)']);
  expect(phone.manifest('ridge')).toMatchObject({
    name: 'Ridge',
    tour: 'the text',
    pin: true,
    complete: true,
    today: '2027-01-20',
    counts: { index: 2, terrain: 1, forecast: 2 },
  });
  expect(paths(phone, 'ridge')).toEqual(expect.arrayContaining([SNOW, HEIGHTS]));
  expect(phone.files.content.get(blobPath(`~${SNOW}`))).toEqual(new TextEncoder().encode('snow'));
});

test('opening a fresh save fetches nothing, an old one only what changes', async () => {
  const phone = await withRidge();
  phone.saves.keepTour(tour('ridge', 'Ridge again'), '', 'ridge.tour');
  await phone.settle();
  expect(phone.asked).toEqual([]);
  expect(phone.manifest('ridge')).toMatchObject({ name: 'Ridge again', pin: true });

  await phone.runtime.advance(3 * HOUR_MS);
  expect(phone.saves.refreshStale()).toBe(1);
  expect(phone.saves.refreshStale()).toBe(0);
  await phone.settle();
  expect(phone.asked).not.toContain(SNOW);
  expect(phone.asked).toContain('/data/current.json');
  expect(phone.manifest('ridge')).toMatchObject({ complete: true, n: 1 });
});

test('plans from today’s index, not from the copy on the phone', async () => {
  const site = fakeSite();
  const phone = await withRidge(site);
  const dates = { '2027-01-21': { dezorozer_30m: { path: 'new' } } };
  site.set(`${SITE}/data/current.json`, JSON.stringify({ today: '2027-01-21', dates }));
  site.set(`${SITE}/data/new/index.json`, JSON.stringify({ cells: ['E0110_N0470'] }));
  site.set(`${SITE}/data/new/cells/E0110_N0470.nq.gz`, 'new snow');
  phone.saves.refreshStale({ all: true });
  await phone.settle();
  expect(paths(phone, 'ridge')).toContain('/data/new/cells/E0110_N0470.nq.gz');
  expect(paths(phone, 'ridge')).not.toContain(SNOW);
  expect(phone.files.content.has(blobPath(`~${SNOW}`))).toBe(false);
});

test.each([
  ['the list of heights fails', '/terrain/index.json', 503, false],
  ['the forecast fails', '/data/current.json', 500, false],
  ['a file that changes is not published any more', '/data/current.json', 404, true],
])('a refresh while %s takes nothing away', async (_, path, status, isComplete) => {
  const site = fakeSite();
  const phone = await withRidge(site);
  site.set(SITE + path, status);
  phone.saves.refreshStale({ all: true });
  await phone.settle();
  expect(paths(phone, 'ridge')).toEqual(expect.arrayContaining([path, SNOW, HEIGHTS]));
  expect(phone.manifest('ridge')?.complete).toBe(isComplete);
});

test('a first save with a list that fails is not called complete', async () => {
  const site = fakeSite().set(`${SITE}/terrain/index.json`, 503);
  const phone = await fakeSaves(site);
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true });
  await phone.settle();
  expect(phone.manifest('ridge')?.complete).toBe(false);
  expect(phone.toasts[0]).toMatch(/^Saved for offline in part: Ridge \(\d files could not be read/);
});

test('what is told of a save while it downloads is not lost', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, 'first', 'ridge.tour');
  await Promise.resolve();
  expect(phone.saves.job?.id).toBe('ridge');
  phone.saves.keepTour(tour('ridge', 'Named'), 'second', 'ridge.tour', { pin: true });
  await phone.settle();
  expect(phone.manifest('ridge')).toMatchObject({ name: 'Named', tour: 'second', pin: true });

  phone.saves.keepTour(tour('ridge', 'Moved', 11.06), 'third', 'ridge.tour');
  await Promise.resolve();
  phone.saves.keepTour(tour('ridge', 'Moved on', 11.07), 'fourth', 'ridge.tour');
  await phone.settle();
  expect(phone.manifest('ridge')).toMatchObject({ tour: 'fourth', pin: true, complete: true });
  expect(phone.manifest('ridge')?.bbox?.[0]).toBeGreaterThan(11.05);
});

test('a save that does not fit becomes an automatic one, and the person is told', async () => {
  const phone = await fakeSaves();
  phone.phone.limit = 100;
  phone.saves.keepArea([11.05, 47.05], 500, 'Hut, 500 m');
  await phone.settle();
  expect(phone.saves.job).toBeNull();
  expect([...phone.env.store.index.tours.values()]).toMatchObject([{ pin: false, complete: true }]);
  expect(phone.toasts).toEqual([expect.stringContaining('Does not fit in offline limit')]);
  // Its size is known by now.
  const [id] = phone.env.store.index.tours.keys();
  expect(phone.saves.setTourPin(id, true).ok).toBe(false);
});

test('files are shared between saves, and go with the last of them', async () => {
  const phone = await withRidge();
  phone.saves.keepTour(tour('other', 'Other', 11.051), '', 'other.tour');
  await phone.settle();
  expect(phone.asked).not.toContain(SNOW);
  await phone.saves.removeTour('ridge');
  expect(phone.files.content.has(blobPath(`~${SNOW}`))).toBe(true);
  await phone.saves.clearAutomatic();
  expect([...phone.files.content.keys()]).toEqual([]);
});

test('a save that is removed while it downloads leaves nothing behind', async () => {
  const phone = await fakeSaves();
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true });
  for (let turn = 0; turn < 30; turn++) await Promise.resolve();
  expect(phone.saves.job).not.toBeNull();
  await phone.saves.removeTour('ridge');
  await phone.settle();
  expect(phone.manifest('ridge')).toBeUndefined();
  expect([...phone.files.content.keys()]).toEqual([]);
});

test('a file that could not be read is fetched again', async () => {
  const phone = await withRidge();
  phone.phone.unreadable.add(`~${SNOW}`);
  phone.saves.refreshStale({ all: true });
  await phone.settle();
  expect(phone.asked).toContain(SNOW);
  expect(phone.phone.unreadable.size).toBe(0);
});

test('asks once before it uses mobile data, and waits without a good link', async () => {
  const phone = await fakeSaves();
  phone.phone.connection = { type: 'cellular', metered: false };
  phone.saves.keepTour(tour('opened', 'Opened'), '', 'opened.tour');
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true, manual: true });
  await phone.settle(30_000);
  expect(phone.questions).toEqual(['Ridge']);
  expect(phone.manifest('ridge')).toMatchObject({ pin: true, complete: false });
  expect(phone.saves.isBlocked).toBe(true);
  phone.saves.downloadNow('ridge');
  await phone.settle();
  expect(phone.manifest('ridge')?.complete).toBe(true);
  expect(phone.manifest('opened')).toBeUndefined();

  phone.phone.connection = { type: 'wifi', metered: false };
  phone.phone.linkPoor = true;
  phone.asked.length = 0;
  await phone.settle(20_000);
  // Only now and then a look whether the link is better.
  expect(phone.asked).toEqual(['/data/current.json']);
  phone.phone.linkPoor = false;
  await phone.settle(10_000);
  expect(phone.manifest('opened')?.complete).toBe(true);
});

test('waits for the map to start', async () => {
  const phone = await fakeSaves();
  const { roots } = phone.phone;
  phone.phone.roots = {};
  phone.saves.keepTour(RIDGE, '', 'ridge.tour', { pin: true });
  await phone.settle();
  phone.phone.roots = roots;
  await phone.settle(6000);
  expect(phone.manifest('ridge')?.complete).toBe(true);
});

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
    await before.settle();
    const now = before.runtime.nowMs();
    const dates = { '2027-01-20': { dezorozer_30m: { path: 'new' } } };
    site.set(`${SITE}/data/current.json`, JSON.stringify({ today: '2027-01-20', dates }));
    site.set(`${SITE}/data/new/index.json`, JSON.stringify({ cells: ['E0110_N0470'] }));
    site.set(`${SITE}/data/new/cells/E0110_N0470.nq.gz`, 'newer snow');

    let isKilled = true;
    for (let changes = 1; isKilled; changes++) {
      const phone = await fakeSaves(site, createFakeFiles(new Map(before.files.content)), now);
      phone.files.killAfter(changes);
      WAYS[way](phone);
      await phone.settle();
      isKilled = phone.files.isKilled;

      const next = await fakeSaves(site, createFakeFiles(phone.files.content), now);
      expect(next.manifest('ridge')).toMatchObject({ name: 'Ridge', pin: true });
      for (const { entries, complete, id } of next.env.store.index.tours.values()) {
        for (const [key, blob, bytes, , mut] of entries) {
          const body = await next.files.read(blob, { text: true });
          // Another save may have brought a newer text of a file that changes: whole it is all the same.
          if (mut) expect(() => JSON.parse(body), `${key} after ${changes} changes`).not.toThrow();
          else expect(body.length, `${key} after ${changes} changes`).toBe(bytes);
        }
        if (complete) expect(entries.length, id).toBeGreaterThanOrEqual(5);
      }
    }
  },
);

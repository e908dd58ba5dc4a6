/*
 * Tests the store of copies on a fake disk that can be full, be killed after a number of changes,
 * or refuse to read. The usual course is to start, change something, and start again from the same
 * disk content, since that content is all that passes from one start to the next. Writing goes on
 * in the background, so a test waits with `settle` for the files and with `flushJournal` for their
 * names before it looks. Sizes are tiny on purpose: limits are given in bytes and can be checked
 * by counting letters.
 */
import { afterEach, expect, test } from 'vitest';
import { GB, MB } from '../../index/budget.ts';
import type { FakeFiles } from '../../index/fake-files.ts';
import { blobPath } from '../../index/keys.ts';
import { writeSave } from '../../index/named-files.ts';
import type { CacheVerdict, ManifestRow, OfflineManifest } from '../../records.ts';
import { type FakeStoreEnv, fakeStoreEnv, settle } from '../fake-store-env.ts';
import { type Copies, createCopies } from './copies.ts';

const FIXED: CacheVerdict = { cache: true, mut: false, kind: 'terrain' };
const CHANGING: CacheVerdict = { ...FIXED, mut: true };

afterEach(() => {
  globalThis.phoneShell = undefined;
});

const bytes = (text: string) => new TextEncoder().encode(text);
/**
 * Null when there is no copy of just this version. With true instead of false, `find` would also
 * accept a copy whose `v` differs.
 */
const text = async (copies: Copies, url: string) => {
  const copy = copies.find(url, false);
  return copy && new TextDecoder().decode(await copies.read(copy.entry));
};

/**
 * The disk content is handed on as the same map, not copied, so what one start writes or removes
 * is there or gone for the next. An `env` that is given takes the place of `content`.
 */
async function start(content?: FakeFiles['content'], env: FakeStoreEnv = fakeStoreEnv(content)) {
  const copies = createCopies(env);
  await copies.reload();
  return { env, copies };
}

/**
 * `queueWrite` only puts the answer in line; the file and its entry in the index are there after
 * the wait.
 */
async function keep(copies: Copies, url: string, body: string, verdict = FIXED) {
  copies.queueWrite(url, bytes(body), { 'Content-Type': 'text/plain' }, verdict);
  await settle();
}

function save(id: string, files: Readonly<Record<string, string>>, pin: boolean): OfflineManifest {
  // The length of the text stands for the size in bytes, which holds for the plain ASCII bodies
  // used here.
  const entries = Object.entries(files).map(
    ([key, body]): ManifestRow => [key, blobPath(key), body.length, null, 1, null],
  );
  const told: Partial<OfflineManifest> = { v: 3, id, pin, name: id, savedAt: 1, usedAt: 1, n: 1 };
  return { ...told, entries } as OfflineManifest;
}

/** A phone with one kept tour, one that was opened, and a file that both share. */
function phoneWithTours(): FakeFiles['content'] {
  // The kept tour holds 3 + 7 = 10 bytes. The opened one adds only 'far', as the 7 bytes of
  // '~/terrain/1' are shared, which makes 13 in all. The limits in the tests below are chosen
  // around these two sums.
  const files = { '~/data/current.json': 'old', '~/terrain/1': 'heights' };
  const opened = { '~/terrain/1': 'heights', '~/terrain/2': 'far' };
  return new Map([
    ['offline/tours/kept.json', JSON.stringify(save('kept', files, true))],
    ['offline/tours/opened.json', JSON.stringify(save('opened', opened, false))],
    ...Object.entries({ ...files, ...opened }).map(
      ([key, body]) => [`offline/${blobPath(key)}`, body] as const,
    ),
  ]);
}

test('an answer is kept as it passes by, and found again by the next start', async () => {
  const { env, copies } = await start();
  await keep(copies, '/terrain/cell.bin', 'heights');
  await copies.flushJournal();
  const next = await start(env.disk.content);
  expect(await text(next.copies, '/terrain/cell.bin?x=1')).toBe('heights');
  // `v` tells that the file has other content.
  expect(await text(next.copies, '/terrain/cell.bin?v=1')).toBeNull();
  expect(next.copies.find('/terrain/cell.bin?v=1', true)).not.toBeNull();
});

test('a torn line of the journal spoils no other', async () => {
  const { env, copies } = await start();
  await keep(copies, '/a.bin', 'a');
  await copies.flushJournal();
  await keep(copies, '/b.bin', 'b');
  // The app dies while the line for '/b.bin' is being written, so the journal may end in half a
  // line.
  env.disk.killAfter(1);
  void copies.flushJournal();
  await settle();
  const second = await start(env.disk.content);
  await keep(second.copies, '/c.bin', 'c');
  await second.copies.flushJournal();
  const third = await start(env.disk.content);
  // The line for '/c.bin' was added after the torn one. Had it been joined to that rest, it would
  // be unreadable too, and '/c.bin' would be lost along with '/b.bin'.
  expect([...third.copies.index.loose.keys()]).toEqual(['~/a.bin', '~/c.bin']);
});

test('a long journal becomes a list', async () => {
  const { env, copies } = await start();
  await keep(copies, '/a.bin', 'a');
  await copies.flushJournal();
  const journal = 'offline/auto/journal.ndjson';
  const line = String(env.disk.content.get(journal));
  // Two hundred lines that name one copy are worth folding into a list. The last start then has
  // only that list to read, and must still find the copy.
  env.disk.content.set(journal, line.repeat(200));
  const next = await start(env.disk.content);
  expect(env.disk.content.has(journal)).toBe(false);
  expect(next.copies.index.loose.size).toBe(1);
  expect((await start(env.disk.content)).copies.index.loose.size).toBe(1);
});

test('an app that is killed after any change has all kept files, and names none that is gone', async () => {
  // Each round lets the app live one change longer, so every step of the work is once the last.
  // The loop ends with the first round in which the work is through before the kill.
  for (let changes = 1; ; changes++) {
    const { env, copies } = await start(phoneWithTours());
    env.disk.killAfter(changes);
    const current = copies.find('/data/current.json', false);
    if (!current) throw new Error('the kept file is missing');
    const work = (async () => {
      await keep(copies, '/terrain/3.bin', 'near');
      await copies.change(current, bytes('newer'), 'application/json');
      // By now the kept files hold 5 + 7 = 12 bytes, so 14 is allowed, but 'far' and 'near' bring
      // the sum to 19. The opened tour has to go, which puts removals among the changes that can
      // be cut off.
      await copies.setLimit(14);
      await copies.compactAuto();
      await keep(copies, '/terrain/4.bin', 'next');
      await copies.flushJournal();
    })();
    // On a killed disk the work may never end, so the wait is bounded by a few turns.
    await Promise.race([work, settle().then(settle).then(settle)]);

    const next = await start(env.disk.content);
    expect(next.env.notes, `killed after ${changes}`).toEqual([]);
    expect(['old', 'newer']).toContain(await text(next.copies, '/data/current.json'));
    expect(await text(next.copies, '/terrain/1')).toBe('heights');
    // Reading fails if a named file is gone. A size may differ from the index in one way only: the
    // file was renewed to 'newer', 5 bytes, and the app died before its save was written again.
    for (const { blob, bytes: size } of next.copies.index.map.values()) {
      const whole = await next.env.files.read(blob, { text: true });
      expect([size, 'newer'.length]).toContain(whole.length);
    }
    if (!env.disk.isKilled) {
      expect(next.copies.index.tours.size).toBe(1);
      return;
    }
  }
});

test('a phone that was full for a while loses no copy that it had room for', async () => {
  const { env, copies } = await start();
  await keep(copies, '/a.bin', 'a');
  env.disk.isFull = true;
  // This flush can't write the line for '/a.bin'. The line has to wait for the later flush, or the
  // next start would not know a file that is on the disk.
  await copies.flushJournal();
  await keep(copies, '/b.bin', 'b');
  expect(copies.index.has('~/b.bin')).toBe(false);
  // Looks into the folder of the blobs, 'offline/b/'. Only the one of '/a.bin' may be there: the
  // refused write must leave no rest behind.
  expect([...env.disk.content.keys()].filter((path) => path.includes('/b/'))).toHaveLength(1);
  env.disk.isFull = false;
  await keep(copies, '/c.bin', 'c');
  await copies.flushJournal();
  const next = await start(env.disk.content);
  expect([...next.copies.index.loose.keys()]).toEqual(['~/a.bin', '~/c.bin']);
});

test('what was opened once makes room, and what is kept stays', async () => {
  const { env, copies } = await start(phoneWithTours());
  expect(await copies.setLimit(0)).toEqual({ ok: false, message: 'Invalid limit' });
  // Kept are 10 bytes, so 9 is refused; the message rounds them up to a whole MB. A limit of 10.2
  // is cut to 10 and just fits.
  expect(await copies.setLimit(9)).toEqual({
    ok: false,
    message: 'Limit cannot be below kept data (1 MB)',
  });
  expect(await copies.setLimit(10.2)).toEqual({ ok: true, limit: 10 });
  expect([...copies.index.tours.keys()]).toEqual(['kept']);
  // The opened tour used this file as well, but the kept one still refers to it. Only
  // '~/terrain/2', which nobody else names, is removed.
  expect(env.disk.content.has(`offline/${blobPath('~/terrain/1')}`)).toBe(true);
  expect(env.disk.content.has(`offline/${blobPath('~/terrain/2')}`)).toBe(false);
});

test('a full phone keeps only what was asked for', async () => {
  const env = fakeStoreEnv(phoneWithTours(), { phone: { storage: { free: 0, total: 2 ** 36 } } });
  const { copies } = await start(undefined, env);
  // The phone tells its free space only after the start, so the wait comes before the copy that is
  // to be turned away.
  await settle();
  await keep(copies, '/terrain/3.bin', 'near');
  expect([...copies.index.tours.keys()]).toEqual(['kept']);
  expect(copies.index.loose.size).toBe(0);
});

test('what the map needs to open stays also beside more saved tours than the phone has room for', async () => {
  // Only the list claims 40 MB; no such file is on the disk. The sum of the kept sizes comes from
  // the lists, so that is enough.
  const kept = save('kept', { '~/terrain/1': 'h'.repeat(40 * MB) }, true);
  const content = new Map([['offline/tours/kept.json', JSON.stringify(kept)]]);
  const storage = { free: 300 * MB, total: 128 * GB };
  const { copies } = await start(undefined, fakeStoreEnv(content, { phone: { storage } }));
  await settle();
  await keep(copies, '/terrain/cell.bin', 'heights');
  expect(copies.index.has('~/terrain/cell.bin')).toBe(true);
});

test('a full phone loses nothing when a kept list turns out to be unchanged', async () => {
  const env = fakeStoreEnv(phoneWithTours(), { phone: { storage: { free: 0, total: 2 ** 36 } } });
  const { copies } = await start(undefined, env);
  env.disk.isFull = true;
  // Confirming brings no new content, so it needs no room. Nothing may be given up for it, not
  // even the tour that was merely opened.
  copies.confirm(copies.find('/data/current.json', false)!);
  await copies.flushJournal();
  expect([...copies.index.tours.keys()]).toEqual(['kept', 'opened']);
});

test('a full phone that makes room counts on no file that is gone', async () => {
  const { env, copies } = await start();
  await keep(copies, '/a.bin', 'heights');
  await copies.flushJournal();
  const { disk } = env;
  const { remove } = disk;
  disk.isFull = true;
  // The disk takes writes again only once a blob is gone. So the list can't be shortened before
  // the file is removed, and must be put right afterwards, or it would name a file that no longer
  // exists.
  disk.remove = async (path) => {
    await remove(path);
    if (path.includes('/b/')) disk.isFull = false;
  };
  await copies.setLimit(1);
  const next = await start(disk.content);
  expect(next.copies.index.has('~/a.bin')).toBe(false);
});

test('a list of copies that the full phone refuses is written once there is room', async () => {
  const { env, copies } = await start();
  await keep(copies, '/a.bin', 'a');
  await copies.flushJournal();
  env.disk.isFull = true;
  // The copy leaves the index in memory only; the journal on the disk still names it. Until the
  // new list is written, a start would bring the name back, so the flush after the refusal has to
  // try the list again.
  copies.index.dropLoose('~/a.bin');
  await expect(copies.compactAuto()).rejects.toThrow('no space left');
  env.disk.isFull = false;
  await copies.flushJournal();
  expect((await start(env.disk.content)).copies.index.has('~/a.bin')).toBe(false);
});

test('a save that a full phone is refusing is written as the app is left, whenever there is room again', async () => {
  // How many promise steps a refused write takes is not fixed. Room therefore comes back after 0,
  // 1, 2 and up to 59 steps, so that it meets the refusal at its different stages.
  for (let turns = 0; turns < 60; turns++) {
    const { env, copies } = await start();
    copies.index.put(save('kept', {}, true));
    env.disk.isFull = true;
    // In some rounds this write is refused for good; the catch keeps that from failing the test,
    // as only the flush below has to succeed.
    void copies.writeSave('kept').catch(() => {});
    for (let turn = 0; turn < turns; turn++) await Promise.resolve();
    env.disk.isFull = false;
    await copies.flushJournal();
    expect([...env.disk.content.keys()], `after ${turns}`).toContain('offline/tours/kept.json');
  }
});

test('what is kept already does not lower the limit', async () => {
  const storage = { free: 2.5 * GB, total: 128 * GB };
  const { copies } = await start(undefined, fakeStoreEnv(phoneWithTours(), { phone: { storage } }));
  await settle();
  // Of the 2.5 GB free, 1 GB is left to the phone. The copies already held come on top, because
  // the free space has been reduced by them before.
  expect(copies.limit()).toBe(1.5 * GB + copies.index.totalBytes());
});

test.each([
  [700, true],
  [300, false],
])('with %d MB free there is room for a map: %s', async (freeMb, hasRoom) => {
  const storage = { free: freeMb * MB, total: 128 * GB };
  const { copies } = await start(undefined, fakeStoreEnv(undefined, { phone: { storage } }));
  await settle();
  expect([copies.hasMapRoom(), copies.room() > 0]).toEqual([hasRoom, hasRoom]);
  // The little that it reads of the map stays all the same.
  await keep(copies, '/terrain/cell.bin', 'heights');
  expect(copies.index.loose.size).toBe(1);
});

test('copies stay while it is open whether a download fits', async () => {
  const { copies } = await start(phoneWithTours());
  const resume = copies.pause();
  // The tours hold 13 bytes, so the first 'heights' fills the 20 exactly and the second makes 27.
  // While paused, both stay; the next write after `resume` makes room again.
  await copies.setLimit(20);
  await keep(copies, '/a.bin', 'heights');
  await keep(copies, '/b.bin', 'heights');
  expect(copies.index.loose.size).toBe(2);
  resume();
  await keep(copies, '/c.bin', 'heights');
  expect(copies.index.loose.size).toBeLessThan(2);
});

test('answers wait in line up to 32 MB, and a newer one takes the place of its elder', async () => {
  const { copies } = await start();
  const big = new Uint8Array(8 * MB);
  // Four answers of 8 MB fill the 32 MB. The second 'a' replaces the first and adds nothing, while
  // 'e' would make it 40 MB.
  for (const name of ['a', 'b', 'c', 'd', 'a', 'e'])
    copies.queueWrite(`/${name}`, big, {}, CHANGING);
  copies.queueWrite('/too-big', new Uint8Array(8 * MB + 1), {}, FIXED);
  expect(copies.stats).toMatchObject({ writeQueued: 4, writeDropped: 1 });
  await copies.clear(); // or all of it is written beside the next test
});

test('a missing file ends fast reading only when it is there after all', async () => {
  const { env, copies } = await start(phoneWithTours());
  // Reads over the bridge are known by their `encoding` option, so this count stays the same as
  // long as files are read the fast way.
  const slowReads = () => env.shell.calls.filter(([, options]) => 'encoding' in options).length;
  const gone = { blob: 'b/00/gone', bytes: 1, ct: null, mut: false, hdr: null };
  // The slow way doesn't find this file either, so the fast way is not to blame and stays in use
  // for the next read.
  await expect(copies.read(gone)).rejects.toThrow('does not exist');
  const before = slowReads();
  await text(copies, '/terrain/1');
  expect(slowReads()).toBe(before);
  env.files.readFast = async () => Promise.reject(new Error('HTTP 403'));
  await text(copies, '/terrain/1');
  await text(copies, '/terrain/1');
  // One note for two reads: the first failed the fast way, found the file over the bridge and gave
  // up fast reading; the second went over the bridge directly.
  expect(env.notes).toEqual([
    'fast file read unavailable (Error: HTTP 403); reading over the bridge',
  ]);
});

test('a copy that a download counts on makes room once the download lets it go', async () => {
  const { env, copies } = await start(phoneWithTours());
  const blob = blobPath('~/terrain/2');
  const release = copies.safe.hold(blob);
  await copies.setLimit(10);
  // The opened tour is dropped for the limit of 10, and the index no longer counts the file. The
  // hold only delays its removal from the disk until `release`.
  expect(copies.index.refs.has(blob)).toBe(false);
  expect(env.disk.content.has(`offline/${blob}`)).toBe(true);
  release();
  await settle();
  expect(env.disk.content.has(`offline/${blob}`)).toBe(false);
});

test('a file that has grown since a save was written counts with what it holds', async () => {
  const content = phoneWithTours();
  content.set(`offline/${blobPath('~/data/current.json')}`, 'much newer');
  const { copies } = await start(content);
  const before = copies.index.totalBytes();
  // Reading is what finds out the true size: 10 bytes where the save says 3. The total grows by 7,
  // and the kept data comes to 10 + 7 = 17.
  await text(copies, '/data/current.json');
  expect(copies.index.totalBytes() - before).toBe('much newer'.length - 'old'.length);
  expect(copies.index.keptBytes()).toBe('much newer'.length + 'heights'.length);
});

test('a save is written once for all of its files that a start has renewed', async () => {
  const { env, copies } = await start(phoneWithTours());
  const before = env.disk.changes;
  for (const name of ['/data/current.json', '/terrain/1']) {
    const copy = copies.find(name, false);
    if (copy) await copies.change(copy, bytes('newer'), 'application/json');
  }
  // Two files in two steps each. The saves are not among them yet; they wait on the runtime's
  // clock, so that several renewed files cost one write for each save.
  expect(env.disk.changes - before).toBe(4);
  await env.runtime.advance(60_000);
  await settle();
  // The two saves, each in two steps.
  expect(env.disk.changes - before).toBe(8);
  const next = await start(env.disk.content);
  expect(next.copies.index.tours.get('kept')?.bytes).toBe(2 * 'newer'.length);
});

test('the next start clears away what a killed app has begun or not finished removing', async () => {
  // Counts the blobs on the disk. Compared with the references in the index, a larger number means
  // files that nobody names.
  const files = (disk: FakeFiles['content']) =>
    [...disk.keys()].filter((path) => path.startsWith('offline/b/')).length;
  for (let changes = 1; ; changes++) {
    const { env, copies } = await start(phoneWithTours());
    await settle();
    env.disk.killAfter(changes);
    void keep(copies, '/terrain/3.bin', 'near').then(() => copies.setLimit(10));
    await settle();
    await settle();
    const next = await start(env.disk.content);
    // The clearing goes on after `reload` has answered, so it gets its own wait before the files
    // are counted.
    await settle();
    expect(files(env.disk.content), `killed after ${changes}`).toBe(next.copies.index.refs.size);
    if (!env.disk.isKilled) return;
  }
});

// Each of these tells which files are in use. If one can't be read, the files it names look as if
// they belonged to nobody, so nothing may be cleared away on the strength of that start.
test.each(['offline/tours', 'offline/tours/new.json', 'offline/auto/journal.ndjson'])(
  'a start that once fails to read %s clears away nothing of it',
  async (busy) => {
    const { env, copies } = await start();
    const blob = blobPath('~/kept.bin');
    // No save refers to the blob yet, so it is held before it is written, until the save that
    // names it is on the disk.
    copies.safe.hold(blob);
    await copies.safe.replace(blob, 'kept', () => false);
    copies.index.put(save('new', { '~/kept.bin': 'kept' }, true));
    await writeSave(copies.safe, () => copies.index, 'new');
    await keep(copies, '/passed-by.bin', 'seen');
    await copies.flushJournal();

    const second = fakeStoreEnv(env.disk.content);
    const { disk } = second;
    const { list, read, readBytes } = disk;
    // Refuses the busy path alone and passes the others to the disk's own function, which was
    // taken out before it is replaced below.
    const orFail =
      <Answer>(ask: (path: string) => Promise<Answer>) =>
      (path: string) =>
        path === busy ? Promise.reject(new Error('busy')) : ask(path);
    disk.list = orFail(list);
    disk.read = orFail((path) => read(path, { text: true }));
    disk.readBytes = orFail(readBytes);
    await start(undefined, second);
    await settle();
    // This start reads the same content with nothing refused, so a file that the start before had
    // cleared would be missing here.
    const third = await start(env.disk.content);
    expect(await text(third.copies, '/kept.bin')).toBe('kept');
    expect(await text(third.copies, '/passed-by.bin')).toBe('seen');
  },
);

test('what comes before the phone has told what it holds is not counted on', async () => {
  const env = fakeStoreEnv(phoneWithTours());
  const { list } = env.disk;
  // The listing comes two waits late, which leaves time for a copy to arrive while the index is
  // still being loaded.
  env.disk.list = (folder) =>
    settle()
      .then(settle)
      .then(() => list(folder));
  // Not by way of `start`, which would wait for `reload` to finish.
  const copies = createCopies(env);
  const loading = copies.reload();
  await keep(copies, '/early.bin', 'early');
  await loading;
  await settle().then(settle).then(settle);
  await copies.flushJournal();
  // Both the running index and the one read by the next start are checked: neither may refer to a
  // blob that isn't on the disk.
  for (const { index } of [copies, (await start(env.disk.content)).copies]) {
    const gone = [...index.refs.keys()].filter((blob) => !env.disk.content.has(`offline/${blob}`));
    expect(gone).toEqual([]);
  }
});

test('what comes while all copies are being deleted stays, and counts on none of them', async () => {
  const { env, copies } = await start(phoneWithTours());
  const { remove, write } = env.disk;
  // Removals and writes are slowed by a turn each, so that the clearing overlaps the write begun
  // before it and the one that comes during it.
  env.disk.remove = async (path) => {
    await settle();
    await remove(path);
  };
  env.disk.write = async (...change) => {
    await settle();
    await write(...change);
  };
  await keep(copies, '/terrain/3', 'still being written');
  const clearing = copies.clear();
  // The index is emptied as soon as `clear` is called, not when the files are gone, so no copy is
  // answered that is about to disappear.
  expect(copies.find('/terrain/1', false)).toBeNull();
  // The same address as a copy that is being deleted, and so the same blob path. The removal under
  // way must not take the new file with it.
  await keep(copies, '/terrain/1', 'heights');
  await clearing;
  await settle().then(settle).then(settle);
  await copies.flushJournal();
  for (const each of [copies, (await start(env.disk.content)).copies]) {
    expect([...each.index.map.keys()]).toEqual(['~/terrain/1']);
    expect(await text(each, '/terrain/1')).toBe('heights');
  }
});

test('whoever deletes all copies keeps the tracks that were recorded', async () => {
  const track = 'offline/tracks/trk1.json';
  const { env, copies } = await start(phoneWithTours().set(track, '{}'));
  await copies.clear();
  expect(copies.index.map.size).toBe(0);
  // The tours, their blobs and the lists are gone. A recorded track is no copy of anything that
  // could be fetched again, so it stays.
  expect([...env.disk.content.keys()]).toEqual([track]);
});

/*
 * Runs the index in memory, without any files: saves and loose copies are put in, and the tests
 * read back sums, answers, orphans and eviction plans. Blob paths are derived from keys, so two
 * entries with the same key share one file and its count of users. Most expected numbers follow
 * from the small sizes given to each file. The last test also takes the loose copies through their
 * list and the journal.
 */
import { expect, test } from 'vitest';
import { savedMark } from '../../core/net/copy-marks.ts';
import type { ManifestRow, OfflineManifest } from '../records.ts';
import { replayJournal } from './journal-replay.ts';
import { blobPath } from './keys.ts';
import { looseRow, OfflineIndex } from './offline-index.ts';

const DAY_MS = 86_400_000;
const MB = 2 ** 20;

/**
 * Without header texts a row counts as read at 0, so among such rows the one put last answers.
 */
const row = (key: string, bytes: number): ManifestRow => [key, blobPath(key), bytes, null, 0, null];

/**
 * Saves are kept ones unless a test sets `pin` to false.
 */
function save(
  id: string,
  files: Readonly<Record<string, number>>,
  changes: Partial<OfflineManifest> = {},
): OfflineManifest {
  const entries = Object.entries(files).map(([key, bytes]) => row(key, bytes));
  return {
    v: 3,
    id,
    kind: 'tour',
    pin: true,
    name: id,
    tour: '{}',
    link: null,
    linesKey: null,
    bbox: null,
    center: null,
    radius: null,
    today: null,
    savedAt: 0,
    usedAt: 0,
    d: '1970-01-01',
    n: 1,
    refreshedAt: 0,
    complete: true,
    counts: {},
    entries,
    missing: [],
    bytes: 0,
    ...changes,
  };
}

const loose = (key: string, bytes: number, t = 0, mut = false) => ({
  key,
  blob: blobPath(key),
  bytes,
  t,
  mut,
});

test('a file lies on the phone once, and goes with the last one that needs it', () => {
  const index = new OfflineIndex();
  index.put(save('kept', { '~/a': 10, '~/b': 20 }));
  index.put(save('opened', { '~/b': 20, '~/c': 40 }, { pin: false }));
  index.putLoose(loose('~/c', 40));
  index.putLoose(loose('~/d', 80));
  // `~/b` counts as kept although the opened tour names it too: 10 + 20 = 30. The other 40 + 80
  // are automatic, and only `~/d` is loose, since a save names `~/c`.
  expect(index.summary()).toEqual({
    tours: 2,
    keptTours: 1,
    autoTours: 1,
    loose: 2,
    files: 4,
    bytes: 150,
    keptBytes: 30,
    autoBytes: 120,
    looseBytes: 80,
    groupedAutoBytes: 40,
  });
  // Both of its files have a second user, so dropping it now would free nothing.
  expect(index.tourBytes('opened')).toEqual({ all: 60, own: 0 });

  // `~/b` stays for the opened tour, but no kept save needs it any more, so the kept sum falls to
  // 0.
  expect(index.drop('kept')).toEqual([blobPath('~/a')]);
  expect([index.has('~/a'), index.has('~/b'), index.keptBytes()]).toEqual([false, true, 0]);
  expect(index.dropLoose('~/c')).toEqual([]);
  expect(index.drop('opened')).toEqual([blobPath('~/b'), blobPath('~/c')]);
  expect([...index.map.keys(), index.totalBytes()]).toEqual(['~/d', 80]);
});

test('the copy that was read last answers, whichever was used last', () => {
  const index = new OfflineIndex();
  // The time of reading sits in the header texts; refreshedAt and a loose copy's `t` have no say
  // in which entry answers.
  const readAt = (ms: number): Partial<OfflineManifest> => ({
    entries: [['~/a', blobPath('~/a'), 1, null, 1, savedMark(ms)]],
  });
  const answer = () => index.map.get('~/a')?.hdr;
  index.put(save('newer', {}, readAt(400)));
  index.put(save('older', {}, { ...readAt(200), refreshedAt: 900 }));
  index.putLoose({ ...loose('~/a', 1, 900, true), hdr: savedMark(300) });
  expect(answer()).toEqual(savedMark(400));
  // Others still name the file, so its answer isn't forgotten with the save that brought it.
  index.drop('newer');
  expect(answer()).toEqual(savedMark(400));
  index.put(save('older', {}, readAt(500)));
  expect(answer()).toEqual(savedMark(500));
});

test('a changed file changes for everyone who names it', () => {
  const index = new OfflineIndex();
  index.put(save('kept', { '~/a': 10, '~/b': 5 }));
  index.putLoose(loose('~/a', 10));
  // The path stays the same, so the file is only measured anew: 15 bytes in all become 30 + 5. The
  // loose copy changes too, but only saves are returned, as their manifests have to be written
  // again.
  const changed = index.updateMutable('~/a', { blob: blobPath('~/a'), bytes: 30, ct: 'x', t: 9 });
  expect(changed).toEqual(['kept']);
  expect(index.tours.get('kept')).toMatchObject({ bytes: 35 });
  expect(index.map.get('~/a')).toMatchObject({ bytes: 30, ct: 'x', mut: true });
  expect([index.totalBytes(), index.keptBytes()]).toEqual([35, 35]);
});

test('the newest of the older versions stands in for a file that is not there', () => {
  const index = new OfflineIndex();
  const cell = (run: string) => `~/data/coarse_120m/2027-01-20/${run}/cells/E0110_N0470.nq.gz`;
  index.put(save('kept', { [cell('2027011900')]: 1, [cell('2027011912')]: 1, '~/terrain/a': 1 }));
  expect(index.otherVersion(cell('2027012000'))).toBe(cell('2027011912'));
  // A new key throws away the remembered list of newest versions, and so does dropping one below;
  // otherwise the next question would get an outdated answer.
  index.putLoose(loose(cell('2027011918'), 1));
  expect(index.otherVersion(cell('2027012000'))).toBe(cell('2027011918'));
  index.dropLoose(cell('2027011918'));
  expect(index.otherVersion(cell('2027012000'))).toBe(cell('2027011912'));
  expect(index.otherVersion('~/terrain/b')).toBeNull();
  expect(index.otherVersion(`~/terrain/merc/v-${'a'.repeat(64)}/0/0/0.nq.gz`)).toBeNull();
});

test("a cell's last run stands in for it, with the stations' corrections or without", () => {
  const index = new OfflineIndex();
  const cell = 'cells/E0110_N0470.nq.gz';
  const file = (root: string, run: string, name = cell) =>
    `~/${root}/dezorozer_30m/2027-01-21/${run}/${name}`;
  const corrected = file('data-stations', '2027012000');
  index.putLoose(loose(file('data', '2027011900'), 1));
  index.putLoose(loose(corrected, 1));
  index.putLoose(loose(file('data-stations', '2027012000', 'index.json'), 1));
  // The corrected cell is from the later run, so it wins over the one under the root that was
  // asked for.
  expect(index.otherVersion(file('data', '2027012100'))).toBe(corrected);
  expect(index.otherVersion(file('data', '2027012100', 'index.json'))).toBeNull();
});

test('uses are counted by days, and noted once a minute', () => {
  const index = new OfflineIndex();
  index.putLoose(loose('~/a', 1, 0));
  expect(index.touch('~/a', 30_000)).toBeNull();
  // A full minute has passed, so the use is noted, but `n` stays 1 on the same day.
  expect(index.touch('~/a', 60_000)).toMatchObject({ t: 60_000, n: 1 });
  // Uses on seven more days bring `n` to no more than 5, while the day moves on to the last one.
  for (let day = 1; day < 8; day++) index.touch('~/a', day * DAY_MS);
  expect(index.loose.get('~/a')).toMatchObject({ n: 5, d: '1970-01-08' });
});

test('automatic copies go in the order of their last use, then the newest tour and what the start needs, kept ones never', () => {
  const index = new OfflineIndex();
  // The kept save holds 200 bytes, `~/shared` among them. The automatic ones are `~/o`, `~/n` and
  // three loose copies of 100 each: 500.
  index.put(save('kept', { '~/k': 100, '~/shared': 100 }));
  index.put(save('opened', { '~/o': 100, '~/shared': 100 }, { pin: false, usedAt: 2 }));
  index.put(save('newest', { '~/n': 100 }, { pin: false, usedAt: 3 }));
  index.putLoose(loose('~/index.json', 100, 0));
  index.putLoose(loose('~/old', 100, 1));
  index.putLoose({ ...loose('~/often', 100, 1), n: 3 });

  const plan = (room: number, freeSpace?: number, more = {}) =>
    index.planAutoEviction({ room, freeSpace, minFree: 150, ...more });
  expect(plan(500, 150)).toMatchObject({ dropManifests: [], dropLoose: [], freedBytes: 0 });
  // 500 automatic bytes in room for 450: down to 405, so that the next write doesn't start all over.
  expect(plan(450)).toEqual({
    dropManifests: [],
    dropLoose: ['~/old'],
    orphans: [blobPath('~/old')],
    freedBytes: 100,
  });
  // Room is enough, but the phone lacks 150 bytes: `~/old` gives 100, then the opened tour only
  // `~/o`, because the kept save still names `~/shared`.
  expect(plan(500, 0)).toMatchObject({ dropManifests: ['opened'], freedBytes: 200 });
  // Down to 225 means freeing 275, so `~/often` goes as third; its `n` of 3 puts it behind the
  // opened tour.
  expect(plan(250)).toMatchObject({ dropManifests: ['opened'], dropLoose: ['~/old', '~/often'] });
  // The newest tour has room, though little is left beside it.
  expect(plan(210)).toMatchObject({ dropManifests: ['opened'], freedBytes: 300 });
  // Now 350 are needed before the newest tour may stay, and the others give just 300.
  expect(plan(150)).toMatchObject({ dropManifests: ['opened', 'newest'], freedBytes: 400 });
  expect(plan(0).dropLoose).toEqual(['~/old', '~/often', '~/index.json']);
  expect(plan(0, 0, { keepIds: ['opened', 'newest'], keepKeys: ['~/old'] })).toMatchObject({
    dropManifests: [],
    dropLoose: ['~/often', '~/index.json'],
  });
  // `~/old` is still dropped from the index, but its file is in use and frees nothing, so the
  // opened tour has to make up the 50 bytes.
  expect(plan(500, 100, { isInUse: (blob: string) => blob === blobPath('~/old') })).toMatchObject({
    orphans: [blobPath('~/o')],
  });
  // Planning leaves the index as it was; dropping is up to the caller.
  expect(index.totalBytes()).toBe(700);
});

test('the list and the journal bring back the loose copies, but for a torn last line', () => {
  const before = new OfflineIndex();
  before.putLoose({ ...loose('~/a', 1 * MB, 5, true), ct: 'a/b' });
  before.putLoose(loose('~/b', 2, 5));
  const after = new OfflineIndex();
  after.loadAuto(JSON.parse(JSON.stringify(before.serializeAuto())));
  // Neither row is usable: one has no size, the other is no list. Loading adds to what is there,
  // so the copies from before remain.
  after.loadAuto({ entries: [['~/c', 'b/c'], 7] });
  expect(after.loose).toEqual(before.loose);

  before.putLoose(loose('~/new', 3, 6));
  const added = before.loose.get('~/new');
  if (!added) throw new Error('no entry');
  const records = [
    { op: 'put', e: looseRow(added) },
    { op: 'touch', k: '~/a', t: 99, n: 2, d: '1970-01-02' },
    { op: 'touch', k: '~/unknown', t: 99, n: 2, d: '1970-01-02' },
    { op: 'del', k: '~/b' },
  ];
  const text = records.map((record) => `${JSON.stringify(record)}\n`).join('');
  // The touch of an unknown key counts as a line though it changes nothing. The blank line and the
  // torn one don't count, so `~/a` isn't deleted.
  expect(replayJournal(after, `${text}\n{"op":"del","k":"~/a`)).toBe(4);
  expect([...after.loose.keys()]).toEqual(['~/a', '~/new']);
  expect(after.loose.get('~/a')).toMatchObject({ t: 99, n: 2 });
});

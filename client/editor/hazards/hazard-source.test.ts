/*
 * Drives a real hazard source over a fake clock and a table of files, and checks what it answers
 * while files are missing, refused, late or replaced. openSource wires the shown bulletin and the
 * coverage reader to the same table, so that a test changes an answer by writing to files and then
 * moving the clock. Answers come only after a question and a turn of the clock, which is why the
 * tests ask, advance and ask again.
 */
import { expect, test, vi } from 'vitest';
import { createShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { gridFeatures } from '../../avalanche/route/features.ts';
import { routeHazards } from '../../avalanche/route/hazards.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createHazardSource } from './hazard-source.ts';

/**
 * One degree wide and high, with its south-west corner at w, 47. The flat list holds pairs of x
 * and y, so k steps by two, and the fifth pair repeats the first to close the ring.
 */
const square = (id: string, w: number) => {
  const corners = [0, 0, 1, 0, 1, 1, 0, 1, 0, 0];
  const ring = [0, 2, 4, 6, 8].map((k) => [w + corners[k], 47 + corners[k + 1]]);
  return { id, geometry: { type: 'Polygon', coordinates: [ring] } };
};
/**
 * Side by side from 10 to 13 degrees east. The day file gives "split" a bulletin that changes at
 * midday and "silent" one from a service with an error; it does not list "bare" at all.
 */
const OUTLINES = { features: [square('split', 10), square('silent', 11), square('bare', 12)] };

/** Hours are UTC, one behind Vienna. */
const dayFile = (day: string, from: string, to: string): AvalancheDayFile => ({
  day,
  bulletins: [
    {
      src: 'A',
      pub: `${from}:00Z`,
      from: `${from}:00Z`,
      to: `${to}:00Z`,
      danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 3 }] },
    },
    { src: 'B', from: `${from}:00Z`, to: `${to}:00Z`, danger: { all_day: [{ lvl: 4 }] } },
  ],
  regions: { split: 0, silent: 1 },
  coverage: { A: { status: 'ok' }, B: { status: 'error' } },
  estimates: { silent: { dl: 2.7, ce: 2200, asp: ['N'] } },
});

/**
 * Named by its corner in tenths of a degree: the point 10.55, 47.55 of the coverage test lies in
 * it.
 */
const TILE = 'coverage/b1/E0105_N0475.bin';

/** Files by address: nothing is a 404, null a server that does not answer. */
function openSource(files: Record<string, object | null>, startMs = Date.UTC(2027, 0, 20, 8)) {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const runtime = fakeRuntime(startMs);
  const asked: string[] = [];
  const read = async (url: string) => {
    asked.push(url);
    const file = files[url];
    if (file) return file;
    // Only an address that is not in the table gets the status 404. A null throws an error without
    // a status, which the source has to take for a failure that may pass and not for a file that
    // does not exist.
    throw Object.assign(new Error('no answer'), file === undefined && { status: 404 });
  };
  const readJson = async (url: string) => ({
    json: await read(url),
    savedAt: runtime.nowMs(),
    cached: false,
  });
  const bulletin = createShownBulletin({
    base: 'avalanche',
    read: readJson,
    nowMs: runtime.nowMs,
    // The fake clock takes the delay first and hands back a function that cancels, so that
    // function serves as the timer's handle.
    setTimer: (run, ms) => runtime.after(ms, run),
    clearTimer: (cancel) => (cancel as (() => void) | null)?.(),
  });
  const source = createHazardSource({
    bulletin,
    known: () => ({ told: {}, follow() {} }),
    coverage: 'coverage/',
    nowMs: runtime.nowMs,
    readJson,
    readBytes: async (url) => (await read(url)) as Uint8Array,
  });
  const landed = vi.fn();
  source.onLanded(landed);
  // Counts requests for one address, to show that a failed file is not asked for again too early.
  const times = (url: string) => asked.filter((each) => each === url).length;
  return { source, bulletin, runtime, landed, times, files };
}

/** A point in each region. */
const LON = [10.5, 11.5, 12.5];
const LAT = [47.5, 47.5, 47.5];

test('gives each region along a line what it is rated with, in the half of the day that is shown', async () => {
  const { source, bulletin, runtime, landed, files } = openSource({
    'avalanche/regions_v1.json': null,
    'avalanche/2027-01-20.json': dayFile('2027-01-20', '2027-01-19T16:00', '2027-01-20T23:00'),
  });
  // Nothing has been requested yet, so there are no inputs, and the state is "reading" rather than
  // "none".
  expect([source.inputsAlong(LON, LAT), source.bulletinState()]).toEqual([null, 'reading']);
  bulletin.days.refreshDay();
  await runtime.advance(0);
  source.bulletinState();
  await runtime.advance(0);
  // The day file has come but the outlines have not: without them no point can be put in a region,
  // so the whole bulletin counts as unread.
  expect([source.inputsAlong(LON, LAT), source.bulletinState()]).toEqual([null, 'unread']);
  files['avalanche/regions_v1.json'] = OUTLINES;
  // The outlines answer from now on, and a minute later the next question finds them.
  await runtime.advance(60_000);
  source.bulletinState();
  await runtime.advance(0);
  expect([source.bulletinState(), landed.mock.calls.length > 0]).toEqual(['held', true]);
  const morning = source.inputsAlong(LON, LAT);
  // Each point has a row of four numbers with the level first, so three points have theirs at 0, 4
  // and 8.
  const levels = (rows?: Float32Array) => [0, 4, 8].map((i) => rows?.[i]);
  // "split" has the morning's 2, "silent" the estimate 2.7 in place of the 4 of the failed
  // service, and "bare" 0 for unrated. Rows are 32-bit floats, which cannot hold 2.7 exactly,
  // hence Math.fround.
  expect(levels(morning?.rows)).toEqual([2, Math.fround(2.7), 0]);
  const key = source.issueKey(LON, LAT);
  bulletin.showHalf('afternoon');
  expect(levels(source.inputsAlong(LON, LAT)?.rows)[0]).toBe(3);
  // The key has to move with the half, or results found for the morning would pass for the
  // afternoon's.
  expect(source.issueKey(LON, LAT)).not.toBe(key);
});

test('slopes are searched on a day without a bulletin too: cliffs are there, and nobody rates them', async () => {
  const { source, bulletin, runtime } = openSource({ 'avalanche/regions_v1.json': OUTLINES });
  // Before the day has been looked up nothing is in force, and the key is the empty string.
  const unreadKey = source.issueKey(LON, LAT);
  bulletin.days.refreshDay();
  await runtime.advance(0);
  expect(source.bulletinState()).toBe('none');
  // What is found then says nothing of a day whose bulletin is still to be read.
  expect(source.issueKey(LON, LAT)).not.toBe(unreadKey);
  const regions = { ...source.inputsAlong(LON, LAT)!, rect: [0, 0, 600, 50] as const };
  // A slope of 35° to the east, with a step of 100 m in it.
  const H = Float32Array.from(
    { length: 300 },
    (_, k) => 3000 - 7 * (k % 60) - (k % 60 > 7 ? 100 : 0),
  );
  // Cells of 10 m, 60 to a row: 7 m down per cell is the 35° slope, and the step falls between
  // columns 7 and 8, from 2,951 m to 2,844 m.
  const grid = { w: 60, h: 5, dx: 10, dz: 10, x0: 0, z0: 0, H, res: '10 m' } as const;
  // The point is in column 4 of the middle row, some 30 m above the edge of the step.
  const job = { xs: Float64Array.of(40), zs: Float64Array.of(20), regions };
  const { on, below } = routeHazards(grid, gridFeatures(grid), job);
  // NaN says that nobody rates the slope, which is not the same as a low rating. The drop below is
  // found all the same.
  expect([on[0], below[0] > 100]).toEqual([Number.NaN, true]);
});

test('tours are searched anew when a service answers at last, and for no file that rates the same', async () => {
  const file = 'avalanche/2027-01-20.json';
  const day = dayFile('2027-01-20', '2027-01-19T16:00', '2027-01-20T23:00');
  const { source, bulletin, runtime, files } = openSource({
    'avalanche/regions_v1.json': OUTLINES,
    [file]: day,
  });
  // Ten minutes pass before each look, so that a changed file is fetched again. The advances by
  // zero let answers arrive between the questions.
  const keyLater = async () => {
    await runtime.advance(600_000);
    bulletin.days.refreshDay();
    await runtime.advance(0);
    source.bulletinState();
    await runtime.advance(0);
    return source.issueKey(LON, LAT);
  };
  const key = await keyLater();
  // Only the name of a service is new. No rating changes, so the key must stay, or every tour
  // would be searched again for nothing.
  files[file] = { ...day, sources: { A: { name: 'Service' } } };
  expect(await keyLater()).toBe(key);
  // Now the bulletin with level 4 counts for "silent" in place of the estimate, so the key has to
  // change.
  files[file] = { ...day, coverage: { A: { status: 'ok' }, B: { status: 'ok' } } };
  expect(await keyLater()).not.toBe(key);
});

test('coverage that could not be read comes later, and what is not there is no data', async () => {
  const { source, runtime, files, times } = openSource({
    'coverage/index.json': { dir: 'b1', tiles: { 475: [[105, 106]] } },
    [TILE]: null,
  });
  // Asks three times because the tile's folder stands in the index: the index has to be there
  // before the tile can be asked for, and the tile before its byte can be read.
  const at = async (lon: number) => {
    source.coverAt(lon, 47.55);
    await runtime.advance(0);
    source.coverAt(lon, 47.55);
    await runtime.advance(0);
    return source.coverAt(lon, 47.55);
  };
  expect(await at(10.55)).toBeUndefined();
  // An undefined reading alone may also mean "not yet"; hasFailed tells the two apart.
  expect(source.phone.hasFailed(10.55, 47.55)).toBe(true);
  // The point next door has no file in the table, and that is a final answer, not a failure.
  expect(await at(10.65)).toMatchObject({ nodata: true });
  files[TILE] = Uint8Array.of(16, 0);
  // The tile could be read by now, but at 59 s the failure still holds and no second request goes
  // out. The one second more below completes the minute after which it is tried again.
  await runtime.advance(59_000);
  expect(await at(10.55)).toBeUndefined();
  expect(times(TILE)).toBe(1);
  await runtime.advance(1000);
  expect(await at(10.55)).toMatchObject({ none: true });
});

test('without an index there is no coverage to tell of', async () => {
  const { source, runtime } = openSource({});
  // Undefined while the index is being asked for, null once it is known that there is none.
  expect(source.coverAt(10.5, 47.5)).toBeUndefined();
  await runtime.advance(0);
  expect(source.coverAt(10.5, 47.5)).toBeNull();
});

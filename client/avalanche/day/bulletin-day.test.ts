/*
 * Drives the avalanche day through its reads, retries and changes of day or half-day, with the
 * clock, the server and the timers all replaced by local ones. A test fills a table of files,
 * loads the day, moves the clock and then looks at the state, the painted bulletin and the list of
 * files asked for. Files may be changed between two reads, which is how a new issue or a lost
 * connection is played. After a step that starts reads without returning their promise, a test has
 * to settle before it looks at the result.
 */
import { expect, test } from 'vitest';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { BulletinDay, type BulletinDayParts } from './bulletin-day.ts';

const HOUR = 3_600_000;
const RATED = { danger: { all_day: [{ lvl: 2 }] } };

/** An issue of one service for one region; hours are UTC, an hour behind Vienna's winter time. */
function issue(day: string, from: string, to: string, more: Partial<AvalancheDayFile> = {}) {
  const times = { from: `${from}:00Z`, to: `${to}:00Z` };
  // The region's value is the position of its bulletin in the list, so a test that replaces the
  // bulletins has to keep the two in step.
  return {
    day,
    bulletins: [{ src: 'AT-07', pub: `${from}:00Z`, ...times, ...RATED }],
    regions: { 'AT-07-01': 0 },
    coverage: { 'AT-07': { status: 'ok', ...times } },
    ...more,
  } satisfies AvalancheDayFile;
}
/**
 * Ends at 23:00 UTC, which is midnight in Vienna in winter, so the issue covers the rest of that
 * local day.
 */
const ownDay = (day: string) => issue(day, `${day}T00:00`, `${day}T23:00`);

/** A page at a given time, with published files; `null` is a server that does not answer. */
function page(
  at: string,
  files: Record<string, object | null>,
  options: Partial<BulletinDayParts> = {},
) {
  let nowMs = Date.parse(at);
  const asked: string[] = [];
  const timers: { atMs: number; run: () => void }[] = [];
  const day = new BulletinDay({
    base: '/avalanche',
    nowMs: () => nowMs,
    // Answers in three ways: an object is a file just saved, null fails with words but no status,
    // and a name not in the table fails with a 404. The tests rely on the difference between "no
    // answer" and "not published".
    read: async (url) => {
      const name = url.replace('/avalanche/', '');
      asked.push(name);
      const json = files[name];
      if (json) return { json, savedAt: nowMs, cached: false };
      const isThere = json === null;
      throw Object.assign(new Error(), isThere ? { words: 'no connection' } : { status: 404 });
    },
    // The timer object is its own handle, and clearing finds it by identity.
    setTimer: (run, ms) => {
      const timer = { atMs: nowMs + ms, run };
      timers.push(timer);
      return timer;
    },
    clearTimer: (timer) => {
      const at = timers.indexOf(timer as (typeof timers)[number]);
      // A timer that has already run is no longer in the list. Without this check, the index of -1
      // would remove the last timer instead.
      if (at >= 0) timers.splice(at, 1);
    },
    ...options,
  });
  // Waits a real millisecond, so that the promise chains of reads already under way can finish.
  // The page's own clock does not move.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 1));
  // Moves the clock and runs what falls due on the way, earliest first. The list is searched anew
  // after each timer, because a retry may set another one inside the same span. A negative span
  // sets the clock back.
  async function pass(ms: number): Promise<void> {
    const until = nowMs + ms;
    for (;;) {
      const due = timers.filter(({ atMs }) => atMs <= until).sort((a, b) => a.atMs - b.atMs)[0];
      if (!due) break;
      // The clock stands at the timer's own time while it runs, so that a following wait is
      // counted from there and not from the end of the span.
      nowMs = due.atMs;
      timers.splice(timers.indexOf(due), 1);
      due.run();
      await settle();
    }
    nowMs = until;
  }
  return { day, asked, files, pass, settle };
}

test("paints the day's own issue, reads it again after ten minutes, not before, and keeps it without an answer", async () => {
  const { day, asked, files, pass, settle } = page('2026-12-22T08:00Z', {
    '2026-12-22.json': ownDay('2026-12-22'),
  });
  expect(day.state.loading).toBe(true);
  expect(await day.loadDay()).toBe(true);
  expect(day.state).toMatchObject({ kind: 'official', rating: 'official', period: 'morning' });
  // The bulletin is asked for first, and the side files only after it.
  expect(asked).toEqual([
    '2026-12-22.json',
    'advice/2026-12-22.json',
    'translations/2026-12-22.json',
    'conditions/v2/2026-12-22.json',
  ]);
  // Nine minutes are too early. The next step brings it to ten minutes and one millisecond, just
  // past the limit.
  await pass(540_000);
  expect(day.refreshDay()).toBe(false);
  const { daily } = day;
  await pass(60_001);
  expect(day.refreshDay()).toBe(true);
  // The same object must survive an unchanged reading, so identity is compared here, not content.
  await settle();
  // Nobody works it through again for that.
  expect(day.daily).toBe(daily);
  files['2026-12-22.json'] = null;
  await pass(600_001);
  day.refreshDay();
  await settle();
  // The time saved is that of the last successful read, at 08:10, not that of the failed one ten
  // minutes later.
  expect(day.state).toMatchObject({
    kind: 'cached',
    savedAt: Date.parse('2026-12-22T08:10:00.001Z'),
  });
});

test('a clock that is set back keeps no newer issue away', async () => {
  const files = { '2026-12-22.json': ownDay('2026-12-22') as object | null };
  const { day, pass, settle } = page('2026-12-22T18:00Z', files);
  await day.loadDay();
  // From 18:00 back to 16:00, the last read lies in the future. Its age is negative and must not
  // pass for recent.
  await pass(-2 * HOUR);
  expect(day.refreshDay()).toBe(true);
  await settle();
  files['2026-12-22.json'] = null;
  await pass(600_001);
  day.refreshDay();
  await settle();
  // The same must hold when the latest read failed and the older issue is being kept.
  await pass(-2 * HOUR);
  expect(day.refreshDay()).toBe(true);
});

test('an earlier issue stands in until it ends, for each region by its own bulletin', async () => {
  // One service runs out in the night, the other at noon.
  const yesterday = issue('2026-12-21', '2026-12-21T16:00', '2026-12-22T11:00', {
    bulletins: [
      { src: 'AT-07', from: '2026-12-21T16:00:00Z', to: '2026-12-22T11:00:00Z', ...RATED },
      { src: 'IT-32', from: '2026-12-20T16:00:00Z', to: '2026-12-21T16:00:00Z' },
    ],
    regions: { 'AT-07-01': 0, 'IT-32-01': 1 },
  });
  // At 08:00 UTC the first bulletin runs for three more hours, while the second ended the evening
  // before. Only the first one's region is left.
  const { day, asked, settle } = page('2026-12-22T08:00Z', { '2026-12-21.json': yesterday });
  expect(await day.loadDay()).toBe(true);
  expect(day.state).toMatchObject({ kind: 'previous-issue', day: '2026-12-21', age: 1 });
  expect(day.daily?.regions).toEqual({ 'AT-07-01': 0 });
  expect(asked).toContain('advice/2026-12-21.json');

  // The first bulletin ends at 11:00 UTC, which is noon in Vienna, so nothing covers the
  // afternoon. The old paint has to go at once, before any new read is answered, though the issue
  // can still be offered as an older view.
  day.setPeriod('afternoon');
  expect(day.daily).toBeNull();
  await settle();
  expect(day.state).toMatchObject({ kind: 'absent', paint: false, period: 'afternoon' });
  expect(day.olderView()).toMatchObject({ day: '2026-12-21', age: 1 });
});

test('an earlier issue that ends while it is being read is not painted', async () => {
  const yesterday = issue('2026-12-21', '2026-12-21T16:00', '2026-12-22T11:00');
  const { day, settle } = page('2026-12-22T08:00Z', { '2026-12-21.json': yesterday });
  // Not awaited on purpose: the half-day changes while the read is under way, and the issue that
  // was valid for the morning must not be painted when it arrives.
  const reading = day.loadDay();
  day.setPeriod('afternoon');
  expect(await reading).toBe(false);
  expect(day.daily).toBeNull();
  await settle();
  expect(day.state).toMatchObject({ kind: 'absent', period: 'afternoon' });
});

test.each([
  ['nothing published', undefined, 'absent', 'not published'],
  ['no answer', null, 'unavailable', 'no connection'],
  [
    'a day that rates nothing',
    issue('2026-12-22', '2026-12-22T00:00', '2026-12-22T23:00', { regions: {} }),
    'nobulletin',
    null,
  ],
  [
    'a file that belongs elsewhere',
    issue('2026-12-22', '2026-12-20T00:00', '2026-12-20T23:00'),
    'mismatch',
    /^dated/,
  ],
])('%s', async (_name, file, kind, reason) => {
  // An undefined file is left out of the table and gives a 404, while null stays in it as a server
  // that does not answer.
  const files: Record<string, object | null> =
    file === undefined ? {} : { '2026-12-22.json': file };
  const { day } = page('2026-12-22T08:00Z', files);
  expect(await day.loadDay()).toBe(false);
  expect(day.state.kind).toBe(kind);
  if (reason instanceof RegExp) expect(day.state.reason).toMatch(reason);
  else expect(day.state.reason).toBe(reason);
  // No index is published in these cases, so there is no older day to offer.
  expect(day.olderView()).toBeNull();
});

test('an older view comes from the index, of this season only', async () => {
  const files = {
    'index.json': {
      days: {
        '2026-12-05': { regions_rated: 3 },
        '2026-12-10': { regions_rated: 3, file: 'late.json' },
        '2026-12-12': { regions_rated: 0 },
        '2026-04-02': { regions_rated: 9 },
      },
    },
    'late.json': ownDay('2026-12-10'),
    '2026-12-05.json': ownDay('2026-12-05'),
  };
  const { day } = page('2026-12-22T08:00Z', files);
  await day.loadDay();
  // The 12th is newer but rates no region, so the 10th is taken, twelve days back, from the file
  // name the index gives for it.
  expect(day.olderView()).toMatchObject({ day: '2026-12-10', age: 12 });
  // In October the April day belongs to the season before, and is not offered even though nothing
  // newer exists.
  const october = page('2026-10-02T08:00Z', {
    'index.json': { days: { '2026-04-02': { regions_rated: 9 } } },
  });
  await october.day.loadDay();
  expect(october.day.olderView()).toBeNull();
});

test('a failed read is tried again after 2, 4, 8 s and so on, until a fresh issue comes', async () => {
  const { day, asked, files, pass } = page('2026-12-22T08:00Z', { '2026-12-22.json': null });
  // Counts the day's own file only, since a failed load may ask for other files as well.
  const reads = () => asked.filter((name) => name === '2026-12-22.json').length;
  await day.loadDay();
  const counts: number[] = [];
  // The steps end at 1.9, 2.1, 6.2 and 14.3 seconds. Retries fall due at 2, 6 and 14 seconds, so
  // the first step sees none and each later step sees one.
  for (const wait of [1900, 200, 4100, 8100]) {
    await pass(wait);
    counts.push(reads());
  }
  expect(counts).toEqual([1, 2, 3, 4]);
  files['2026-12-22.json'] = ownDay('2026-12-22');
  // The next wait is 16 seconds, which puts the fifth read at 30 seconds, inside this step. It
  // succeeds, and the hour that follows must bring no further read.
  await pass(17_000);
  expect(day.state.kind).toBe('official');
  await pass(HOUR);
  expect(reads()).toBe(5);
});

test('another day clears the old one at once, and a late answer changes nothing', async () => {
  const { day, settle } = page('2026-12-22T08:00Z', {
    '2026-12-21.json': ownDay('2026-12-21'),
    '2026-12-22.json': ownDay('2026-12-22'),
  });
  // Held back so that its answer arrives after the day was changed. It must report false and leave
  // the new day alone.
  const slow = day.loadDay();
  expect(day.setDay('2026-12-21')).toBe(true);
  expect(day.setDay('2026-12-21')).toBe(false);
  expect(day.daily).toBeNull();
  expect(await slow).toBe(false);
  await settle();
  expect(day.daily?.day).toBe('2026-12-21');
  // Null returns to the current day.
  day.setDay(null);
  await settle();
  expect(day.daily?.day).toBe('2026-12-22');
});

test('a second issue of the same day brings its own side files', async () => {
  const first = ownDay('2026-12-22');
  const advice = { schema: 'velmora.avalanche.advice.v1', items: [] };
  const { day, files, pass, settle } = page('2026-12-22T08:00Z', {
    '2026-12-22.json': first,
    'advice/2026-12-22.json': advice,
    'translations/2026-12-22.json': { schema: 'another' },
  });
  await day.loadDay();
  await settle();
  // Advice of the expected schema is kept. A file of another schema and one that is not there both
  // count as none.
  expect(day.sides).toEqual({ advice, trans: null, conditions: null });
  const [bulletin] = first.bulletins;
  // Only the time of publication differs, and that is enough to make it another issue.
  files['2026-12-22.json'] = {
    ...first,
    bulletins: [{ ...bulletin, pub: '2026-12-22T07:30:00Z' }],
  };
  files['advice/2026-12-22.json'] = null;
  await pass(600_001);
  day.refreshDay();
  await settle();
  // The advice for the new issue could not be read, and the text of the former issue must not
  // stand beside it.
  expect(day.sides.advice).toBeNull();
});

test('texts that follow their issue come in ten minutes, and nobody hears of them otherwise', async () => {
  const adviceOf = (text: string) => ({
    schema: 'velmora.avalanche.advice.v1',
    items: [{ src: 'AT-07', advice: [{ text }] }],
  });
  const { day, asked, files, pass, settle } = page('2026-12-22T08:00Z', {
    '2026-12-22.json': ownDay('2026-12-22'),
    'advice/2026-12-22.json': adviceOf('of the first edition'),
  });
  await day.loadDay();
  await settle();
  const news: string[] = [];
  day.listen((heard) => void news.push(heard));
  // Looks once a minute, as a page left open might, so the pauses between reads are kept by the
  // day itself and not by the caller.
  async function look(minutes: number): Promise<void> {
    for (let minute = 0; minute < minutes; minute++) {
      await pass(60_000);
      day.refreshDay();
      await settle();
    }
  }
  await look(15);
  // The texts may be read again in this time, but unchanged ones must not be announced.
  expect(news).not.toContain('words');
  files['advice/2026-12-22.json'] = adviceOf('of the second');
  await look(10);
  expect(day.sides.advice).toEqual(adviceOf('of the second'));
  expect(news.filter((heard) => heard === 'words')).toHaveLength(1);

  // Without a signal the device is left in peace as well.
  files['advice/2026-12-22.json'] = null;
  // Empties the list in place, because the page goes on writing to this same array.
  asked.length = 0;
  await look(30);
  // One request in ten minutes makes three in thirty. A failed repeat does not shorten the pause
  // when texts are already there.
  expect(asked.filter((name) => name.startsWith('advice'))).toHaveLength(3);
});

test('texts of an issue that failed are asked for at the next look, unpublished ones after a pause', async () => {
  const advice = { schema: 'velmora.avalanche.advice.v1', items: [] };
  const { day, asked, files, pass, settle } = page('2026-12-22T08:00Z', {
    '2026-12-22.json': ownDay('2026-12-22'),
    'advice/2026-12-22.json': null,
  });
  await day.loadDay();
  await settle();
  files['advice/2026-12-22.json'] = advice;
  const askedIn = async (ms: number) => {
    asked.length = 0;
    await pass(ms);
    day.refreshDay();
    await settle();
    return asked.map((name) => name.split('/')[0]);
  };
  // Only the advice failed for want of an answer, so it alone is asked for a minute later. The
  // other two gave a 404 and have to wait.
  expect(await askedIn(60_000)).toEqual(['advice']);
  expect(day.sides.advice).toEqual(advice);
  expect(await askedIn(60_000)).toEqual([]);
  // By now 620 seconds have passed since the load, more than the ten-minute pause, so unpublished
  // texts are tried again.
  expect(await askedIn(500_000)).toContain('translations');
});

test('a pinned day looks at no other, and the clock chooses its half', async () => {
  let minutes = 600;
  const options = { day: '2026-12-20', minutes: () => minutes, hasSun: () => true };
  const { day, asked } = page('2026-12-22T08:00Z', {}, options);
  await day.loadDay();
  // The pinned day has no file, yet neither the day before nor the index is asked for.
  expect(asked).toEqual(['2026-12-20.json']);
  expect(day.state.period).toBe('morning');
  // Minutes of the day: 600 is ten o'clock, and 720 is noon, where the afternoon begins. Changing
  // the half reads nothing again.
  minutes = 720;
  expect(day.periodTick()).toBe(true);
  expect(day.state.period).toBe('afternoon');
  expect(asked).toHaveLength(1);
});

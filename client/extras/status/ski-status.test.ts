/*
 * Runs the lift status service against one invented resort whose server is a plain table of files,
 * and checks what comes out as closed flags, card texts and hover texts. A case changes the table,
 * moves the fake clock on, calls `want` again and lets the reads settle before it looks. The clock
 * has to pass the service's rest times (ten minutes after a live word, five after a failure or a
 * published one), or the old answer simply stays. Site clock and stubbed globals are shared by the
 * whole module, so a case that sets them puts them back.
 */
import { expect, test, vi } from 'vitest';
import { setSiteClock } from '../../core/days/site-clock.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { savedMark } from '../../core/net/copy-marks.ts';
import { createSkiStatus } from './ski-status.ts';
import { momentText, statusCard, statusHover, updatedText } from './ski-status-text.ts';

const LIFT = { sid: 'abc', k: 'gondola' };
const MINUTE_MS = 60_000;
/**
 * Differs on purpose-relevant points from the feed: its name, its 07:00 and its one open lift let
 * `info` show whether the list or the resort's document answered.
 */
const LISTED = {
  slug: 'talberg',
  name: 'Talberg AG',
  sids: ['abc'],
  updated: '2027-01-20T07:00:00',
  counts: { lifts: { open: 1, total: 1 } },
};

/** A resort that tells of one lift, on 20 January 2027 in Vienna. Files may be changed as time passes. */
function world(hour = 10) {
  // Vienna is an hour ahead of UTC in January, so hour 10 starts the clock at 09:00 UTC.
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, hour - 1));
  const feed = (status: string) => ({
    lastUpdate: '2027-01-20T09:50',
    lifts: [{ id: '7', status }],
  });
  // `more` is spread last and so replaces fields: `{ updated: '' }` takes the time away instead of
  // adding to it.
  const published = (state: string, more: object = {}) => ({
    name: 'Talberg',
    updated: '2027-01-20T07:00:00',
    f: { gondola: state },
    ...more,
  });
  // Keys must equal the addresses that the service builds from `root` and `feeds`. Id 7 in the map
  // file ties the feed's row to the key `gondola`, without which LIFT would have no state.
  const files: Record<string, unknown> = {
    './status/index.json': { resorts: [LISTED] },
    './places/status_live_map/talberg.json': {
      v: 1,
      slug: 'talberg',
      name: 'Talberg',
      site: 'https://talberg.example',
      sids: ['abc'],
      lifts: { 7: { k: ['gondola'] } },
    },
    'feeds/talberg/data?lang=en': feed('closed'),
    './status/talberg.json': published('c'),
  };
  // The listener is dropped, so a change of `hidden` is noticed only when the service next reads
  // the flag.
  const page = { hidden: false, addEventListener: () => {} };
  // Each call gives a service with an empty memory on the same clock and the same local store, as
  // when the page is loaded again.
  const open = () =>
    createSkiStatus({
      clock: runtime,
      local: runtime.local,
      page,
      root: '.',
      feeds: 'feeds',
      // Looks the file up at the moment of the request, so later changes count. An undefined entry
      // answers 503, while `{}` arrives as a good answer with useless content.
      async fetcher(url) {
        const file = files[url];
        const isThere = file !== undefined;
        return { ok: isThere, status: isThere ? 200 : 503, text: async () => JSON.stringify(file) };
      },
    });
  const status = open();
  // `want` returns nothing to wait for. The turns without time let the chain of promises run out:
  // list, map file, feed, then the published file.
  const pass = async (ms: number) => {
    await runtime.advance(ms);
    for (let turn = 0; turn < 20; turn++) await runtime.advance(0);
  };
  const card = (source = status) => {
    const now = source.of(LIFT);
    return now && statusCard(now, runtime.nowMs(), null).row[1];
  };
  return {
    files,
    feed,
    published,
    page,
    open,
    status,
    pass,
    card,
    sleep: runtime.sleep,
    atDevice: runtime.nowMs,
  };
}

test('the resort’s own word comes first, then what is published, then what the device kept', async () => {
  const { files, published, status, pass, card } = world();
  status.want('abc');
  await pass(0);
  expect([status.closed(LIFT), card()]).toEqual([true, 'closed · updated 09:50']);

  // Valid JSON without a single row: the reader throws on it and turns to the published file.
  files['feeds/talberg/data?lang=en'] = { error: 'try later' };
  files['./status/talberg.json'] = published('o');
  // Eleven minutes outlast the ten that a live word rests. Nothing is followed here, so only the
  // next `want` reads again.
  await pass(11 * MINUTE_MS);
  status.want('abc');
  await pass(0);
  // Published at 07:00 loses to the known 09:50. The reason in brackets is the feed's failure,
  // since the first failure is kept.
  expect([status.closed(LIFT), card()], 'what is published is older').toEqual([
    true,
    'closed · updated 09:50 · last known, saved 10:00 (it could not be read)',
  ]);

  files['./status/talberg.json'] = published('o', { updated: '2027-01-20T10:05:00' });
  // A failed read rests five minutes, so six are enough. It is now 10:17, which becomes the saving
  // time in the last card.
  await pass(6 * MINUTE_MS);
  status.want('abc');
  await pass(0);
  expect([status.closed(LIFT), card()]).toEqual([false, 'open · updated 10:05']);

  files['./status/talberg.json'] = {};
  await pass(6 * MINUTE_MS);
  status.want('abc');
  await pass(0);
  expect(card()).toBe('open · updated 10:05 · last known, saved 10:17 (it could not be read)');
});

test('what a resort has closed stays closed when its feed fails and then the network, though an older word was read later', async () => {
  const { files, published, open, status, pass, card } = world();
  status.want('abc');
  await pass(0);
  const older = published('o');
  files['./status/talberg.json'] = older;
  files['feeds/talberg/data?lang=en'] = undefined;
  await pass(11 * MINUTE_MS);
  // Knows only what the first service wrote to the local store at 10:00.
  const reopened = open();
  for (const each of [status, reopened]) each.want('abc');
  await pass(0);
  expect([status, reopened].map((each) => each.closed(LIFT))).toEqual([true, true]);

  // Saved at 10:11 in Vienna, later than the closed word read at 10:00, yet its own time is 07:00.
  // Copies are compared by when the resort spoke, not by when they were read.
  const copy = new Response(JSON.stringify(older), {
    headers: savedMark(Date.UTC(2027, 0, 20, 9, 11)),
  });
  const match = async (url: string) => (url === './status/talberg.json' ? copy : undefined);
  vi.stubGlobal('caches', { open: async () => ({ match }) });
  files['./status/talberg.json'] = undefined;
  await pass(11 * MINUTE_MS);
  status.want('abc');
  await pass(0);
  vi.unstubAllGlobals();
  expect([status.closed(LIFT), card()]).toEqual([
    true,
    'closed · updated 09:50 · last known, saved 10:00 (the service is not answering properly)',
  ]);
  // The list says one lift of one is open; zero shows that the saved document, being newer than
  // the list's 07:00, supplies the counts.
  expect(await status.info('abc')).toMatchObject([
    { updated: '2027-01-20T09:50', isOnMap: true, counts: { lifts: { open: 0, total: 1 } } },
  ]);
});

// Two ways for a saved word to lapse: 17:00 plus 16 hours is 09:00 on the next day, and 07:00 plus
// three hours is the same day, but the word was got before nine.
test.each([
  ['the evening before', 17, 16 * 60],
  ['before the lifts ran', 7, 180],
])('closed as it was %s, a lift without newer news is not drawn grey', async (_, hour, minutes) => {
  const { files, status, pass } = world(hour);
  status.want('abc');
  await pass(0);
  expect(status.closed(LIFT)).toBe(true);
  // The list fails too, but the areas read earlier stay known, so the lift still has a resort to
  // ask.
  for (const name of Object.keys(files)) files[name] = undefined;
  await pass(minutes * MINUTE_MS);
  status.want('abc');
  await pass(0);
  expect(status.closed(LIFT)).toBe(false);
});

test('a phone that has slept over night asks at once', async () => {
  const { files, feed, status, pass, sleep } = world();
  status.want('abc');
  await pass(0);
  files['feeds/talberg/data?lang=en'] = feed('open');
  // Rest is measured by comparing clock times, so ten minutes are long over after 14 hours,
  // whether or not a timer ran.
  sleep(14 * 60 * MINUTE_MS);
  status.want('abc');
  await pass(0);
  expect(status.closed(LIFT)).toBe(false);
});

test('without network, a lift that was closed is told with its age, and not drawn grey', async () => {
  const { files, open, status, pass, card } = world();
  status.want('abc');
  await pass(0);
  files['feeds/talberg/data?lang=en'] = undefined;
  files['./status/talberg.json'] = undefined;
  const reopened = open();
  reopened.want('abc');
  // The read happens at once, at 10:00; the 25 hours only age it. At 11:00 on 21 January the word
  // is of another day and no longer holds, but at under seven days it is not stale, so the hover
  // still speaks.
  await pass(25 * 60 * MINUTE_MS);
  expect([reopened.closed(LIFT), card(reopened), statusHover(reopened.of(LIFT))]).toEqual([
    false,
    'closed · updated 20 Jan 09:50 · last known, saved 20 Jan 10:00 (the service is not answering properly)',
    'closed when last seen',
  ]);
});

// Either time, `updated` or `fetched`, makes news old once it is over seven days back; 2 January
// is 18 days back. With neither there is nothing to measure, and the word counts as fresh.
test.each([
  ['is fresh', {}, true, 'closed'],
  ['was out of date when it was published', { stale: true }, false, ''],
  ['has not been published anew since', { updated: '2027-01-02T07:00' }, false, ''],
  ['was read long ago, and bears no time', { updated: '', fetched: '2027-01-02T07:00' }, false, ''],
  ['bears no time', { updated: '' }, true, 'closed'],
])('a closed lift turns grey when the news %s', async (_, more, isGrey, hover) => {
  const { files, published, status, pass } = world();
  files['feeds/talberg/data?lang=en'] = undefined;
  files['./status/talberg.json'] = published('c', more);
  status.want('abc');
  await pass(0);
  expect([status.closed(LIFT), statusHover(status.of(LIFT))]).toEqual([isGrey, hover]);
});

test('of two resorts that tell of a lift, the one with the newest day’s word answers, else the first', async () => {
  const { files, published, status, pass, card } = world();
  files['./status/index.json'] = { resorts: [{ ...LISTED, slug: 'nachbar' }, LISTED] };
  files['feeds/talberg/data?lang=en'] = undefined;
  const hear = async (first: string, second: string) => {
    const { revision } = status;
    const fetched = '2027-01-20T10:00:00+01:00';
    files['./status/nachbar.json'] = published('o', { updated: first, fetched });
    files['./status/talberg.json'] = published('c', { updated: second, fetched });
    await pass(5 * MINUTE_MS);
    status.want('abc');
    await pass(0);
    // The states stay the same from round to round, "o" and "c"; it is the change of rank that
    // must raise the number, because it can change which resort answers.
    expect(status.revision, 'the map is coloured anew').toBeGreaterThan(revision);
    return [status.closed(LIFT), card()?.split(' · ')[0]];
  };
  const closed = [true, 'closed'];
  const open = [false, 'open'];
  // 10 January is over seven days old and no longer holds, so the second resort wins. In the next
  // round both speak on the 17th, and the hour is ignored in favour of list order.
  expect(await hear('2027-01-10T08:00', '2027-01-17T07:00')).toEqual(closed);
  expect(await hear('2027-01-17T07:00', '2027-01-17T08:00')).toEqual(open);
  // A date without an hour is no readable time, so the day of `fetched`, the 20th, ranks this
  // closed word. An "open" like that gets no day at all, and loses in the last round.
  expect(await hear('2027-01-17T07:00', 'Last update: 20.01.2027')).toEqual(closed);
  expect(await hear('2027-01-20T07:00', '2027-01-20T08:00')).toEqual(open);
  expect(await hear('Last update: 20.01.2027', '2027-01-19T07:00'), 'read anew').toEqual(closed);
});

test('a map at rest hears of lifts that open, unless nobody sees it', async () => {
  const { files, feed, page, status, pass } = world();
  let shown = ['abc'];
  // Following alone starts no timer; the `want` below does. The callback is asked anew at each
  // look, so assigning `shown` is enough to change what is followed.
  status.follow(() => shown);
  const isClosedAfter = async (liftStatus: string) => {
    files['feeds/talberg/data?lang=en'] = feed(liftStatus);
    // Twelve minutes contain a look, made once a minute, that falls after the ten-minute rest.
    await pass(12 * MINUTE_MS);
    return status.closed(LIFT);
  };
  status.want('abc');
  await pass(0);
  expect(await isClosedAfter('open')).toBe(false);
  expect(await isClosedAfter('closed')).toBe(true);
  shown = [];
  expect(await isClosedAfter('open')).toBe(true);
  shown = ['abc'];
  page.hidden = true;
  expect(await isClosedAfter('open')).toBe(true);
});

test('an area tells which resorts speak for it, and whether that is known yet', async () => {
  const { files, status, pass } = world();
  const nobody = { mapped: false, loading: false, fail: null };
  expect(status.state('abc')).toMatchObject({ mapped: null, loading: true });
  status.want('abc');
  await pass(0);
  expect([status.state('abc'), status.state('other')]).toEqual([
    { ...nobody, mapped: true },
    nobody,
  ]);
  expect(await status.info('abc')).toMatchObject([
    { name: 'Talberg', url: 'https://talberg.example', counts: { lifts: { open: 0, total: 1 } } },
  ]);

  // Without `resorts` the list is refused before it replaces the old one, so the area keeps its
  // resort.
  files['./status/index.json'] = {};
  await pass(31 * MINUTE_MS);
  expect(await status.info('abc')).toHaveLength(1);
});

test('a word of yesterday bears its date, also by a clock that still has yesterday', () => {
  const nowMs = Date.UTC(2027, 0, 20, 9);
  const slowMs = nowMs - 24 * 60 * MINUTE_MS;
  // Pairs device time with true time: the device believes it is the 19th when it is the 20th.
  setSiteClock([slowMs, slowMs], [nowMs, nowMs]);
  expect(updatedText('2027-01-19T09:50:00', slowMs, null)).toBe('19 Jan 09:50');
  expect(momentText(slowMs, slowMs, null)).toBe('10:00');
  // Beside another day, a bare hour would pass for that day's.
  const told = ['2027-01-20', '2027-01-21'].map((day) =>
    updatedText('2027-01-20T07:10:00', slowMs, day),
  );
  expect(told).toEqual(['07:10', '20 Jan 07:10']);
  setSiteClock([0, 0], [0, 0]);
});

test('on a device whose clock is days slow, the resort’s word is new, and holds when its feed fails later', async () => {
  // Starts the device at 07:00 on 12 January, eight days and three hours behind the time set
  // below. Uncorrected, the saved word would have been got before nine and would not hold;
  // corrected, it was got at 10:00.
  const { files, status, pass, atDevice } = world(7 - 8 * 24);
  const sentMs = Date.UTC(2027, 0, 20, 9);
  setSiteClock([atDevice(), atDevice()], [sentMs, sentMs]);
  status.want('abc');
  await pass(0);
  expect([status.closed(LIFT), status.of(LIFT)?.stale]).toEqual([true, false]);
  files['feeds/talberg/data?lang=en'] = undefined;
  await pass(11 * MINUTE_MS);
  status.want('abc');
  await pass(0);
  expect([status.closed(LIFT), status.of(LIFT)?.savedAt]).toEqual([true, expect.any(Number)]);
  setSiteClock([0, 0], [0, 0]);
});

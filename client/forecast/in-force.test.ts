/*
 * Runs the watch over the forecast in force against a faked clock, link, cache and tab, and checks
 * which day ends up shown. One helper opens a page with three ready rows and the real page glue;
 * the other builds its calendar from a served list, for the cases about clocks and midnight. Both
 * go through start, then firstDay, then the end of the first pass, because refreshes and day
 * changes do nothing before that. Tests then change the link, the list or the time and call a
 * refresh or report a comparison. The recurring rule is that a day the page gave follows today,
 * while a day someone chose stays.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { dayRow } from '../app/days/fake-forecast.ts';
import { createForecastPage } from '../app/days/new-forecast.ts';
import type { ShellContext } from '../app/shell-context.ts';
import { shellNews } from '../app/shell-news.ts';
import { innsbruckToday } from '../core/days/dates.ts';
import { setSiteClock } from '../core/days/site-clock.ts';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import type { ImageryRegistry } from '../ground/pictures/imagery-registry.ts';
import { startState } from '../map/app-state.ts';
import { fakeCaches } from '../sw/fake-caches.ts';
import { createSiteKeeper } from '../sw/site-keeper.ts';
import { buildRows } from './calendar.ts';
import { createForecastInForce } from './in-force.ts';
import { createIndexes } from './indexes.ts';
import type { FieldEntry } from './records.ts';

afterEach(() => vi.unstubAllGlobals());

const COPY = { 'X-From-SW-Cache': '1' };
const PHONE_COPY = { 'X-Velmora-Offline': '1' };

/** A page that opened on a saved forecast, on 20 January, while the device believes in its link. */
async function setUp(
  cells: readonly string[] = [],
  copies: readonly string[] | null = null,
  saved: Record<string, string> = COPY,
  device = { onLine: true },
) {
  const runtime = fakeRuntime();
  const page = new EventTarget();
  const cameBack = vi.fn();
  page.addEventListener('online', cameBack);
  vi.stubGlobal('window', page);
  vi.stubGlobal('document', { baseURI: 'https://brelkan.example/' });
  vi.stubGlobal('navigator', device);
  vi.stubGlobal('caches', {
    // The addresses of the files that the device has kept. The day that opens without a network is
    // found from them.
    open: async () => ({ keys: async () => cells.map((url) => ({ url })) }),
  });
  const current = { generated: '2027-01-19T08:00:00Z', dates: {} };
  const link = { isUp: false };
  // The link is looked up at each call, so a test can raise or cut it between two looks. The list
  // stays the same, hence a look after the link is back finds nothing newer and merely ends the
  // offline state.
  vi.stubGlobal('fetch', async () => {
    const headers = link.isUp ? undefined : saved;
    return new Response(JSON.stringify(current), { headers });
  });
  // Indexes 0, 1 and 2 get rel -2, -1 and 0, so today, 20 January, is index 2 in the expectations
  // below.
  const rows = ['2027-01-18', '2027-01-19', '2027-01-20'].map((date, at) =>
    dayRow(date, { rel: at - 2, today: '2027-01-20' }),
  );
  // S.rows and the returned rows are one array, so a push or pop shows in the page at once. Tests
  // that need the old calendar to last until the next layRows first give S.rows a copy.
  const S = { ...startState({} as ImageryRegistry, 1), rows, dateIdx: 0 };
  const ctx = {
    S,
    runtime,
    q: new URLSearchParams(),
    roots: { DATA_LIVE: './data', FOREIGN: {} },
    $: () => ({}),
    map: { castShadows: { setTime() {} }, loadSky() {}, updateLOD: async () => {} },
    news: shellNews(),
    neighbours: {
      wxPreview: { active: false, rebase() {} },
      phone: { copies: () => copies },
      spot: { forgetAnswers() {} },
    },
    setDate: async (index: number) => {
      S.dateIdx = index;
    },
  } as unknown as ShellContext;
  const tree = {
    renew: async () => {},
    forgetSnow() {},
    waitForIngest: async () => {},
    layRows: () => void (S.rows = rows),
  };
  const refresh = createForecastInForce(
    { ...ctx, net: { listeners: new Set() }, tree },
    createForecastPage(ctx, {
      invalidateDateList() {},
      updateFreshness() {},
      loadAccuracy: async () => {},
      writeHour() {},
    }),
  );
  await refresh.start({ failed() {}, triesAgain() {} });
  // While this is true, refreshCurrent reads nothing and settleDay leaves the day alone.
  S.firstPass = false;
  return { S, link, rows, runtime, refresh, cameBack };
}

test.each([
  ['a slow link passes for none', true],
  ['a device has no network', false],
])('%s only until the page has started', async (_, onLine) => {
  const device = { onLine };
  // Both cases start offline, so firstDay(null) gives the 19th, the last day with a kept file.
  // Once the link is up, afterStart reads again, the network counts as heard, and the given day
  // moves on from index 1 to 2.
  const { S, link, refresh } = await setUp([fileOf('19')], null, COPY, device);
  S.dateIdx = await refresh.firstDay(null);
  expect(S.dateIdx).toBe(1);
  device.onLine = true;
  link.isUp = true;
  await refresh.afterStart();
  expect([S.offline, S.dateIdx]).toEqual([false, 2]);
});

test.each([
  ['a browser', COPY],
  ['a phone', PHONE_COPY],
])('%s without a network stays on today when a link names it', async (_, saved) => {
  const { S, refresh } = await setUp([], [fileOf('19')], saved);
  // A day that was asked for by name is not recorded as given by the page, so settleDay has
  // nothing to move, even though the copies are of the 19th.
  S.dateIdx = await refresh.firstDay('2027-01-20');
  await refresh.afterStart();
  refresh.noteRevalidation(false);
  // noteRevalidation does not wait for settleDay. One turn of the real timer gives a wrong move
  // the chance to happen before the check.
  await new Promise((done) => setTimeout(done));
  expect([S.offline, S.dateIdx]).toEqual([true, 2]);
});

test('a page on a saved forecast finds out by itself that a dead link is back', async () => {
  const { S, link, runtime, cameBack } = await setUp();
  await runtime.advance(20_000);
  // The next look is planned only after the last answer has been handled, which takes promises and
  // not fake time. Pauses double from 5 to 10 to 20 seconds, so looks fall due at about 5, 15 and
  // 35 seconds, and the second advance, to 40, covers the one that finds the link.
  await vi.waitFor(() => expect(runtime.waiting()).toBe(1));
  expect(S.offline).toBe(true);
  link.isUp = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(S.offline).toBe(false));
  expect(cameBack).toHaveBeenCalledTimes(1);
  // A good answer also cancels the retry; a timer left here would mean that the page keeps asking.
  expect(runtime.waiting()).toBe(0);
});

test('a phone whose copy could not be compared looks again by itself', async () => {
  const { S, link, runtime, refresh, cameBack } = await setUp([], null, PHONE_COPY);
  refresh.noteRevalidation(false);
  expect(S.offline).toBe(true);
  link.isUp = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(S.offline).toBe(false));
  expect(cameBack).toHaveBeenCalledTimes(1);
});

test('without a network the last day opens whose snow is there, and today follows', async () => {
  const { S, link, refresh } = await setUp(['data/x/2027-01-19/2027011900/cells/a.nq.gz']);
  expect(await refresh.firstDay('2027-01-18')).toBe(0);
  S.dateIdx = await refresh.firstDay(null);
  expect(S.dateIdx).toBe(1);
  // Index 2 differs from the given 19th and stays as a choice. Index 1 is the given day again, so
  // it is settled anew, but offline that yields the 19th once more. Ending on it is what lets the
  // page follow to today below.
  for (const chosen of [2, 1]) {
    S.dateIdx = chosen;
    await refresh.refreshCurrent();
    expect(S.dateIdx).toBe(chosen);
  }
  link.isUp = true;
  await refresh.refreshCurrent();
  expect(S.dateIdx).toBe(2);
});

test('a phone that opens on an old copy goes to today once the map stands, whenever the news came', async () => {
  const { S, link, rows, refresh } = await setUp([], null, PHONE_COPY);
  // Takes today out of the calendar in use, so that the start can give no later day than the 19th.
  // It is put back before the news comes.
  const today = rows.pop()!;
  expect(S.offline).toBe(false);
  S.dateIdx = await refresh.firstDay(null);
  expect(S.dateIdx).toBe(1);
  rows.push(today);
  link.isUp = true;
  await refresh.afterStart();
  expect(S.dateIdx).toBe(2);
});

test('a phone keeps the day that has ended until its copy has been compared', async () => {
  const { S, rows, runtime, refresh } = await setUp([], null, PHONE_COPY);
  S.dateIdx = await refresh.firstDay(null);
  // Keeps the old calendar in use while the shared array is rewritten for the 21st. The difference
  // between the two is how refreshCurrent sees that the day is over.
  S.rows = [...rows];
  const today = '2027-01-21';
  const renamed = rows.map((row) => ({ ...row, rel: row.rel - 1, today }));
  rows.splice(0, 3, ...renamed, dayRow(today, { rel: 0, today }));
  runtime.sleep(DAY_MS);
  await refresh.refreshCurrent();
  // The new calendar is in use, but the answer was again the phone's copy, so nothing has been
  // heard since midnight and the 20th stays. The comparison below counts as hearing, and index 3
  // follows.
  expect(S.dateIdx).toBe(2);
  refresh.noteRevalidation(true);
  await vi.waitFor(() => expect(S.dateIdx).toBe(3));
});

test('a phone leaves a today of which it has nothing once its link has proved dead', async () => {
  const copies = ['~/data/x/2027-01-18/2027011800/cells/a.nq.gz'];
  const { S, refresh } = await setUp([], copies, PHONE_COPY);
  S.dateIdx = await refresh.firstDay(null);
  refresh.noteRevalidation(false);
  await vi.waitFor(() => expect(S.dateIdx).toBe(0));
  refresh.noteRevalidation(true);
  await vi.waitFor(() => expect(S.dateIdx).toBe(2));

  // The second loss makes the 18th the given day again. Both choices after it differ from that,
  // even today itself, so further bad news must not move them.
  refresh.noteRevalidation(false);
  await vi.waitFor(() => expect(S.dateIdx).toBe(0));
  for (const chosen of [1, 2]) {
    S.dateIdx = chosen;
    refresh.noteRevalidation(false);
    await new Promise((done) => setTimeout(done));
    expect(S.dateIdx).toBe(chosen);
  }
});

/**
 * The run in the path stays the same for every day, so what tells the files apart is the day's
 * folder and the name.
 */
const fileOf = (day: string, name = 'cells/E0110_N0470.nq.gz') =>
  `~/data/x/2027-01-${day}/2027011900/${name}`;

test.each([
  ['its snow of any place counts', [fileOf('19'), fileOf('20')], '2027-01-20'],
  ['a list of cells is no snow', [fileOf('19'), fileOf('20', 'index.json')], '2027-01-19'],
  ['days to come do not count', [fileOf('19'), fileOf('21')], '2027-01-19'],
])('for the day that opens without a network, %s', async (_, cells, opens) => {
  const { rows, refresh } = await setUp(cells);
  // Adds tomorrow to the calendar in use, so that a kept file of the 21st could be picked if days
  // to come counted.
  rows.push(dayRow('2027-01-21', { rel: 1 }));
  expect(rows[await refresh.firstDay(null)].date).toBe(opens);
});

test.each([
  ['goes on to a day whose snow was read ahead', ['20', '21'], '2027-01-21'],
  ['stays on a day that is all it has', ['20'], '2027-01-20'],
])('who wakes up without a network %s', async (_, days, shown) => {
  const { S, rows, runtime, refresh } = await setUp(days.map((day) => fileOf(day)));
  S.dateIdx = 2;
  S.rows = [...rows];
  const today = '2027-01-21';
  const renamed = rows.map((row) => ({ ...row, rel: row.rel - 1, today }));
  rows.splice(0, 3, ...renamed, dayRow(today, { rel: 0, today }));
  runtime.sleep(DAY_MS);
  // Two looks at once, as when several events wake a page. The first lays the new calendar before
  // it waits, so the second no longer sees a day that is over. Its later generation makes the
  // first one's answer void, yet both settle the day and must agree.
  await Promise.all([refresh.refreshCurrent(), refresh.refreshCurrent()]);
  expect(S.rows[S.dateIdx].date).toBe(shown);
});

test('a page that gets an older list from its device knows that it has no network', async () => {
  const { S, link, refresh, runtime } = await setUp();
  link.isUp = true;
  await refresh.refreshCurrent();
  expect(S.offline).toBe(false);
  // Makes the list in use a day newer than the one served, so the next answer from the device
  // counts as outdated. That path keeps the newer list but still marks the page offline.
  S.current = { ...S.current!, generated: '2027-01-20T08:00:00Z' };
  link.isUp = false;
  await refresh.refreshCurrent();
  expect(S.offline).toBe(true);
  // Without this the answer of the live link would count as outdated as well, and refresh would
  // return before it clears the offline state.
  S.current = { ...S.current!, generated: '2027-01-19T08:00:00Z' };
  link.isUp = true;
  await runtime.advance(30_000);
  await vi.waitFor(() => expect(S.offline).toBe(false));
});

test.each([
  ['a browser', COPY],
  ['a phone', PHONE_COPY],
])('%s reads again the snow that stood in for the network, once that is back', async (_, saved) => {
  const { S, link, refresh } = await setUp([], null, saved);
  const field = { w: 1, h: 1 } as FieldEntry;
  S.fields.map.set('older', { ...field, standsIn: true });
  S.fields.map.set('newest', field);
  await refresh.refreshCurrent();
  refresh.noteRevalidation(false);
  expect([...S.fields.map.keys()]).toEqual(['older', 'newest']);
  // Fields that stand in make a look due only while the page is online. Offline, the retry timer
  // does that work.
  expect(refresh.isLookDue()).toBe(false);
  // A browser learns of the network by reading the list again, a phone by the comparison of its
  // copy. Both ways drop the field that stood in and leave the other.
  link.isUp = saved === COPY;
  if (link.isUp) await refresh.refreshCurrent();
  else refresh.noteRevalidation(true);
  expect([...S.fields.map.keys()]).toEqual(['newest']);
});

test('without a network, a phone opens on the last day of which it has copies', async () => {
  const copies = ['~/data/x/2027-01-18/2027011800/cells/a.nq.gz'];
  const { refresh } = await setUp([], copies, { ...PHONE_COPY, ...COPY });
  expect(await refresh.firstDay(null)).toBe(0);
});

const DAY_MS = 86_400_000;
/**
 * Noon in Innsbruck, where winter time is one hour ahead of UTC. Half of DAY_MS later it is
 * exactly midnight, the start of 21 January there.
 */
const NOON_MS = Date.UTC(2027, 0, 20, 11);

interface OpenedPage {
  readonly deviceMs: number;
  /** As the list calls it, and when its server says that it was sent. */
  readonly today: string;
  readonly sentMs?: number;
  /** Of a list that only the page's address names. */
  readonly foreignRoot?: string;
  readonly isCopy?: boolean;
}

async function openToday({ deviceMs, today, sentMs, foreignRoot, isCopy }: OpenedPage) {
  // The site clock is shared by the whole module and outlives a page, so a correction from one
  // test would shift the next.
  setSiteClock([0, 0], [0, 0]); // other pages may have set it
  const runtime = fakeRuntime(deviceMs);
  vi.stubGlobal('document', { baseURI: 'https://brelkan.example/' });
  vi.stubGlobal('navigator', { onLine: true });
  const dates = Object.fromEntries(
    ['19', '20', '21'].map((day) => [`2027-01-${day}`, { coarse_120m: { run: '2027012000' } }]),
  );
  vi.stubGlobal('fetch', async () => {
    // The server's time moves on with the fake ticks, not with the device's clock, so the two keep
    // the same distance after an advance.
    const sent = sentMs && new Date(sentMs + runtime.ticksMs());
    const headers = new Headers(sent ? { Date: sent.toUTCString() } : undefined);
    if (isCopy) headers.set('X-From-SW-Cache', '1');
    return new Response(JSON.stringify({ today, dates }), { headers });
  });
  const S = startState({} as ImageryRegistry, 1);
  const forecast = createForecastInForce(
    {
      S,
      runtime,
      q: new URLSearchParams(),
      net: { listeners: new Set() },
      roots: {
        DATA_LIVE: foreignRoot ?? './data',
        DATA_BETA: undefined,
        DATA_FIXTURE: '',
        DATA_ST: '',
        FOREIGN: foreignRoot ? { [foreignRoot]: new URL(foreignRoot).host } : {},
      },
      tree: {
        renew: async () => {},
        forgetSnow() {},
        waitForIngest: async () => {},
        // Today is asked for at each call, so a calendar laid after midnight or after a clock
        // correction gets the new day.
        layRows: (current) => void (S.rows = buildRows(current, innsbruckToday(runtime.nowMs()))),
      },
    },
    {
      lastDayOnDevice: async () => undefined,
      chosenDay: () => S.dateIdx,
      updateFreshness() {},
      todayEnded() {},
      manifestChanged() {},
      renewed() {},
      rowsChanged: (index) => void (S.dateIdx = index),
      snowForgotten() {},
    },
  );
  await forecast.start({
    // Throwing here makes start reject. Otherwise it would wait for a pause on a clock that nobody
    // advances.
    failed(error) {
      throw error;
    },
    triesAgain() {},
  });
  S.dateIdx = await forecast.firstDay(null);
  S.firstPass = false;
  const shown = () => [S.rows[S.dateIdx]?.date, S.rows[S.dateIdx]?.rel];
  return { S, forecast, runtime, shown };
}

test.each([
  ['right', 0, true],
  ['a day behind', -DAY_MS, true],
  ['a day ahead', DAY_MS, true],
  ['a day behind, which only the forecast tells', -DAY_MS, false],
])(
  'today is the same on a device whose clock is %s, and ends as the site says',
  async (_, aheadMs, isTold) => {
    const { forecast, runtime, shown } = await openToday({
      deviceMs: NOON_MS + aheadMs,
      today: '2027-01-20',
      ...(isTold && { sentMs: NOON_MS }),
    });
    expect(shown()).toEqual(['2027-01-20', 0]);
    // The list goes on naming the 20th. Where the server's time is told, that brings the 21st; in
    // the last case the device has just reached the 20th by its own clock.
    await runtime.advance(DAY_MS / 2);
    await forecast.refreshCurrent();
    // Nothing but the next forecast tells that clock of a new day.
    expect(shown()).toEqual([isTold ? '2027-01-21' : '2027-01-20', 0]);
  },
);

test('a tab that goes on to the next day in the back may be dropped there', async () => {
  const { forecast, runtime } = await openToday({
    deviceMs: NOON_MS,
    today: '2027-01-20',
    sentMs: NOON_MS,
  });
  forecast.noteToday();
  await runtime.advance(DAY_MS / 2);
  await forecast.refreshCurrent();
  expect(runtime.tab.read('brelkan.today')).toBe('2027-01-21');
});

test('who has left today before midnight can look it up the next day', async () => {
  const { S, forecast, runtime, shown } = await openToday({
    deviceMs: NOON_MS,
    today: '2027-01-20',
    sentMs: NOON_MS,
  });
  const choose = (day: string) => void (S.dateIdx = S.rows.findIndex(({ date }) => date === day));
  // Leaving today before midnight matters: at the change of day the 19th is neither today nor the
  // given day, so the page forgets what it gave. Otherwise the 20th, chosen afterwards, would be
  // carried on to the 21st.
  choose('2027-01-19');
  await runtime.advance(DAY_MS / 2);
  await forecast.refreshCurrent();
  choose('2027-01-20');
  await forecast.refreshCurrent();
  expect(shown()).toEqual(['2027-01-20', -1]);
});

test.each([
  ['a folder for each run', 'coarse_120m/2027-01-20/{run}'],
  ['one file for all runs', 'coarse_120m/2027-01-20.json'],
])('on a dying link, a newer list leaves the older snow until it is back: %s', async (_, file) => {
  const { S, forecast, runtime } = await openToday({ deviceMs: NOON_MS, today: '2027-01-20' });
  const site = { run: '2027012000', isDying: false };
  const works: Promise<unknown>[] = [];
  const keeper = createSiteKeeper({
    scope: 'https://brelkan.example/',
    caches: fakeCaches(),
    nowMs: runtime.nowMs,
    pause: () => new Promise(() => {}),
    // Collects the work that goes on after an answer, so that look can wait for it before the next
    // step.
    hold: (work) => void works.push(work),
    async read(asked) {
      const { run, isDying } = site;
      const path = file.replace('{run}', run);
      // The run's last two digits become the hour: 2027012012 gives 12:00, newer than the 00:00 of
      // 2027012000, so the second look puts a new list in force.
      const generated = `2027-01-20T${run.slice(-2)}:00:00Z`;
      const list = { generated, dates: { '2027-01-20': { coarse_120m: { run, path } } } };
      const isList = String(typeof asked === 'string' ? asked : asked.url).endsWith('current.json');
      // The list still gets through while all else fails, which leaves a new list beside the snow
      // of the older run.
      if (isDying && !isList) throw new TypeError('Failed to fetch');
      return Response.json(isList ? list : { run, cells: ['E0110_N0470'] });
    },
  });
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('fetch', (path: string) => {
    const { href: url } = new URL(path, 'https://brelkan.example/');
    return keeper.answer({ url, method: 'GET', mode: 'cors', cache: 'default' });
  });
  const { loadIndex } = createIndexes(S, { fetchJSON });
  async function look(): Promise<string | undefined> {
    await forecast.refreshCurrent();
    // As a chart does, whatever day the map shows.
    const coarse = await loadIndex(S.rows[S.dateIdx].coarse);
    await Promise.all(works);
    return coarse?.run;
  }
  expect(await look()).toBe('2027012000');
  Object.assign(site, { run: '2027012012', isDying: true });
  expect(await look()).toBe('2027012000');
  site.isDying = false;
  // The list has not changed since the last look. The index is read anew because the one in use
  // was a copy, and after that no look is due.
  expect(await look()).toBe('2027012012');
  expect(forecast.isLookDue()).toBe(false);
});

test.each([
  ['yesterday', '2027-01-19', -DAY_MS],
  ['tomorrow', '2027-01-21', DAY_MS],
])('a list from another host that takes %s for today sets no clock', async (_, today, aheadMs) => {
  const { forecast, runtime, shown } = await openToday({
    deviceMs: NOON_MS,
    today,
    sentMs: NOON_MS + aheadMs,
    foreignRoot: 'https://data.example/d',
  });
  expect(shown()).toEqual(['2027-01-20', 0]);
  // The start and a later look take in the answer by different paths, so both are checked.
  await forecast.refreshCurrent();
  expect([...shown(), innsbruckToday(runtime.nowMs())]).toEqual(['2027-01-20', 0, '2027-01-20']);
});

test('a copy of yesterday sets no clock', async () => {
  const { runtime } = await openToday({
    deviceMs: NOON_MS,
    today: '2027-01-19',
    sentMs: NOON_MS - DAY_MS,
    isCopy: true,
  });
  // The time of sending is passed to the site clock only for an answer that came from the network,
  // so yesterday's stamp on a copy must not count.
  expect(innsbruckToday(runtime.nowMs())).toBe('2027-01-20');
});

/*
 * Runs the forecast, day and refresh modules against a made-up site, clock and cache, and checks
 * which day and whose snow a visitor sees while files are missing, broken or late. What outlives a
 * page belongs to the world: the clock, the stored answers, and the site, whose `fault` and
 * `publishedOn` a test changes between steps. Each visit wires a fresh page into that world and
 * starts it without waiting for it. A test then moves the clock with `pass`, which also lets
 * answers settle, and reads the outcome through `shown` and `told`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { addDays, innsbruckToday } from '../../core/days/dates.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { Net } from '../../core/net/net.ts';
import { buildRows, dayLabel } from '../../forecast/calendar.ts';
import { createForecast } from '../../forecast/forecast.ts';
import { createForecastInForce } from '../../forecast/in-force.ts';
import type { ForecastManifest } from '../../forecast/records.ts';
import type { ImageryRegistry } from '../../ground/pictures/imagery-registry.ts';
import { startState } from '../../map/app-state.ts';
import type { MapSettings } from '../../map/env.ts';
import { mapAlone } from '../../map/map-alone.ts';
import { readDay } from '../../map/plan/day-indexes.ts';
import { fakeCaches } from '../../sw/fake-caches.ts';
import { createDayChange } from '../days/change-day.ts';
import { createDayNotice } from '../days/day-notice.ts';
import { createForecastPage } from '../days/new-forecast.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import { installRefresh } from '../refresh.ts';
import type { ShellContext } from '../shell-context.ts';
import { shellNews } from '../shell-news.ts';

// Each world replaces `fetch`, `caches`, `navigator` and `document` globally, and they would
// otherwise reach into the next test.
afterEach(() => vi.unstubAllGlobals());

/**
 * Ten in the morning in Innsbruck, which is an hour ahead of UTC in January.
 */
const MORNING_MS = Date.UTC(2027, 0, 20, 9);
const EXAMPLE = 'fixtures';
/** Of an answer that stands in for the network. */
const COPY = { 'X-From-SW-Cache': '1' };

/** Of one morning: the days from a week before to three after it. */
function manifestOf(today: string): ForecastManifest {
  // The run is named by its day and hour: 2027-01-20 gives 2027012000. Every day of one manifest
  // carries the same run, so a path shows both the day and how old its forecast is.
  const run = `${today.replaceAll('-', '')}00`;
  const days = Array.from({ length: 11 }, (_, at) => addDays(today, at - 7));
  const dayOf = (date: string) => ({
    dezorozer_30m: { run, lead_h: 0, path: `30m/${date}/${run}` },
  });
  return {
    generated: `${today}T05:00:00Z`,
    dates: Object.fromEntries(days.map((date) => [date, dayOf(date)])),
  };
}

/**
 * Gives the answer that replaces the site's own for a URL, or undefined to let the site answer. A
 * promise that never settles plays a dead link.
 */
type Fault = (url: string) => Response | Promise<Response> | undefined;

/** A site that publishes at six, and a device that remembers its visits. */
function createWorld(startMs = MORNING_MS) {
  const runtime = fakeRuntime(startMs);
  const stores = fakeCaches();
  const site = { fault: (() => undefined) as Fault, publishedOn: innsbruckToday(startMs) };
  vi.stubGlobal('caches', stores);
  // `onLine` stays true in all tests, so an outage shows itself only through the answers.
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('document', { baseURI: 'https://brelkan.example/' });
  // Looks at `site` anew for each request, so a test can publish a run or break a file under a
  // page that is already open.
  vi.stubGlobal('fetch', async (url: string) => {
    const isManifest = url.endsWith('current.json');
    const file = isManifest ? manifestOf(site.publishedOn) : { cells: ['E0111_N0469'] };
    return site.fault(url) ?? new Response(JSON.stringify(file));
  });

  /** Answers need more than a turn of promises. */
  async function pass(steps: number, look = () => {}, stepMs = 1000): Promise<void> {
    // The clock moves first and the answers settle after it, so `look` sees the state at the end
    // of each step. What comes and goes within a step stays unseen.
    for (let step = 0; step < steps; step++) {
      await runtime.advance(stepMs);
      for (let turn = 0; turn < 6; turn++) await new Promise((done) => setImmediate(done));
      look();
    }
  }

  const passMinutes = (minutes: number) => pass(minutes, undefined, 60_000);
  const net = new Net(runtime.ticksMs);

  function visit(address = new URLSearchParams()) {
    const page = new EventTarget();
    // A new event target for each visit: events sent to the later page do not reach listeners of
    // the earlier one. The methods are bound because a bare global call would bring no target as
    // `this`.
    vi.stubGlobal('window', page);
    for (const name of ['addEventListener', 'removeEventListener'] as const) {
      vi.stubGlobal(name, page[name].bind(page));
    }
    const element = () => ({ hidden: true, textContent: '', addEventListener() {} });
    const [title, line, button] = [element(), element(), element()];
    const notice = {
      ...element(),
      querySelectorAll: () => [title, line],
      querySelector: () => button,
    };
    const S = startState({} as ImageryRegistry, 10);
    const QUALITY = { slowNet: true };
    const env = mapAlone({ S, QUALITY, runtime } as unknown as MapSettings);
    let plans = 0;
    const map = {
      async updateLOD() {
        const plan = ++plans;
        const { row, ix, hasSnow, errors } = await readDay(env, {} as never);
        // Days can change while an index is still being read. Only the latest read may write
        // `S.ix`, or a slow answer would lay an old day's snow under the new row.
        if (plan !== plans) return;
        S.ix = ix;
        env.updateDayNotice(row, hasSnow, errors);
      },
      castShadows: { setTime() {} },
      loadSky() {},
      ovShowing: () => false,
    };
    const ctx = {
      S,
      env,
      map,
      runtime,
      q: address,
      news: shellNews(),
      roots: { DATA_LIVE: 'data', DATA_FIXTURE: EXAMPLE, FOREIGN: {} },
      neighbours: fakeNeighbours(),
      closeSheet() {},
      setDepthScaleNow() {},
      renderDatePill() {},
      syncLabelRoom() {},
      reloadStations() {},
      schedulePrefetch() {},
      ovDay: async () => false,
      $: (id: string) => (id === 'dayNotice' ? notice : element()),
    } as unknown as ShellContext;
    Object.assign(env, createForecast(S, { fetchJSON, nq: {} as never }));
    const dayNotice = createDayNotice(ctx);
    // Must follow the assignment above, and comes before the start below, because `updateLOD`
    // reports each finished read through `env`.
    env.updateDayNotice = dayNotice.updateDayNotice;
    const nothing = () => {};
    const parts = { ...dayNotice, selectDateInList: nothing, paintIngest: nothing };
    Object.assign(
      ctx,
      createDayChange(ctx, { ...parts, writeDate: (iso) => address.set('date', iso) }),
    );
    const tree = {
      renew: async () => {},
      forgetSnow() {},
      waitForIngest: async () => {},
      // Lays the rows by the world's clock, not the real one, so the same manifest gives other day
      // labels after midnight.
      layRows: (current: ForecastManifest) =>
        void (S.rows = buildRows(current, innsbruckToday(runtime.nowMs()))),
    };
    const forecastPage = createForecastPage(ctx, {
      invalidateDateList: nothing,
      updateFreshness: nothing,
      loadAccuracy: async () => {},
      writeHour: nothing,
    });
    // The spread copies what `ctx` holds at this moment, so the methods of the day change have to
    // be in it already.
    const forecast = createForecastInForce({ ...ctx, net, tree }, forecastPage);
    const document = Object.assign(new EventTarget(), {
      visibilityState: 'visible' as DocumentVisibilityState,
    });
    const show = (state: DocumentVisibilityState) => {
      document.visibilityState = state;
      document.dispatchEvent(new Event('visibilitychange'));
    };
    installRefresh(ctx, forecast, Object.assign(page, { document }));

    let splash = '';
    // Not awaited: with a dead link the start may hang, and the test must still be able to move
    // the clock. A caller therefore has to `pass` some time before it relies on rows or a chosen
    // day.
    void (async () => {
      S.firstPass = true;
      await forecast.start({
        failed: () => void (splash = 'no forecast'),
        triesAgain: () => void (splash = ''),
      });
      const first = await forecast.firstDay(address.get('date'));
      S.firstPass = false;
      await ctx.setDate(first, { fromUser: false });
      await forecast.afterStart();
    })();

    /** The name that the day goes by, and whose snow lies under it. */
    const shown = () => {
      // The root comes from the index that was read and the path from the current row. Without a
      // row the answer is null, which some tests expect while nothing has come yet.
      const row = env.row();
      const snow = S.ix?.fine;
      return row && `${dayLabel(row)}: ${snow ? `${snow.root}/${row.fine?.path}` : 'no snow'}`;
    };
    const told = () => splash || (notice.hidden ? '' : title.textContent);
    return { S, ctx, shown, told, show };
  }

  return { site, net, pass, passMinutes, visit };
}

const BROKEN: Readonly<Record<string, () => Response>> = {
  'a 404': () => new Response('', { status: 404 }),
  'a 503': () => new Response('', { status: 503 }),
  'half a file': () => new Response('{"cells": ["E01'),
  'JSON of another kind': () => new Response('{"error": "none"}'),
};

const TODAY = 'Today: data/30m/2027-01-20/2027012000';

// Four answers, two durations, two files and two kinds of visit make 32 cases.
test.each(
  Object.keys(BROKEN).flatMap((answer) =>
    [5, 60].flatMap((seconds) =>
      ['data/current.json', 'index.json'].flatMap((file) =>
        [false, true].map((isLater) => ({ answer, seconds, file, isLater })),
      ),
    ),
  ),
)(
  '$answer in place of $file for $seconds s (later visit: $isLater): no old snow as today, and the new one soon',
  async ({ answer, seconds, file, isLater }) => {
    const { site, pass, visit } = createWorld();
    if (isLater) {
      // The earlier visit leaves yesterday's manifest on the device. It reaches to 2027-01-22, so
      // it can still name today, but with run 2027011900.
      site.publishedOn = '2027-01-19';
      visit();
      await pass(2);
      site.publishedOn = '2027-01-20';
    }
    // The example forecast stays readable, so that falling back on it remains possible while the
    // live files are broken.
    site.fault = (url) =>
      url.endsWith(file) && !url.startsWith(EXAMPLE) ? BROKEN[answer]() : undefined;
    const { shown, told } = visit();
    const seen = new Set<string | null>();
    const silent: (string | null)[] = [];
    await pass(seconds, () => {
      seen.add(shown());
      // Collects each second in which there was no row or no snow and neither the splash nor the
      // notice said anything. The template turns a null into text for the pattern.
      if (!told() && /^null|no snow/.test(`${shown()}`)) silent.push(shown());
    });
    site.fault = () => undefined;
    await pass(60, () => void seen.add(shown()));
    expect([shown(), told(), silent]).toEqual([TODAY, '', []]);
    const yesterdaysRun = 'Today: data/30m/2027-01-20/2027011900';
    const honest = [TODAY, yesterdaysRun, 'Today: no snow', null];
    // Besides the honest states, only the example may have been seen, and only under its own
    // label. If nothing else was seen, the check holds for the empty list.
    const named = [...seen].filter((name) => !honest.includes(name));
    expect(named.every((name) => name?.startsWith('Example, last winter: fixtures/'))).toBe(true);
  },
);

/**
 * Half past eleven at night in Innsbruck, thirty minutes before the date changes.
 */
const EVENING_MS = Date.UTC(2027, 0, 20, 22, 30);

test.each<[string, DocumentVisibilityState, number, string, string]>([
  [
    'today, in front',
    'visible',
    0,
    'Today: data/30m/2027-01-21/2027012000',
    '2027-01-21/2027012100',
  ],
  [
    'today, in the back',
    'hidden',
    0,
    'Today: data/30m/2027-01-21/2027012000',
    '2027-01-21/2027012100',
  ],
  [
    'a chosen day',
    'visible',
    -2,
    '3 days ago: data/30m/2027-01-18/2027012000',
    '2027-01-18/2027012100',
  ],
])('over midnight, %s', async (_, state, rel, atOne, run) => {
  const { site, pass, passMinutes, visit } = createWorld(EVENING_MS);
  const { S, ctx, shown, show } = visit();
  await pass(2);
  void ctx.setDate(S.dateIdx + rel);
  show(state);
  // Brings the clock to about five past one. Who was on today has moved to the 21st, still in the
  // run of the 20th; the chosen 18th stays and is now three days ago.
  await passMinutes(95);
  show('visible');
  await pass(1);
  expect(shown()).toBe(atOne);

  // Five hours more make it about five past six. The new run must be found within the next sixteen
  // minutes, and change neither the day nor its label.
  await passMinutes(5 * 60);
  site.publishedOn = '2027-01-21';
  await passMinutes(16);
  expect(shown()).toBe(`${atOne.split(':')[0]}: data/30m/${run}`);
});

test.each<[string, Fault]>([
  [
    'the device has a copy of the list',
    (url) =>
      url.endsWith('current.json')
        ? new Response(JSON.stringify(manifestOf('2027-01-20')), { headers: COPY })
        : BROKEN['a 503'](),
  ],
  ['nobody answers', () => new Promise(() => {})],
  ['all fails at once', () => Promise.reject(new TypeError('Failed to fetch'))],
])('who wakes up without a network keeps the snow that is there: %s', async (_, fault) => {
  const { site, pass, passMinutes, visit } = createWorld(EVENING_MS);
  const { shown, show } = visit();
  await pass(2);
  show('hidden');
  site.fault = fault;
  await passMinutes(8 * 60);
  show('visible');
  const seen = new Set<string | null>();
  await pass(100, () => void seen.add(shown()));
  // A single value over a hundred looks: the snow never gave way to an empty page, and the label
  // says honestly that it is yesterday's.
  expect([...seen]).toEqual(['Yesterday: data/30m/2027-01-20/2027012000']);
  site.fault = () => undefined;
  site.publishedOn = '2027-01-21';
  await pass(100);
  expect(shown()).toBe('Today: data/30m/2027-01-21/2027012100');
});

test.each([
  [0, 'Today: data/30m/2027-01-21/2027012100'],
  [-2, '3 days ago: data/30m/2027-01-18/2027012100'],
])('a tab on day %i that is loaded anew the next morning', async (rel, name) => {
  const { site, pass, passMinutes, visit } = createWorld(EVENING_MS);
  const address = new URLSearchParams();
  const { S, ctx, show } = visit(address);
  await pass(2);
  void ctx.setDate(S.dateIdx + rel);
  show('hidden');
  await passMinutes(8 * 60);
  site.publishedOn = '2027-01-21';
  // The same address object goes to the second visit, as a reload keeps the URL, so the date that
  // the first one wrote decides where this one opens.
  const { shown } = visit(address);
  await pass(2);
  expect(shown()).toBe(name);
});

test('a server that never answers keeps nobody from the forecast of an earlier visit', async () => {
  const { site, pass, visit } = createWorld();
  visit();
  await pass(2);
  // Only the manifest hangs; day indexes still answer. The list must come from what the first
  // visit stored.
  site.fault = (url) => (url.endsWith('current.json') ? new Promise(() => {}) : undefined);
  const { S, shown } = visit();
  await pass(6);
  expect([shown(), S.offline]).toEqual([TODAY, true]);
});

test('a question that was lost in a dead link is asked anew as soon as the link brings anything', async () => {
  const { site, net, pass, visit } = createWorld();
  site.fault = () => new Promise(() => {});
  const { shown } = visit();
  await pass(12);
  site.fault = () => undefined;
  await pass(3);
  // The link is well again, but the first question still hangs. Three good seconds alone have not
  // brought the forecast.
  expect(shown()).toBeNull();
  // Another download reports a byte, and this sign of life is what makes the page ask again.
  net.begin('ground', 0, '');
  net.progress('ground', 1, 0);
  await pass(2);
  expect(shown()).toBe(TODAY);
});

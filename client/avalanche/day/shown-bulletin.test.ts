/*
 * Drives the shown bulletin through days, halves, ageing issues and dead links on a fake clock,
 * with a plain table of files in place of the network. Each test opens its own page, so no choice
 * or timer passes from one to the next. Days and halves change at once, but what is read arrives
 * only when the runtime is advanced, which is why `advance(0)` stands before a look at an issue.
 * Moving the fake time alone does not tell the page's clock: `clockMoved` has to follow, and
 * `setHour` calls it itself.
 */
import { expect, test } from 'vitest';
import { OUTLINES_FILE, type RegionOutlines } from '../../bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { viennaMinutes } from '../../core/days/vienna-clock.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { BulletinDayParts } from './bulletin-day.ts';
import { createShownBulletin } from './shown-bulletin.ts';

const HOUR_MS = 3_600_000;

/** From the evening before, with level 2 in the morning and 4 in the afternoon. */
const rising = (day: string, from: string, to: string): AvalancheDayFile => ({
  day,
  bulletins: [
    {
      src: 'A',
      from: `${from}:00Z`,
      to: `${to}:00Z`,
      danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 4 }] },
    },
  ],
  regions: { here: 0 },
  coverage: { A: { status: 'ok' } },
});

/** On 20 January at 9 in Vienna. */
function open(
  files: Readonly<Record<string, AvalancheDayFile | RegionOutlines | Error>>,
  pinned: Pick<BulletinDayParts, 'day' | 'period'> = {},
) {
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, 8));
  // Null lets the page's clock run with the fake time; a number is an hour that somebody has set,
  // and fractions count: 8.5 becomes 510 minutes.
  let hour: number | null = null;
  const asked: string[] = [];
  const bulletin = createShownBulletin({
    base: '',
    nowMs: runtime.nowMs,
    setTimer: (run, ms) => runtime.after(ms, run),
    // The timer is the function that cancels it, and null before a first one was set:
    // `BulletinDay` clears its retry timer even then.
    clearTimer: (cancel) => (cancel as (() => void) | null)?.(),
    async read(url) {
      asked.push(url);
      // Looked up anew for each read, so a test can change the table after the page is open and
      // the next read meets the change.
      const json = files[url];
      if (json instanceof Error) throw json;
      // The status parts the two kinds of failure: 404 means that nothing is published, while an
      // Error from the table carries no status and `readFile` takes it for "offline".
      if (!json) throw Object.assign(new Error(), { status: 404 });
      return { json, savedAt: runtime.nowMs(), cached: false };
    },
    minutes: () => (hour === null ? viennaMinutes(runtime.nowMs()) : 60 * hour),
    hasSun: () => hour !== null,
    ...pinned,
  });
  const setHour = (to: number | null) => {
    hour = to;
    bulletin.clockMoved();
  };
  // The half that was last committed to the state, not one worked out afresh by `period()`: a
  // clock change that was never passed on would show here.
  const half = () => bulletin.days.state.period;
  return { runtime, bulletin, asked, setHour, half };
}

test("the half of the day follows the page's clock, for a day ahead too, and a press until that moves on", async () => {
  const { runtime, bulletin, setHour, half } = open({
    '/2027-01-21.json': rising('2027-01-21', '2027-01-20T16:00', '2027-01-21T16:00'),
  });
  bulletin.setDay('2027-01-21');
  await runtime.advance(0);
  expect(half()).toBe('morning');
  setHour(15);
  expect(half()).toBe('afternoon');
  // From 15 to 16 the clock stays in the afternoon, so the press holds. The step to 10 changes the
  // clock's half and ends it, and 14 then counts again.
  bulletin.showHalf('morning');
  setHour(16);
  expect(half()).toBe('morning');
  setHour(10);
  setHour(14);
  expect(half()).toBe('afternoon');
  setHour(null);
  expect(half()).toBe('morning');
});

test("noon brings today's afternoon, and not tomorrow's, though the page's clock was left at an hour of the morning", async () => {
  const { runtime, bulletin, setHour, half } = open({});
  bulletin.setDay('2027-01-20');
  // 510 minutes lie behind the 540 of nine o'clock, so `clockHalf` drops the set hour for today
  // and goes by the time itself, which five hours later is 14:00. For tomorrow no hour is past,
  // and 8 means the morning.
  setHour(8.5);
  expect(half()).toBe('morning');
  await runtime.advance(5 * HOUR_MS);
  bulletin.clockMoved();
  expect(half()).toBe('afternoon');
  setHour(8);
  expect(half()).toBe('afternoon');
  bulletin.setDay('2027-01-21');
  expect(half()).toBe('morning');
});

test("a press on tomorrow's morning is over tomorrow, though the sun was left in the afternoon", async () => {
  const { runtime, bulletin, setHour, half } = open({});
  bulletin.setDay('2027-01-21');
  // The set hour says afternoon from here to the end, so no change of it can end the press. The
  // first 14 hours lead to 23:00, still before the chosen day, the next 14 to 13:00 on it.
  setHour(17);
  bulletin.showHalf('morning');
  await runtime.advance(14 * HOUR_MS);
  bulletin.clockMoved();
  expect(half()).toBe('morning');
  await runtime.advance(14 * HOUR_MS);
  bulletin.setDay('2027-01-21', false); // in the new day's calendar
  bulletin.clockMoved();
  expect(half()).toBe('afternoon');
});

test("a press on today's morning is over at noon, though the sun was left in the afternoon", async () => {
  const { runtime, bulletin, setHour, half } = open({});
  bulletin.setDay('2027-01-20');
  setHour(15);
  bulletin.showHalf('morning');
  // Eleven o'clock, then 13:00 after the next step. The set 15 is still ahead both times, so only
  // the passing of noon can end the press.
  await runtime.advance(2 * HOUR_MS);
  bulletin.clockMoved();
  expect(half()).toBe('morning');
  await runtime.advance(2 * HOUR_MS);
  bulletin.clockMoved();
  expect(half()).toBe('afternoon');
});

test("yesterday's bulletin goes on standing in once the link is dead", async () => {
  const files: Record<string, AvalancheDayFile | Error> = {
    '/2027-01-19.json': rising('2027-01-19', '2027-01-18T16:00', '2027-01-20T16:00'),
  };
  const { runtime, bulletin } = open(files);
  bulletin.setDay('2027-01-20');
  await runtime.advance(0);
  const levels = () => bulletin.days.daily?.bulletins?.map(({ danger }) => danger);
  const before = levels();
  expect(before).toHaveLength(1);
  // From here both days are "offline" instead of missing. What was read before then stands in as
  // the held copy, and is judged again as the earlier issue it is; it runs until 17:00 in Vienna,
  // well after this hour.
  for (const day of [19, 20]) files[`/2027-01-${day}.json`] = new TypeError('Failed to fetch');
  // Long enough for the retry waits to double from 2 seconds up to their limit of 5 minutes, so
  // that many failed reads in a row are met.
  for (let minute = 0; minute < 60; minute++) {
    await runtime.advance(60_000);
    bulletin.refresh();
  }
  expect(levels()).toEqual(before);
});

test('who tells of a bulletin hears that it has ended, though nothing new has come', async () => {
  const { runtime, bulletin } = open({
    '/2027-01-20.json': rising('2027-01-20', '2027-01-19T16:00', '2027-01-20T16:00'),
  });
  bulletin.setDay('2027-01-20');
  await runtime.advance(7 * HOUR_MS);
  // Brings the afternoon before anybody listens, or the change of half would be counted as news
  // too.
  bulletin.clockMoved();
  const told: boolean[] = [];
  bulletin.listen(() => told.push(bulletin.days.hasEnded('2027-01-20T16:00:00Z')));
  // The steps reach 16:00, 17:00 and 18:00 UTC. An end that equals the present counts as ended, so
  // the first one tells it, and the later two must stay silent.
  for (let hour = 0; hour < 3; hour++) {
    await runtime.advance(HOUR_MS);
    bulletin.clockMoved();
  }
  expect(told).toEqual([true]);
});

test('outlines that could not be read are asked for again, as long as somebody listens', async () => {
  const outline = [
    [10, 47],
    [11, 47],
    [11, 48],
  ];
  const files: Parameters<typeof open>[0] = {
    '/2027-01-20.json': rising('2027-01-20', '2027-01-19T16:00', '2027-01-20T16:00'),
    [`/${OUTLINES_FILE}`]: new Error('503'),
  };
  const { runtime, bulletin } = open(files);
  const standings: string[] = [];
  bulletin.listen(() => void standings.push(bulletin.standing()));
  bulletin.setDay('2027-01-20');
  await runtime.advance(0);
  expect(standings.at(-1)).toBe('unread');
  Object.assign(files, {
    [`/${OUTLINES_FILE}`]: {
      features: [{ id: 'here', geometry: { type: 'Polygon', coordinates: [outline] } }],
    },
  });
  // Nobody calls the page in this minute: the second read has to come from a timer of its own.
  await runtime.advance(61_000);
  expect(standings.at(-1)).toBe('held');
});

test('what speaks for the other half is known too, unless it has ended by then', async () => {
  const own = open({
    '/2027-01-20.json': rising('2027-01-20', '2027-01-19T16:00', '2027-01-20T16:00'),
  });
  own.bulletin.setDay('2027-01-20');
  await own.runtime.advance(0);
  expect(own.bulletin.days.otherHalf).toMatchObject({
    period: 'afternoon',
    daily: { day: '2027-01-20' },
  });
  // 11:00 UTC is noon in Vienna. The issue of the day before holds for the morning, but judged for
  // the afternoon nothing of it is in force, so the other half stays null.
  const earlier = open({
    '/2027-01-19.json': rising('2027-01-19', '2027-01-18T16:00', '2027-01-20T11:00'),
  });
  earlier.bulletin.setDay('2027-01-20');
  await earlier.runtime.advance(0);
  expect(earlier.bulletin.days.state.kind).toBe('previous-issue');
  expect(earlier.bulletin.days.otherHalf).toBeNull();
});

test('an issue that ends at noon speaks for the morning, whichever hour was chosen before', async () => {
  const { runtime, bulletin, setHour } = open({
    '/2027-01-19.json': rising('2027-01-19', '2027-01-18T16:00', '2027-01-20T11:00'),
  });
  const standings: string[] = [];
  // Both directions are taken twice. At 15 the issue is kept only as an older view, from which 9
  // can show it; going back to 15, `periodCommit` clears the day and reads again.
  for (const hour of [15, 9, 15, 9]) {
    setHour(hour);
    bulletin.setDay('2027-01-20');
    await runtime.advance(0);
    standings.push(bulletin.days.state.kind);
  }
  expect(standings).toEqual(['absent', 'previous-issue', 'absent', 'previous-issue']);
});

test("the address's day and half give way to a choice, and not to a new calendar", () => {
  const { bulletin, half } = open({}, { day: '2027-01-18', period: 'afternoon' });
  const shown = () => `${bulletin.days.wantedDay()} ${half()}`;
  // With false the day comes from the calendar and not from a choice, so the address's day stays.
  // After the choice of the 20th that day no longer binds, and the calendar may move on to the
  // 21st.
  bulletin.setDay('2027-01-20', false);
  expect(shown()).toBe('2027-01-18 afternoon');
  bulletin.showHalf('morning');
  expect(shown()).toBe('2027-01-18 morning');
  bulletin.setDay('2027-01-20');
  bulletin.setDay('2027-01-21', false);
  expect(shown()).toBe('2027-01-21 morning');
});

test.each([
  [
    'the day that is chosen next',
    (to: ReturnType<typeof open>) => to.bulletin.setDay('2027-01-22'),
  ],
  [
    'the next day’s calendar',
    (to: ReturnType<typeof open>) => to.bulletin.setDay('2027-01-22', false),
  ],
])('a half that a link names stays through the day, and ends with %s', (_, goOn) => {
  const page = open({}, { period: 'afternoon' });
  const { bulletin, half, setHour } = page;
  bulletin.setDay('2027-01-21', false); // the link's
  bulletin.setDay('2027-01-21', false); // and by a new calendar
  bulletin.clockMoved();
  expect([half(), bulletin.chosenHalf()]).toEqual(['afternoon', 'afternoon']);
  goOn(page);
  expect([half(), bulletin.chosenHalf()]).toEqual(['morning', null]);
  // Through the afternoon and back: the link's half must not return once it has ended.
  setHour(15);
  setHour(9);
  expect(half()).toBe('morning');
});

test("a link to tomorrow's afternoon still leads there once that day has come", async () => {
  const { runtime, bulletin, half } = open({}, { period: 'afternoon' });
  bulletin.setDay('2027-01-21', false);
  // It is nine in the morning again, now on the 21st, so the clock would say morning and the
  // afternoon can only come from the link.
  await runtime.advance(24 * HOUR_MS);
  bulletin.clockMoved();
  expect(half()).toBe('afternoon');
});

test('what is read ahead of a day has its texts', () => {
  const { bulletin, asked } = open({});
  bulletin.readAhead('2027-01-21');
  // Nothing is awaited: all four are asked for at once, in this order, without waiting to learn
  // whether the day's own file exists.
  expect(asked).toEqual([
    '/2027-01-21.json',
    '/advice/2027-01-21.json',
    '/translations/2027-01-21.json',
    '/conditions/v2/2027-01-21.json',
  ]);
});

/*
 * Runs followDepartures against a fake clock, a fake page and made-up answers, and compares what
 * was asked for and what was shown, in order. The helper follow wires these together and starts at
 * once, so a test then only advances the clock, hides the page, swaps an answer or ends it, and
 * reads the two lists. Tests that change global state put it back at their end.
 */
import { expect, test, vi } from 'vitest';
import { setSiteClock } from '../../core/days/site-clock.ts';
import { viennaDay } from '../../core/days/vienna-clock.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { type Departures, followDepartures, REFRESH_MS } from './live-departures.ts';
import type { StopRecord } from './stop-record.ts';

/**
 * The operator decides for swiss here; by position alone, at 46.965 N and 11.006 E, the stop would
 * be taken for Austrian.
 */
const STOP: StopRecord = {
  lon: 11.006,
  lat: 46.965,
  x: 0,
  z: 0,
  _k: 'E0110_N0465:0',
  k: 'B',
  t: 2,
  n: 'Sölden Postplatz',
  r: '',
  o: 'PostAuto',
  sc: 0,
};
const FOUND = {
  stations: [{ id: '1', name: 'Sölden Postplatz', coordinate: { x: 46.965, y: 11.006 } }],
};
const BOARD = { stationboard: [{ to: 'Vent', stop: { departure: '2027-01-20T10:05:00+0100' } }] };

function follow(answers: Record<string, (url: string) => unknown>, stop = STOP) {
  const clock = fakeRuntime();
  const asked: string[] = [];
  const shown: string[] = [];
  const page = Object.assign(new EventTarget(), { hidden: false });
  // The flag is set before the event goes out, because the listener reads page.hidden as it runs.
  const hide = (hidden: boolean) => {
    page.hidden = hidden;
    page.dispatchEvent(new Event('visibilitychange'));
  };
  const end = followDepartures(stop, {
    clock,
    page,
    sites: { swiss: 'https://swiss.test', 'south-tyrol': 'https://tyrol.test' },
    async read(url, _, { signal } = {}) {
      // The word after /v1/ or /apb/ picks the answer, so /v1/locations?x=46.965 is noted as
      // locations.
      const [, path = ''] = /\/(?:v1|apb)\/(\w+)/.exec(url) ?? [];
      asked.push(path);
      // An answer that never comes can only end through the signal; without this race the deadline
      // would have nothing to reject.
      const aborted = new Promise((_, reject) =>
        signal?.addEventListener('abort', () => reject(new Error('aborted'))),
      );
      return Promise.race([answers[path](url), aborted]);
    },
    show: (now: Departures) => shown.push(typeof now === 'string' ? now : `${now.length} rows`),
  });
  return { clock, asked, shown, end, hide };
}

test('a stop is looked up once, and its board again each minute', async () => {
  const { clock, asked, shown, end } = follow({
    locations: () => FOUND,
    stationboard: () => BOARD,
  });
  await clock.advance(2 * REFRESH_MS);
  expect(asked).toEqual(['locations', 'stationboard', 'stationboard', 'stationboard']);
  expect(shown).toEqual(['loading', '1 rows', '1 rows', '1 rows']);
  end();
  expect(clock.waiting()).toBe(0);
});

test('a hidden board is not asked for, and one that is seen again at once', async () => {
  const { clock, asked, hide, end } = follow({
    locations: () => FOUND,
    stationboard: () => BOARD,
  });
  await clock.advance(0);
  hide(true);
  // The timer fires once while hidden, asks nothing and sets no other, so twenty minutes leave the
  // count at two.
  await clock.advance(20 * REFRESH_MS);
  expect(asked).toHaveLength(2);
  hide(false);
  // The second event finds the read of the first still under way and must not start another.
  hide(false);
  expect(asked).toHaveLength(3);
  await clock.advance(REFRESH_MS);
  expect(asked).toHaveLength(4);
  end();
  await clock.advance(REFRESH_MS);
  hide(false);
  expect(asked).toHaveLength(4);
});

test('a stop that the timetable does not know is not asked for again', async () => {
  const { clock, asked, shown } = follow({ locations: () => ({ stations: [] }) });
  await clock.advance(10 * REFRESH_MS);
  expect([asked, shown]).toEqual([['locations'], ['loading', 'uncovered']]);
  // VVT makes the stop Austrian, for which no provider is left, so it ends without even a loading
  // state.
  expect(follow({}, { ...STOP, o: 'VVT' }).shown).toEqual(['uncovered']);
});

test('where only the place speaks for a country, the neighbour’s timetable may know the stop', async () => {
  // The position falls into the Swiss box, as longitude 10.45 is just below its limit of 10.5, but
  // no operator confirms it.
  const unsure = { ...STOP, o: '', lon: 10.45, lat: 46.63 };
  const location = { id: 'it', name: 'Sölden Postplatz', coord: [unsure.lat, unsure.lon] };
  const board = { stopEvents: [{ departureTimePlanned: '2027-01-20T10:00:00Z' }] };
  const answers = {
    locations: () => ({ stations: [] }),
    XML_COORD_REQUEST: () => ({ locations: [location] }),
    XML_DM_REQUEST: () => board,
  };
  const { clock, asked, shown, end } = follow(answers, unsure);
  await clock.advance(0);
  await clock.advance(REFRESH_MS);
  // The second board goes straight to the provider that knew the stop, with neither lookup
  // repeated.
  expect(asked).toEqual([...Object.keys(answers), 'XML_DM_REQUEST']);
  expect(shown).toEqual(['loading', '1 rows', '1 rows']);
  end();
});

test('on a device whose clock is a day slow, the board is that of today', async () => {
  const stop = { ...STOP, o: '', lon: 11.35, lat: 46.5 };
  const location = { id: 'it', name: stop.n, coord: [stop.lat, stop.lon] };
  const days: unknown[] = [];
  const { clock, end } = follow(
    {
      XML_COORD_REQUEST: () => ({ locations: [location] }),
      XML_DM_REQUEST: (url) => days.push(new URL(url).searchParams.get('itdDate')),
    },
    stop,
  );
  const sentMs = clock.nowMs() + 24 * 3_600_000;
  // The lookup is already under way, but the board's date is worked out only once it has answered,
  // so the clock is set in time.
  setSiteClock([clock.nowMs(), clock.nowMs()], [sentMs, sentMs]);
  await clock.advance(0);
  expect(days).toEqual([viennaDay(sentMs).replaceAll('-', '')]);
  end();
  // The site clock outlives the test, so its shift is taken back.
  setSiteClock([0, 0], [0, 0]);
});

test('a service that hangs or fails is told, and asked less and less often until it is back', async () => {
  let locations = (): unknown => new Promise(() => {});
  const { clock, asked, shown } = follow({
    locations: () => locations(),
    stationboard: () => BOARD,
  });
  await clock.advance(REFRESH_MS / 2);
  expect(shown).toEqual(['loading', 'failed']);
  locations = () => Promise.reject(new Error('500'));
  await clock.advance(10 * REFRESH_MS);
  // The first read is aborted at 12 s, then waits of 120, 240 and 480 s follow. So it is asked at
  // 0, 132 and 372 s and next at 852 s, while the clock stands at 630 s.
  expect(asked).toHaveLength(3);
  locations = () => FOUND;
  await clock.advance(8 * REFRESH_MS);
  expect(shown.at(-1)).toBe('1 rows');
});

test('a board that failed is asked for again as soon as the network is back', async () => {
  const online = new EventTarget();
  vi.stubGlobal('addEventListener', online.addEventListener.bind(online));
  vi.stubGlobal('removeEventListener', online.removeEventListener.bind(online));
  let locations = (): unknown => Promise.reject(new TypeError('Failed to fetch'));
  const { clock, shown, end } = follow({ locations: () => locations(), stationboard: () => BOARD });
  await clock.advance(0);
  locations = () => FOUND;
  online.dispatchEvent(new Event('online'));
  await clock.advance(0);
  expect(shown).toEqual(['loading', 'failed', '1 rows']);
  end();
  online.dispatchEvent(new Event('online'));
  expect(clock.waiting()).toBe(0);
  vi.unstubAllGlobals();
});

test('what comes after the card has closed is dropped', async () => {
  const { clock, shown, end } = follow({ locations: () => FOUND, stationboard: () => BOARD });
  // Ending aborts the lookup, and the failure this causes must not be shown either.
  end();
  await clock.advance(REFRESH_MS);
  expect(shown).toEqual(['loading']);
});

/*
 * Runs the requests for driving and transit times against mock fetch functions, which give small
 * answers and let the tests see what was asked. The base addresses are passed in, so the
 * configured services are not looked up. Departure gets a fixed time for now, so its results do
 * not depend on when the tests run.
 */
import { expect, test, vi } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { carTimes } from './by-car.ts';
import { departure, indexStops, transitReach, transitTo } from './by-transit.ts';

const HOME: LonLat = [11.4, 47.26];

test('asks for driving times in turn, 90 starts at once, and knows starts without a road', async () => {
  const asked: string[][] = [];
  let isAnswering = false;
  const fetch = vi.fn(async (input: RequestInfo | URL) => {
    expect(isAnswering).toBe(false);
    isAnswering = true;
    const places = String(input).split('/driving/')[1]!.split('?')[0]!.split(';');
    asked.push(places);
    // Keeps this request open long enough for a second one to meet the raised flag; without the
    // wait, the flag would be down again before another call could see it.
    await Promise.resolve();
    isAnswering = false;
    // Place 0 is the reader's own, so the start at place 1 takes 60 s and the next has no road.
    const seconds = places.map((_, i) => (i === 2 ? null : 60 * i));
    return Response.json({ code: 'Ok', durations: [seconds], distances: [seconds] });
  });
  const starts = Array.from({ length: 91 }, (_, i): LonLat => [11 + i / 1000, 47]);
  const times = await carTimes(HOME, starts, { fetch, base: 'https://roads.test' });
  expect(asked.map(({ length }) => length)).toEqual([91, 2]);
  expect(asked[0]![0]).toBe('11.40000,47.26000');
  expect(times).toHaveLength(91);
  expect([times[0], times[1]]).toEqual([{ min: 1, km: 0.06, offRoadM: 0 }, null]);

  const busy = async () => new Response('', { status: 429 });
  await expect(carTimes(HOME, starts, { fetch: busy, base: 'https://ways.test' })).rejects.toThrow(
    'OSRM 429',
  );
});

test('takes the stop with the shortest ride and walk together', async () => {
  const fetch = vi.fn(async (_: RequestInfo | URL) =>
    Response.json({
      all: [
        { place: { lon: 11, lat: 47.018, name: 'Bridge' }, duration: 50, k: 3 },
        { place: { lon: 11, lat: 47.001, name: 'Church' }, duration: 100, k: 1 },
        { place: { lon: 11, lat: 47.07, name: 'Station' }, duration: 5, k: 1 },
        { place: { lon: 11 }, duration: 1 },
      ],
    }),
  );
  const when = new Date('2027-01-20T05:30:00Z');
  const reach = await transitReach(HOME, when, { fetch, base: 'https://ways.test' });
  const asked = String(fetch.mock.calls[0]![0]);
  expect(asked).toContain('one=47.26000,11.40000&time=2027-01-20T05%3A30%3A00.000Z');
  expect(reach.n).toBe(3);
  // Bridge lies 2 km off: 2.6 km on foot at 4 km an hour is 39 minutes, 89 with the ride. Church
  // takes over 100, and Station, though soonest reached, is beyond 6 km.
  const way = transitTo(reach, 11, 47)!;
  expect(way).toMatchObject({ stop: 'Bridge', ride: 50, changes: 2 });
  expect([Math.round(way.min), way.walkKm.toFixed(1)]).toEqual([89, '2.6']);
  expect(transitTo(reach, 12, 47)).toBeNull();
  expect(transitTo(indexStops(null), 11, 47)).toBeNull();
});

test('leaves early in the morning, or now when that is past or the day unknown', () => {
  const now = new Date('2027-01-20T12:00:00');
  expect(departure('2027-01-21', now)).toEqual(new Date('2027-01-21T06:30:00'));
  expect(departure('2027-01-20', now)).toBe(now);
  // An invalid date compares as false with any other, so the answer is now.
  expect(departure('someday', now)).toBe(now);
});

import { afterEach, expect, test, vi } from 'vitest';
import { setSiteClock } from '../../core/days/site-clock.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { indexStops } from '../../tour/travel/by-transit.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { createTravel } from './travel.ts';

const HOME: LonLat = [11, 47];
/** A thousandth of a degree of latitude is 111 m. */
const moved = (thousandths: number): LonLat => [11, 47 + thousandths / 1000];

const tour = (area: number, lon = 11.1): FinderTour =>
  ({ r: 'a', key: `a${area}-${lon}`, area, lon, lat: 47.1 }) as FinderTour;

function setUp(tours: readonly FinderTour[]) {
  const world = {
    at: HOME as LonLat | null,
    day: '2027-01-20',
    nowMs: Date.UTC(2027, 0, 19),
    fails: false,
    rideMin: 65 as number | Promise<number>,
    asked: [] as number[],
    order: { sort: 'best' },
  };
  const travel = createTravel({
    position: () => world.at,
    askPosition: async () => world.at,
    day: () => world.day,
    tours: () => tours,
    order: world.order,
    painted() {},
    refresh() {},
    nowMs: () => world.nowMs,
    services: {
      async carTimes(_, starts) {
        world.asked.push(starts.length);
        if (world.fails) throw new Error('OSRM 429');
        return starts.map(([lon]) => ({ min: Math.round(lon * 10), km: 1, offRoadM: 0 }));
      },
      async transitReach(_, when) {
        world.asked.push(when.getDate());
        if (world.fails) throw new Error('Transitous 500');
        const duration = await world.rideMin;
        return indexStops({ all: [{ place: { lat: 47.1, lon: 11.1 }, duration, k: 1 }] });
      },
    },
  });
  return { world, travel };
}

afterEach(() => void vi.restoreAllMocks());

test('times the first starts of the list, then those that have none yet', async () => {
  const tours = Array.from({ length: 120 }, (_, i) => tour(i + 1));
  const { world, travel } = setUp([...tours, ...tours]);
  await travel.ask('car');
  travel.press('car');
  expect(travel.mode).toBe('');
  await travel.ask('car');
  expect(world.asked).toEqual([90, 30]);
});

test('a press after the list has changed asks for its new starts, and the next one ends it', async () => {
  const tours = [tour(1)];
  const { world, travel } = setUp(tours);
  await travel.ask('car');
  tours.unshift(tour(2, 12));
  travel.press('car');
  await vi.waitFor(() => expect(travel.asking).toBe(''));
  expect([travel.mode, tours.map(travel.minutes)]).toEqual(['car', [120, 111]]);
  travel.press('car');
  expect([travel.mode, world.asked]).toEqual(['', [1, 1]]);
});

test('gives tours without a start area a time of their own, and drops all after a move', async () => {
  const tours = [tour(0, 11.1), tour(0, 11.9), tour(5)];
  const { world, travel } = setUp(tours);
  await travel.ask('car');
  expect(tours.map(travel.minutes)).toEqual([111, 119, 111]);
  expect(travel.words(tours[0]!, HOME)).toBe('13 km away · 1 h 51 by car');
  world.at = moved(4);
  await travel.ask('car');
  expect(world.asked).toEqual([3]);
  world.at = moved(6);
  await travel.ask('car');
  expect(world.asked).toEqual([3, 3]);

  world.at = moved(20);
  travel.reopen();
  expect([travel.mode, travel.minutes(tours[0]!)]).toEqual(['', null]);
});

test('asks for the stops in reach once for a place and a time', async () => {
  const [near, far] = [tour(1), tour(2, 12)] as const;
  const { world, travel } = setUp([near, far]);
  await travel.ask('transit');
  world.at = moved(3);
  await travel.ask('transit');
  expect(world.asked).toEqual([20]);
  expect(travel.words(near, null)).toBe('1 h 05 by bus & train');
  expect(travel.words(far, null)).toBe('no stop in reach');
  // Nor does anybody walk up to where the lift ends.
  expect(travel.words({ ...near, start_kind: 'lift_top' }, null)).toBe('');
  world.day = '2027-01-21';
  await travel.ask('transit');
  expect(world.asked).toEqual([20, 21]);
  world.nowMs = new Date(2027, 0, 21, 14).getTime(); // by the device's clock, as departures are
  await travel.ask('transit');
  expect(world.asked).toHaveLength(3);
  world.nowMs += 3 * 3_600_000;
  travel.reopen();
  expect(travel.mode).toBe('');
});

test('on a device whose clock is a day ahead, it asks for today’s buses', async () => {
  const { world, travel } = setUp([tour(1)]);
  const noonMs = new Date(2027, 0, 20, 12).getTime();
  world.nowMs = noonMs + 24 * 3_600_000;
  setSiteClock([world.nowMs, world.nowMs], [noonMs, noonMs]);
  await travel.ask('transit');
  expect(world.asked).toEqual([20]);
  setSiteClock([0, 0], [0, 0]);
});

test('goes back to the best conditions when it cannot sort by a time, and says why', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { world, travel } = setUp([tour(1)]);
  const sortBy = async (sort: string) => {
    const isSettled = travel.sortBy(sort);
    await vi.waitFor(() => expect(travel.asking).toBe(''));
    return [isSettled, world.order.sort, travel.mode];
  };
  expect(await sortBy('car')).toEqual([false, 'car', 'car']);
  expect(await sortBy('car')).toEqual([true, 'car', 'car']);
  world.fails = true;
  expect(await sortBy('transit')).toEqual([false, 'best', '']);
  expect(travel.note).toMatch('did not answer');
  world.at = null;
  expect(await sortBy('transit')).toEqual([false, 'best', '']);
  expect(travel.note).toMatch('position is not available');
});

test('a question that is under way as another day is chosen tells nothing of the first', async () => {
  const { world, travel } = setUp([tour(1)]);
  const asking = travel.ask('transit');
  world.day = '2027-01-21';
  travel.reopen();
  await asking;
  expect([travel.mode, travel.words(tour(1), null)]).toEqual(['', '']);
});

test('the list is sorted by no time that was given up', async () => {
  const { world, travel } = setUp([tour(1)]);
  travel.sortBy('transit');
  travel.press('car');
  travel.press('car');
  expect([travel.mode, world.order.sort]).toEqual(['', 'best']);
});

test('an answer that nobody waits for any more changes nothing', async () => {
  const { world, travel } = setUp([tour(1)]);
  const asking = travel.ask('car');
  travel.press('car');
  await asking;
  expect([travel.mode, travel.asking, travel.note, world.order.sort]).toEqual(['', '', '', 'best']);
});

test('no bus times of another day stand while those of the chosen one are asked for, or after', async () => {
  const { world, travel } = setUp([tour(1)]);
  await travel.ask('transit');
  world.day = '2027-01-21';
  world.rideMin = new Promise((done) => setTimeout(done, 20, 40));
  const late = travel.ask('transit');
  expect(travel.minutes(tour(1))).toBeNull();
  world.day = '2027-01-22';
  world.rideMin = 90;
  await travel.ask('transit');
  await late;
  expect(travel.minutes(tour(1))).toBe(90);
});

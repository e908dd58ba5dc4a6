import { expect, test } from 'vitest';
import { createWhenSharp } from '../boot/when-sharp.ts';
import { dayRow, entryOf, fakeForecast } from './fake-forecast.ts';
import { createPrefetch } from './prefetch.ts';

const [WEST, HERE, EAST] = ['E0109_N0469', 'E0111_N0469', 'E0112_N0469'];
const DAYS = ['2027-01-17', '2027-01-18', '2027-01-19', '2027-01-20', '2027-01-21'];

/** The third day is shown, and nothing is published for the one after it. */
function setUp() {
  const world = fakeForecast([WEST, HERE, EAST]);
  const { ctx, S, ts, env, net, sched } = world;
  for (const cell of [WEST, HERE, EAST]) ts.tile(cell);
  S.rows = DAYS.map((date) => dayRow(date, { any: date !== '2027-01-20' }));
  S.dateIdx = 2;
  const [x, z] = ts.centre(HERE);
  Object.assign(ctx.map, {
    target: () => ({ x, y: 0, z }),
    lodTimer: null,
    isIdleBlocked: () => S.lodBusy > 0,
  });
  Object.assign(env.splash, { active: false });
  const whenSharp = createWhenSharp(ctx, net, sched);
  const plan = createPrefetch({ ...ctx, whenSharp }, { net });
  const fieldsAsked = () =>
    world.asked.filter((url) => url.includes('/cells/')).map((url) => url.slice(-17, -6));
  return { ...world, ...plan, fieldsAsked, whenSharp };
}

const indexOf = (date: string, bytes: Record<string, number>) => ({
  product: 'dezorozer_30m',
  date,
  run: entryOf(date).run,
  cells: Object.keys(bytes),
  bytes,
});

test('the next published day is read from the look point outward, within its share', async () => {
  const { asked, answer, fieldsAsked, runtime, schedulePrefetch } = setUp();
  schedulePrefetch();
  await runtime.advance(900);
  expect(asked).toEqual([]);
  await runtime.advance(100);
  expect(asked).toEqual(['data/dezorozer_30m/2027-01-21/index.json']);
  const sizes = { [WEST]: 900_000, [HERE]: 2_000_000, [EAST]: 2_000_000 };
  await answer('index.json', indexOf('2027-01-21', sizes));
  expect(fieldsAsked()).toEqual([HERE, WEST]);
  await answer('/cells/', 1);
  expect(asked.at(-1)).toBe('data/dezorozer_30m/2027-01-18/index.json');
});

test('whatever the user wants comes first', async () => {
  const { ctx, net, asked, answer, fieldsAsked, runtime, sched, schedulePrefetch } = setUp();
  net.begin('tile', 0, 'terrain');
  schedulePrefetch();
  await runtime.advance(100_000);
  expect(asked).toEqual([]);
  net.end('tile');
  await runtime.advance(1000);
  net.begin('tile', 0, 'terrain');
  await answer('index.json', indexOf('2027-01-21', { [HERE]: 1 }));
  expect(fieldsAsked()).toEqual([]);
  net.end('tile');

  schedulePrefetch();
  await runtime.advance(1000);
  await answer('2027-01-21/index.json', indexOf('2027-01-21', { [HERE]: 1 }));
  expect(fieldsAsked()).toEqual([HERE]);
  ctx.QUALITY.slowNet = true;
  schedulePrefetch();
  expect(sched.resort()).toMatchObject({ aborted: 1 });
});

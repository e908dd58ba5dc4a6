/*
 * Runs the reading of indexes and fields against a faked network, mostly through `fakeForecast`:
 * `env` holds the functions under test, `asked` collects the requested addresses, and `answer`
 * settles a request that a test has left open. The order of answers is therefore part of each such
 * test, and the length of `asked` shows whether something was read again or taken from memory. The
 * offline test instead puts a site keeper between fresh page states and a network that can be
 * switched off.
 */
import { expect, test } from 'vitest';
import {
  CELL,
  dayRow,
  EAST,
  entryOf,
  fakeForecast,
  MONDAY,
  TUESDAY,
} from '../app/days/fake-forecast.ts';
import { FILE_MARK } from '../core/net/copy-marks.ts';
import type { NQPool } from '../core/raster/nq-pool.ts';
import type { ImageryRegistry } from '../ground/pictures/imagery-registry.ts';
import { startState } from '../map/app-state.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import { fakeCaches } from '../sw/fake-caches.ts';
import { type Asked, createSiteKeeper } from '../sw/site-keeper.ts';
import { createForecast } from './forecast.ts';
import type { ProductEntry } from './records.ts';

const SITE = 'https://brelkan.example/';

test('an index is read once for all who ask, and again after a failure', async () => {
  const { env, asked, answer } = fakeForecast([]);
  const entry = entryOf('2027-01-18');
  const both = Promise.allSettled([env.loadIndex(entry), env.loadIndex(entry)]);
  await answer('index.json', new Error('503'));
  expect(await both).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);

  const again = env.loadIndex(entry);
  await answer('index.json', { product: 'dezorozer_30m', cells: [CELL] });
  expect(await again).toMatchObject({ root: 'data', cellSet: new Set([CELL]), bytes: {} });
  expect(await env.loadIndex(null)).toBeNull();
  // Three loads made two requests: the first two shared one, the failure was not kept as an
  // answer, and null asks for nothing.
  expect(asked).toEqual(Array(2).fill('data/dezorozer_30m/2027-01-18/index.json'));
});

test.each([
  ['corrected/', 'data/', 503],
  ['data/', 'corrected/', 503],
  // It may be missing for days, and nothing is to wait for it.
  ['data/', 'corrected/', 404],
] as const)('a corrected day is drawn from %s until %s can be read, too (%d)', async (...row) => {
  const [read, unread, status] = row;
  const { env, asked, answer } = fakeForecast([]);
  const production = entryOf('2027-01-18');
  // The same shape that `overlayFine` gives a corrected day: the tree's root, with production's
  // entry as `fallback`.
  const entry = { ...production, root: 'corrected', fallback: production };
  // EAST is in production's list alone, so it tells whether both lists were merged.
  const lists = { 'corrected/': { cells: [CELL] }, 'data/': { cells: [CELL, EAST] } };
  const error = Object.assign(new Error(), { status });
  const first = env.loadIndex(entry);
  await answer(read, lists[read]);
  await answer(unread, error);
  // A 404 is not reported as unread, so nobody waits for that list; another failure is handed on
  // in `unread`.
  const told = status === 404 ? undefined : error;
  expect(await first).toMatchObject({ ...lists[read], root: read.slice(0, -1), unread: told });

  const second = env.loadIndex(entry);
  await answer(unread, lists[unread]);
  expect(await second).toMatchObject({
    cells: [CELL, EAST],
    cellRoot: new Map([[EAST, 'data']]),
    unread: undefined,
  });
  await env.loadIndex(entry);
  // Two requests for the first load, one for the second, which asks just for the list that failed,
  // and none for the third.
  expect(asked).toHaveLength(3);
});

const plain = (run: string): ProductEntry => {
  return { run, lead_h: 0, path: `dezorozer_30m/2027-01-21/${run}` };
};
const corrected = (run: string): ProductEntry => {
  return { ...plain(run), root: 'data-stations', fallback: plain(run) };
};

// In the first case the runs differ, in the second just the roots do. Either way the snow seen
// earlier must come back, with its own run and its own mark of correction.
test.each([
  ['with corrections, and is listed without', corrected('2027012000'), plain('2027012100')],
  ['without corrections, and is listed with them', plain('2027012100'), corrected('2027012100')],
])('without a network, snow is there that was seen %s', async (_, seen, listed) => {
  const site = { isUp: true };
  const works: Promise<unknown>[] = [];
  // One keeper and its caches serve both looks, while `look` builds its state anew, so what is
  // found offline can come only from the keeper.
  const keeper = createSiteKeeper({
    scope: SITE,
    caches: fakeCaches(),
    nowMs: () => Date.UTC(2027, 0, 21, 9),
    pause: () => new Promise(() => {}),
    hold: (work) => void works.push(work),
    async read(asked) {
      if (!site.isUp) throw new TypeError('Failed to fetch');
      // Splitting the full address gives scheme, an empty part, host and root first; the four are
      // skipped to reach product, date and run.
      const [product, date, run] = (asked as Asked).url.split('/').slice(4);
      // One body serves as index and as field, because `load` below puts its run where the pixels
      // would be.
      return Response.json({ product, date, run, cells: [CELL] });
    },
  });
  const read = async (path: string) => {
    const asked: Asked = { url: SITE + path, method: 'GET', mode: 'cors', cache: 'default' };
    return (await keeper.answer(asked))!;
  };
  /** A page of its own, whose snow is the run that it is of. */
  async function look(entry: ProductEntry): Promise<unknown> {
    const S = { ...startState({} as ImageryRegistry, 1), dataRoot: 'data', since: 1 };
    const load = async (path: string) => {
      const answer = await read(path);
      // The run travels as the first frame and ends up in `u16`, so the result names the run it
      // was drawn from.
      return { frames: [(await answer.json()).run], file: answer.headers.get(FILE_MARK) };
    };
    const nq = { load, join() {}, isMissing: () => false } as unknown as NQPool;
    const fetchJSON = async (path: string) => (await read(path)).json();
    const { loadIndex, loadField } = createForecast(S, { fetchJSON, nq });
    const index = await loadIndex(entry);
    return loadField(index!, CELL);
  }
  const snow = { u16: seen.run, isCorrected: seen.root !== undefined };
  expect(await look(seen)).toMatchObject(snow);
  // The work handed to `hold` has to finish while the network is still up, or the second look
  // could come before its copies are stored.
  await Promise.all(works);
  site.isUp = false;
  expect(await look(listed)).toMatchObject(snow);
});

// Nearness only sets which product is tried first; a cell listed in one product is drawn from that
// one, and a cell in neither gives null.
test.each([
  [true, 'both', '30 m'],
  [false, 'both', '120 m'],
  [true, 'far', '120 m'],
  [false, 'near', '30 m'],
  [false, 'none', undefined],
])('near enough: %s, a cell with %s is drawn from %s', (isNear, cell, product) => {
  const { env } = fakeForecast([]);
  const fine = dayIndex('30 m', ['near', 'both'], 1);
  const coarse = dayIndex('120 m', ['far', 'both'], 1);
  expect(env.pickField(fine, coarse, isNear, cell)?.product).toBe(product);
});

test('a read that its other callers gave up is tried once more, unless the user has left', async () => {
  const { env, sched, asked, answer } = fakeForecast([]);
  let isWanted = true;
  const first = env.loadField(MONDAY, CELL, { alive: () => isWanted });
  isWanted = false;
  sched.resort();
  // Wanted again before the rejection is handled: `loadField` asks `alive` at that point, and
  // false would end it without a second read.
  isWanted = true;
  await answer('nothing', null);
  await answer(CELL, 3);
  expect([(await first).u16[0], asked.length]).toEqual([3, 2]);

  // These eight go ahead of EAST and keep it waiting, so the jump drops it before it is requested.
  // Their own rejections are swallowed.
  for (let n = 0; n < 8; n++) void env.loadField(TUESDAY, `busy${n}`).catch(() => {});
  const left = env.loadField(TUESDAY, EAST, { alive: () => true });
  sched.jump();
  await expect(left).rejects.toMatchObject({ stale: true, reason: 'jump' });
  expect(asked.some((url) => url.includes(EAST))).toBe(false);
});

test('the base day lies exactly so many days back, published or not', () => {
  const { S, env } = fakeForecast([]);
  S.rows = [dayRow('2027-01-17'), dayRow('2027-01-18', { any: false }), dayRow('2027-01-19')];
  // Counted from 19 January, one day back is the unpublished 18th, which is not skipped; three
  // days back is the 16th, which has no row.
  const dates = [1, 2, 3].map((days) => env.prevRowOf(2, days)?.date);
  expect(dates).toEqual(['2027-01-18', '2027-01-17', undefined]);
});

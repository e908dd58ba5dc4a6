import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { statusError } from '../core/net/fetches.ts';
import type { DayRow } from '../forecast/records.ts';
import { REGIONS } from '../geo/regions.ts';
import type { StationRecord } from '../map/ports/stations.ts';
import { errorScale } from './error-colours.ts';
import { gradedStationRow } from './graded-row.ts';
import { type ListFacts, listView } from './list/list-view.ts';
import { stationLabel } from './names.ts';
import { createSeasonReads, seasonOf } from './season.ts';

const mast = (id: string, more: Partial<StationRecord> = {}): StationRecord => ({
  id,
  name: id,
  network: 'Netz',
  lat: 47,
  lon: 11,
  product: 'dezorozer_30m',
  ...more,
});

const row = (day: number, stations?: string) =>
  ({
    date: `2027-01-${String(day).padStart(2, '0')}`,
    rel: day - 20,
    any: true,
    stations,
  }) as DayRow;

test.each([
  ['its own', [10], 10, 10],
  ['an earlier one before a nearer later one', [2, 13], 12, 2],
  ['a later one when none came before', [14], 12, 14],
  ['none that is too far away', [1, 25], 12, undefined],
])('a day is shown by the measurements of %s', (_, graded, day, found) => {
  const rows = Array.from({ length: 28 }, (_, i) => row(i + 1, graded.includes(i + 1) ? 'x' : ''));
  expect(gradedStationRow(rows, day - 1)).toBe(found === undefined ? null : rows[found - 1]);
});

test.each([
  ['lwd:Obergurgl', 'Obergurgl'],
  ['lwd:3F2A91C4-77DE-4b0a', 'Netz station 3F2A91C4'],
  ['without-colon', 'without-colon'],
  [`lwd:${'a'.repeat(40)}`, 'a'.repeat(28)],
])('the mast %s is called %s', (id, name) => {
  expect(stationLabel({ id, network: 'Netz' })).toBe(name);
});

test('colours reach from the usual errors to full, whatever the worst mast does', () => {
  const errors = [-12, 3, 5, 12, 2, -8, 1, 7, 9, 10, 400];
  const masts = errors.map((error, i) => mast(`${i}`, { err_converted_cm: error }));
  expect(errorScale(masts)).toBe(15);
  expect(errorScale([mast('a', { err_converted_cm: 1 })])).toBe(10);
  expect(errorScale([mast('a', { err_converted_cm: null })])).toBe(30);
});

const facts: ListFacts = {
  shown: row(20),
  graded: row(19, 'x'),
  file: { stations: [] },
  isLoading: false,
  error: null,
  region: REGIONS.alps,
  search: '',
  sort: { key: 'error', isTurned: false, distanceOf: ({ lon }) => lon, locale: 'en-GB' },
  limit: 200,
};

test.each([
  [450, 200, 'Show 200 more · 250 hidden', 400],
  [450, 400, undefined, undefined],
  [350, 200, 'Show 150 more · 150 hidden', 350],
])('of %i masts %i are listed', (all, limit, text, next) => {
  const stations = Array.from({ length: all }, (_, i) => mast(`${i}`));
  const view = listView({ ...facts, file: { stations }, limit });
  expect(view.rows).toHaveLength(limit);
  expect(view.more).toEqual(text && { text, limit: next });
  expect(view.foot).toContain(`Matches: ${all} · showing the first ${limit}`);
});

test.each([
  ['error', false, 'cbad'],
  ['error', true, 'abcd'],
  ['obs', false, 'dbac'],
  ['name', true, 'dcba'],
  ['near', false, 'dcba'],
] as const)('by %s, turned round: %s, masts stand as %s', (key, isTurned, order) => {
  const stations = [
    mast('a', { lon: 14, obs_cm: 10, err_converted_cm: 1 }),
    mast('b', { lon: 13, obs_cm: 20, err_converted_cm: -5 }),
    mast('c', { lon: 12, obs_cm: null, err_converted_cm: 8 }),
    mast('d', { lon: 11, obs_cm: 30, err_converted_cm: null }),
  ];
  const view = listView({ ...facts, file: { stations }, sort: { ...facts.sort, key, isTurned } });
  expect(view.rows.map(({ id }) => id).join('')).toBe(order);
});

test('the list says why it is empty', () => {
  const stations = [mast('Café'), mast('west', { lon: 1 })];
  const find = (search: string) => listView({ ...facts, file: { stations }, search });
  expect(find('CAFE netz').rows).toHaveLength(1);
  expect(find('west').message).toEqual(['No stations match that search.']);
  const failed = listView({ ...facts, file: null, error: 'the station file did not load' });
  expect(failed.message).toEqual(['the station file did not load.']);
  expect(listView({ ...facts, file: null, isLoading: true }).message?.[0]).toMatch(/^Loading/);
});

test('a season that was read yesterday takes in the day that is graded since', () => {
  const fileOf = (err_converted_cm: number) => ({ stations: [mast('a', { err_converted_cm })] });
  const files = new Map([
    ['2027-01-19', fileOf(5)],
    ['2027-01-20', fileOf(12)],
  ]);
  const next = [row(18, 'x'), row(19, 'x'), row(20, 'x'), row(21)];
  const season = seasonOf(next, { files, lost: new Set() }, 'a');
  expect(season.map(({ ec, missing }) => ec ?? missing)).toEqual(['unread', 5, 12, undefined]);
});

/** Reads that end when the test says so, and what is known after each handful. */
function setUpReads() {
  const asked: { day: number; answer: (file: unknown) => void }[] = [];
  const known: number[] = [];
  const runtime = fakeRuntime();
  const reads = createSeasonReads(
    ({ date }) =>
      new Promise((resolve, reject) => {
        const answer = (file: unknown) =>
          file instanceof Error ? reject(file) : resolve({ stations: [] });
        asked.push({ day: Number(date.slice(8)), answer });
      }),
    () => known.push(reads.files.size),
    runtime,
  );
  async function answerAll(fileOf: (day: number) => unknown = () => null): Promise<number[]> {
    const now = asked.splice(0);
    for (const { day, answer } of now) answer(fileOf(day));
    await runtime.advance(0);
    return now.map(({ day }) => day);
  }
  return { reads, asked, known, runtime, answerAll };
}

test('days are read by the handful, and only those that somebody still looks at', async () => {
  const { reads, asked, known, answerAll } = setUpReads();
  const season = Array.from({ length: 28 }, (_, i) => row(28 - i, 'x'));
  reads.want(season);
  // The chart is moved while the first ones come.
  reads.want([row(3, 'x'), row(2, 'x'), row(1)]);
  expect(await answerAll()).toEqual([28, 27, 26, 25, 24, 23, 22, 21]);
  expect(await answerAll()).toEqual([3, 2]);
  expect([known, asked]).toEqual([[8, 10], []]);

  reads.want(season);
  reads.want([]);
  expect(await answerAll()).toEqual([20, 19, 18, 17, 16, 15, 14, 13]);
  expect([known, asked]).toEqual([[8, 10], []]);
});

test('a lost day is asked for again after a while, unless it was never published', async () => {
  const { reads, asked, runtime, answerAll } = setUpReads();
  reads.want([row(3, 'x'), row(2, 'x'), row(1, 'x')]);
  await answerAll((day) => day < 3 && statusError(day === 2 ? 503 : 404, 'lost'));
  expect([[...reads.lost], asked]).toEqual([['2027-01-02', '2027-01-01'], []]);
  await runtime.advance(60_000);
  // It still counts as lost: numbers that a card tells stay there.
  expect(reads.lost.size).toBe(2);
  expect(await answerAll()).toEqual([2]);
  expect([...reads.lost]).toEqual(['2027-01-01']);
});

test('with a new forecast the days in sight are read again, and what is known of them stands until then', async () => {
  const { reads, asked, answerAll } = setUpReads();
  const week = [row(3, 'x'), row(2, 'x')];
  reads.want([...week, row(1, 'x')]);
  await answerAll();
  reads.renew();
  reads.want(week);
  expect(reads.files.size).toBe(3);
  expect(await answerAll((day) => day === 2 && statusError(503, 'lost'))).toEqual([3, 2]);
  expect([reads.files.size, reads.lost.size, asked]).toEqual([3, 0, []]);
});

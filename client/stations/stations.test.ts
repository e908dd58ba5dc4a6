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
import { readSeason, type SeasonFiles, seasonOf } from './season.ts';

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

test('a season that was read yesterday takes in the day that is graded since', async () => {
  const fileOf = (err_converted_cm: number) => ({ stations: [mast('a', { err_converted_cm })] });
  let files: SeasonFiles = new Map();
  await readSeason(
    [row(19, 'x'), row(20)],
    '2027-01-19',
    async () => fileOf(5),
    (read) => {
      files = read;
      return true;
    },
    fakeRuntime(),
  );
  files.set('2027-01-20', fileOf(12));
  const next = [row(19, 'x'), row(20, 'x'), row(21)].map((day) => ({ ...day, rel: day.rel - 1 }));
  expect(seasonOf(next, files, 'a').map(({ rel, ec }) => [rel, ec])).toEqual([
    [-2, 5],
    [-1, 12],
    [0, null],
  ]);
});

test('a season is read a few files at a time, the days in view first, until nobody wants it', async () => {
  const rows = Array.from({ length: 28 }, (_, i) => row(i + 1, 'x'));
  const read: number[] = [];
  let now = 0;
  let most = 0;
  const grown: number[] = [];
  await readSeason(
    rows,
    '2027-01-20',
    async ({ rel }) => {
      read.push(rel);
      most = Math.max(most, ++now);
      await Promise.resolve();
      now--;
      if (rel === -1) throw new Error('503');
      return { stations: [mast('a', { obs_cm: 0 })] };
    },
    (files) => {
      const season = seasonOf(rows, files, 'a');
      grown.push(season.filter(({ file, obs }) => file && obs === 0).length);
      return grown.length < 2;
    },
    fakeRuntime(),
  );
  expect(read[0]).toBe(0);
  expect([most < 10, grown]).toEqual([true, [7, 15]]);
});

test('lost files of a season come later, and take no numbers off the card meanwhile', async () => {
  const rows = Array.from({ length: 12 }, (_, i) => row(i + 1, 'x'));
  const runtime = fakeRuntime();
  let isLost = true;
  const told: (readonly [files: number, isWhole: boolean])[] = [];
  const reading = readSeason(
    rows,
    '2027-01-20',
    async ({ rel }) => {
      if (rel === -10) throw statusError(404, 'never published');
      if (isLost) throw statusError(503, 'lost');
      return { stations: [] };
    },
    (files, isWhole) => told.push([files.size, isWhole]) > 0,
    runtime,
  );
  await runtime.advance(1000);
  isLost = false;
  await runtime.advance(60_000);
  await reading;
  expect(told).toEqual([
    [0, false],
    [0, true],
    [8, true],
    [11, true],
  ]);
});

/*
 * Checks how a manifest becomes calendar rows, how a corrected tree is laid over them, and which
 * words a row gets. Small builders make manifests from dates, `buildRows` turns them into rows,
 * and the functions for overlay, pairing, choice and wording work on those rows. Today is handed
 * in as a fixed date, so expected counts do not move with the clock. Two manifests built from the
 * same date carry the same run, which `overlayFine` needs before it takes a correction.
 */
import { expect, test } from 'vitest';
import {
  addDays,
  fmtTime,
  hoursAgo,
  innsbruckToday,
  leadLabel,
  runInfo,
} from '../core/days/dates.ts';
import { daysBetween } from '../core/days/vienna-clock.ts';
import {
  buildRows,
  mergeIngestIndex,
  overlayFine,
  pairRow,
  pickDayIndex,
  rowSubtitle,
  rowTitle,
  runSentence,
} from './calendar.ts';
import type { ForecastManifest, ManifestDay, ProductIndex } from './records.ts';

/**
 * Without a run given, it is the 00 run of the date: '2026-11-15' gives '2026111500'.
 */
const entry = (date: string, run = `${date.replaceAll('-', '')}00`) => ({
  run,
  lead_h: 0,
  path: `dezorozer_30m/${date}/${run}`,
});
const day = (date: string, run?: string): ManifestDay => ({ dezorozer_30m: entry(date, run) });
const manifest = (...dates: string[]): ForecastManifest => ({
  dates: Object.fromEntries(dates.map((date) => [date, day(date)])),
});

test('days step and count across clock changes, and today is the date in Vienna', () => {
  // 22:30 UTC in July is already 00:30 of the next day in Vienna.
  expect(innsbruckToday(new Date('2026-07-14T22:30:00Z'))).toBe('2026-07-15');
  expect(addDays('2027-03-28', 1)).toBe('2027-03-29');
  expect(daysBetween('2026-10-01', '2026-09-30')).toBe(-1);
  expect(fmtTime('soon')).toBe('');
  expect(hoursAgo('soon')).toBeUndefined();
});

test.each([
  ['2026112712', '2026-11-27', 'evening run', '12 UTC'],
  ['2026112700', '2026-11-27', 'morning run', '00 UTC'],
  ['2026112706', '2026-11-27', '06 UTC run', '06 UTC'],
  ['20261127', undefined, 'unknown run', undefined],
])('run %s', (run, date, label, utc) => {
  // `utc` is compared just where the table gives one; a run without its two digits for the hour
  // has neither a date nor a known label.
  expect(runInfo(run)).toMatchObject({ date, label, ...(utc && { utc }) });
});

test('rows run from 1 October to three days ahead, or to the last published day', () => {
  const rows = buildRows(manifest('2026-11-15', '2026-11-16'), '2026-11-15');
  // 31 days of October and 18 of November make 49, since the list ends three days after the 15th.
  expect([rows.length, rows[0].date, rows.at(-1)?.date]).toEqual([49, '2026-10-01', '2026-11-18']);
  expect(rows.slice(-4).map((row) => [row.rel, row.any])).toEqual([
    [0, true],
    [1, true],
    [2, false],
    [3, false],
  ]);
  // A published day beyond those three stretches the list: the 25th is 10 days after the 15th.
  expect(buildRows(manifest('2026-11-25'), '2026-11-15').at(-1)?.rel).toBe(10);
  // September still belongs to the season that opened in the October before.
  expect(buildRows(manifest(), '2026-09-20')[0].date).toBe('2025-10-01');
  // The later of the two todays counts, so the list ends at 17 + 3 = 20 November.
  expect(buildRows({ ...manifest(), today: '2026-11-17' }, '2026-11-15').at(-1)?.date).toBe(
    '2026-11-20',
  );
});

test('nonsense in a manifest neither ends the season nor runs the list on for ever', () => {
  const rows = buildRows(
    {
      today: 'tomorrow',
      dates: {
        latest: day('2026-11-15'),
        '2026-11-31': day('2026-11-15'),
        '9999-12-31': day('2026-11-15'),
        '2026-11-15': day('2026-11-15'),
      },
    },
    '2026-11-15',
  );
  expect(rows).toHaveLength(49);
  // As today, 9999-12-31 would move the season's start to 9999-10-01, so 49 rows need `isDay` to
  // refuse it.
  expect(buildRows({ today: '9999-12-31', dates: {} }, '2026-11-15')).toHaveLength(49);
  expect(rows.filter((row) => row.any).map((row) => row.date)).toEqual(['2026-11-15']);
});

const december = Array.from({ length: 10 }, (_, i) => addDays('2026-12-01', i));

test('a corrected tree serves a day only with the five days before it', () => {
  const served = (production: ForecastManifest) =>
    overlayFine(buildRows(production, '2026-12-10'), manifest(...december), '/st')
      .filter((row) => row.fine?.root === '/st')
      .map((row) => row.date);
  // 6 December is the first day with five corrected days before it, 1 to 5 December; the 5th would
  // need 30 November, which the tree lacks.
  expect(served(manifest(...december))).toEqual(december.slice(5));
  const newerRun = manifest(...december);
  // Production now has another run for the 8th, so its correction no longer counts. The 9th and
  // 10th look back across it and fall out too.
  newerRun.dates['2026-12-08'] = day('2026-12-08', '2026120812');
  expect(served(newerRun)).toEqual(['2026-12-06', '2026-12-07']);
});

test('the base day of a change reads the tree of the shown day', () => {
  const rows = overlayFine(
    buildRows(manifest(...december), '2026-12-10'),
    manifest(...december),
    '/st',
  );
  const at = (date: string) => rows.find((row) => row.date === date);
  // The 3rd is not served from the tree by itself, but `overlayFine` keeps its corrected entry in
  // `fineSt`, and `pairRow` takes that one because the 6th reads the tree.
  expect(pairRow(at('2026-12-03'), at('2026-12-06'))?.fine?.root).toBe('/st');
  expect(pairRow(at('2026-12-03'), at('2026-12-05'))?.fine?.root).toBeUndefined();
});

test('a merged index keeps production fields where the tree has none', () => {
  const index = (cells: string[], size: number): ProductIndex => ({
    product: 'dezorozer_30m',
    date: '2026-12-06',
    run: '2026120600',
    cells,
    bytes: Object.fromEntries(cells.map((cell) => [cell, size])),
  });
  // Cell b is in both, so the tree's size 1 wins over 2; a comes from production alone and keeps
  // its size and its root.
  const merged = mergeIngestIndex(index(['b'], 1), index(['a', 'b'], 2), '/st', '/data');
  expect(merged).toMatchObject({
    root: '/st',
    cells: ['a', 'b'],
    n_cells: 2,
    bytes: { a: 2, b: 1 },
    cellRoot: new Map([['a', '/data']]),
    corrected: new Set(['b']),
  });
  // `toMatchObject` overlooks extra keys, so the absence of `stats` needs a check of its own.
  expect('stats' in merged).toBe(false);
});

// The cases follow the order in which `pickDayIndex` falls back; 'x' matches no row and counts as
// no wish.
test.each([
  ['the wanted day, published or not', manifest('2026-11-15'), '2026-11-10', '2026-11-10'],
  ['today', manifest('2026-11-14', '2026-11-15', '2026-11-16'), undefined, '2026-11-15'],
  ['the latest day before', manifest('2026-11-12', '2026-11-14', '2026-11-16'), 'x', '2026-11-14'],
  ['the first day ahead', manifest('2026-11-16', '2026-11-17'), undefined, '2026-11-16'],
  ['today, when nothing is published', manifest(), undefined, '2026-11-15'],
])('opens on %s', (_, current, want, date) => {
  const rows = buildRows(current, '2026-11-15');
  expect(rows[pickDayIndex(rows, '2026-11-15', want)].date).toBe(date);
});

test('a row tells its day, its run and how far ahead it was computed', () => {
  const rows = buildRows(
    {
      dates: {
        '2026-11-17': { coarse_120m: { ...entry('2026-11-17', '2026111600'), lead_h: 36 } },
      },
    },
    '2026-11-16',
  );
  // The list ends three days after the 16th, so the last four rows are today and the days ahead.
  // The title's date is cut off.
  const titles = rows.slice(-4).map((row) => [rowTitle(row).split(' · ')[0], rowSubtitle(row)]);
  expect(titles).toEqual([
    ['Today', 'Monday 16 November · being prepared'],
    ['Tomorrow', 'Tuesday 17 November · morning run (00 UTC) · 36 h ahead'],
    ['Overmorrow', 'Wednesday 18 November · being prepared'],
    ['in 3 days', 'Thursday 19 November · being prepared'],
  ]);
  expect(runSentence(rows.at(-3)?.coarse)).toBe('morning run (00 UTC) · 36 h ahead');
  expect(runSentence(undefined)).toBe('not published');
  expect(leadLabel(0)).toBe('day of');
});

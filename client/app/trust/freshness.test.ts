/*
 * Checks the one-line verdict on a forecast and the day list behind it against a fixed clock. One
 * helper builds a manifest of a chosen age, turns it into calendar rows, and lets a case override
 * single facts. Both tests feed its result straight to the functions under test, so no page is
 * needed.
 */
import { expect, test } from 'vitest';
import { buildRows } from '../../forecast/calendar.ts';
import { type FreshnessFacts, freshness, staleness } from './freshness.ts';

/**
 * Late evening, but still 20 January in Innsbruck (22:00), so the row for that date is today's.
 */
const NOW_MS = Date.parse('2027-01-20T21:00Z');
const HOUR_MS = 3_600_000;

function facts(ageH: number | null, rest: Partial<FreshnessFacts> = {}): FreshnessFacts {
  const day = { dezorozer_30m: { run: '2027012012', lead_h: 0, path: 'x' } };
  // A null age becomes a text that is no date, which has to come out as an unknown age, not as a
  // fresh forecast.
  const current = {
    latest_run: '2027012012',
    generated: ageH === null ? 'soon' : new Date(NOW_MS - ageH * HOUR_MS).toISOString(),
    dates: { '2027-01-19': {}, '2027-01-20': day, '2027-01-21': day, '2027-01-22': {} },
  };
  const rows = buildRows(current, '2027-01-20');
  return { current, rows, fixture: false, offline: false, nowMs: NOW_MS, foreignHost: '', ...rest };
}

test.each<[string, FreshnessFacts, string, string]>([
  ['fresh', facts(2), '', 'evening run'],
  ['15 hours old', facts(15), 'warn', 'evening run'],
  ['37 hours old', facts(37), 'bad', 'stale'],
  ['of unknown age', facts(null), 'warn', 'evening run'],
  ['without today', facts(1, { rows: [] }), 'bad', 'no run for today'],
  ['fresh, but offline', facts(2, { offline: true }), 'off', '2 h old'],
  ['stale and offline', facts(40, { offline: true }), 'bad', 'stale'],
  [
    'of another host',
    facts(2, { foreignHost: 'a.example' }),
    'warn',
    'Unofficial data from a.example',
  ],
  ['made up', facts(1, { fixture: true, offline: true }), 'warn', 'fixture'],
])('a forecast %s', (_, given, dot, strong) => {
  const { isOffline, ...told } = freshness(given);
  expect([told.dot, told.strong]).toEqual([dot, strong]);
  // A fixture never counts as offline, even with the offline flag set, as in the last case.
  expect(isOffline).toBe(given.offline && !given.fixture);
});

test('the list counts the days ahead and names the missing ones', () => {
  const [ahead, today, past] = staleness(facts(1)).days;
  // Of the days ahead, the 21st has a product and the 22nd has an empty entry, so one is published
  // and the 22nd is named missing.
  expect(ahead.strong).toMatch(/^1 of /);
  expect(ahead.rest).toContain('22 Jan');
  expect(today.rest).toMatch(/^30 m · evening run/);
  expect(past.rest).toMatch(/^\d+ \w+ to 19 Jan\.$/);
});

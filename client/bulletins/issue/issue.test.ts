/*
 * Checks which day file may stand for a chosen day and half of the day, and what the page may then
 * paint and say. Most cases build a file with `doc` and pass it through `read` to `resolve`; the
 * resulting state goes on to `mayPaint`, `olderView`, `stateWords` or `rate`. The later tests take
 * the time rules by themselves: validity, the days when the clocks change, and the words for a
 * half of the day.
 */
import { expect, test } from 'vitest';
import { messages } from '../../core/language/messages.ts';
import type { AvalancheDayFile } from '../day-file.ts';
import { KIND } from '../selected-state.ts';
import { inForceAt } from './in-force.ts';
import { periodKey, periodOf, periodOfTime } from './period.ts';
import { mayPaint, olderView, rate } from './rate.ts';
import { type DayFileRead, resolve } from './resolve.ts';
import { stateWords } from './state-words.ts';
import { coversMs, overlapsDay, parseTs, periodMs } from './validity.ts';

const DAY = '2026-12-03';
/**
 * This is 12:00 in Vienna, an hour ahead of UTC in winter, and so the first minute that counts as
 * afternoon.
 */
const NOON = Date.parse('2026-12-03T11:00:00Z');

const doc = (day: string | undefined, from?: string, to?: string): AvalancheDayFile => ({
  day,
  bulletins: [{ src: 'a', from, to, pub: '2026-12-02T17:00:00+01:00' }],
});

/**
 * `more` is spread last, so a case can replace the wanted day, the status or the present time as
 * well.
 */
const read = (file: AvalancheDayFile | undefined, more: Partial<DayFileRead> = {}) =>
  resolve({ want: DAY, doc: file, status: 'ok', now: NOON, ...more });

const ownIssue = doc(DAY, '2026-12-02T17:00:00+01:00', '2026-12-03T17:00:00+01:00');
/** Valid until noon in Vienna of the chosen day. */
const yesterdays = doc('2026-12-02', '2026-12-02T08:00:00+01:00', '2026-12-03T12:00:00+01:00');

// The chosen half decides on yesterday's issue, not the present time, which is noon in both cases:
// the morning is judged at nine, before the end at 12:00, the afternoon after it. An issue of the
// right day can fail too, as the one that is over at four shows. A date that does not exist counts
// as no date.
test.each<[string, AvalancheDayFile | undefined, Partial<DayFileRead>, string, string | null]>([
  ["the day's own issue", ownIssue, {}, 'official', null],
  ['its saved copy', ownIssue, { cached: true, savedAt: 7 }, 'cached', null],
  ['its own, without any times', doc(DAY), {}, 'official', null],
  [
    'its own, over at four in the morning',
    doc(DAY, '2026-12-02T17:00:00+01:00', '2026-12-03T04:00:00+01:00'),
    {},
    'mismatch',
    'dated 2026-12-03 but its validity runs 2026-12-02 17:00 to 2026-12-03 04:00',
  ],
  ["yesterday's, in the morning", yesterdays, { period: 'morning' }, 'previous-issue', null],
  [
    "yesterday's, in the afternoon",
    yesterdays,
    { period: 'afternoon' },
    'expired',
    'its validity ended 2026-12-03 12:00',
  ],
  ["yesterday's, without any times", doc('2026-12-02'), {}, 'expired', 'it states no validity'],
  [
    "last season's, valid for ever",
    doc('2026-04-30', '2026-04-29T17:00:00Z'),
    {},
    'other-season',
    'the newest file in reach is dated 2026-04-30, a different season',
  ],
  ['one of no day, in force', doc(undefined, '2026-12-02T17:00:00Z'), {}, 'previous-issue', null],
  [
    'one of a day that does not exist',
    doc('2026-02-31'),
    {},
    'no-validity',
    'the file states no day and no validity',
  ],
  ['an answer that is no file', undefined, {}, 'unavailable', 'it could not be read'],
  ['no file', undefined, { status: 'no-file' }, 'absent', 'not published'],
  [
    'no answer',
    undefined,
    { status: 'offline', err: { words: 'the connection is too slow' } },
    'unavailable',
    'the connection is too slow',
  ],
])('%s', (_, file, more, kind, reason) => {
  const state = read(file, more);
  // In these cases `valid` and `paint` go together. They part once `rate` finds a file that rates
  // nothing.
  const isPainted = ['official', 'cached', 'previous-issue'].includes(kind);
  expect(state).toMatchObject({ kind, reason, valid: isPainted, paint: isPainted });
  expect(mayPaint(state)).toBe(isPainted);
});

test('an expired issue remains as a view with its own date, but not across a season', () => {
  const expired = read(yesterdays, { period: 'afternoon' });
  expect(olderView(expired)).toMatchObject({ day: '2026-12-02', age: 1, doc: yesterdays });
  expect(stateWords(expired)).toMatchObject({ day: '2026-12-02', age: 1 });
  // Only a day older than the one wanted and valid beyond it, this file is still refused, because
  // the two days belong to different seasons.
  const june = doc('2026-06-30', '2026-06-30T00:00:00Z', '2026-07-09T00:00:00Z');
  const july = read(june, { want: '2026-07-01' });
  expect([july.kind, olderView(july)]).toEqual(['other-season', null]);
});

test('every state has its line in each language', () => {
  // Only the kind is swapped, the rest of the state stays that of a good issue. The filter keeps
  // the keys without a message, so a failure names them.
  const lines = Object.values(KIND).map((kind) => stateWords({ ...read(ownIssue), kind }).key);
  expect(lines.filter((line) => !Object.hasOwn(messages, line))).toEqual([]);
});

test('an earlier issue tells when it ends', () => {
  const winter = read(yesterdays, { period: 'morning' });
  expect(stateWords(winter)).toEqual({
    key: 'an earlier issue, valid until {to}',
    day: '2026-12-02',
    to: '2026-12-03T11:00:00.000Z',
    age: 1,
  });
  const may = doc('2026-05-09', '2026-05-09T06:00:00Z', '2026-05-10T15:00:00Z');
  // With `now` at 0 the end must come from the file alone, not from the present time.
  expect(stateWords(read(may, { want: '2026-05-10', now: 0 })).to).toBe('2026-05-10T15:00:00.000Z');
});

test('a valid file that rates nothing is a day without bulletin, not a safe one', () => {
  const empty = rate(read(ownIssue), { rated: 0, official: false });
  expect(empty).toMatchObject({ kind: 'nobulletin', rating: 'none', valid: true, paint: false });
  expect(mayPaint(empty)).toBe(false);
  // The kind stays `official` although all four ratings are estimates, so whoever needs to know
  // their origin has to look at `rating`.
  const estimates = rate(read(ownIssue), { rated: 4, official: false, estimated: 4 });
  expect(estimates).toMatchObject({ kind: 'official', rating: 'estimate', estimated: 4 });
});

test('of an earlier issue, only the services that are still valid rate their regions', () => {
  // Each region shows one way to end or to stay. `endsNow` has no end in its bulletin and gets the
  // 09:00 of its service; `open` has none in either place and stays; `broken` points past the list
  // and is dropped.
  const whole: AvalancheDayFile = {
    day: '2026-12-02',
    bulletins: [
      { src: 'a', to: '2026-12-03T08:00:00+01:00' },
      { src: 'a', to: '2026-12-03T17:00:00+01:00' },
      { src: 'b' },
      { src: 'c' },
    ],
    coverage: { b: { status: 'ok', to: '2026-12-03T09:00:00+01:00' }, c: { status: 'ok' } },
    regions: { ended: 0, valid: 1, endsNow: 2, open: 3, broken: 9 },
    estimates: { guessed: { dl: 2 } },
  };
  // Nine o'clock is exactly where service `b` ends, and an end at that instant counts as over.
  const nine = periodMs(DAY, 'morning', NOON);
  const left = inForceAt(whole, nine);
  expect(left).toEqual({ ...whole, regions: { valid: 1, open: 3 }, estimates: {} });
  // Other bulletins in the list are still valid here, but no region points to them, so nothing is
  // left to show.
  expect(inForceAt({ ...whole, regions: { ended: 0 } }, nine)).toBeNull();
});

test.each([
  ['2026-03-29', 'the short day', '2026-03-28T23:00:00Z', '2026-03-29T22:00:00Z', 23],
  ['2026-10-25', 'the long day', '2026-10-24T22:00:00Z', '2026-10-25T23:00:00Z', 25],
])('%s, %s, is measured from midnight to midnight in Vienna', (day, _, from, to, hours) => {
  const whole = doc(day, from, to);
  // The overlap is exactly as long as the day: 23 or 25 hours are reached, and a hundredth more is
  // not. A fixed 24 hours would fail on both days.
  expect(overlapsDay(whole, day, hours)).toBe(true);
  expect(overlapsDay(whole, day, hours + 0.01)).toBe(false);
  // Nine is a time on the clock, not nine hours after midnight. On the short day midnight is 23:00
  // UTC, and nine hours later would be 08:00 UTC, already ten in Vienna.
  const nine = new Date(periodMs(day, 'morning', 0)).toISOString();
  expect(nine).toBe(day === '2026-03-29' ? `${day}T07:00:00.000Z` : `${day}T08:00:00.000Z`);
});

test('a file covers its first instant, not its last', () => {
  const [from, to] = ['2026-12-02T16:00:00Z', '2026-12-03T16:00:00Z'];
  const covers = (time: string) => coversMs(doc(DAY, from, to), Date.parse(time));
  // With the last instant left out, two issues that meet at 17:00 never both cover it.
  expect([covers(from), covers(to)]).toEqual([true, false]);
  // Without times the answer is null, which keeps "not stated" apart from "not covered".
  expect(coversMs(doc(DAY), NOON)).toBeNull();
});

test('a time without its offset is no time', () => {
  // `Date.parse` would read such a time in the device's own zone, and the result would differ from
  // reader to reader.
  expect(parseTs('2026-12-03T16:00:00')).toBeNull();
  expect(parseTs('2026-12-03T17:00+01:00')).toBe(Date.parse('2026-12-03T16:00:00Z'));
});

// A chosen half goes before any clock, so 900 minutes, which is 15:00, still gives the morning.
// The sun clock goes before the real one: 719 gives the morning although it is noon. For a day
// ahead, minutes count only while `hasSun` is not false.
test.each([
  ['what somebody chose', { period: 'morning', minutes: 900, day: DAY }, 'morning'],
  ['today at noon', { day: DAY }, 'afternoon'],
  ['today, with the sun clock at 11:59', { day: DAY, minutes: 719 }, 'morning'],
  ['tomorrow', { day: '2026-12-04' }, 'morning'],
  ['tomorrow, with the sun clock set', { day: '2026-12-04', minutes: 900 }, 'afternoon'],
  ['tomorrow, with its clock off', { day: '2026-12-04', minutes: 900, hasSun: false }, 'morning'],
])('the period is that of %s', (_, wish, period) => {
  expect(periodOf({ now: NOON, ...wish })).toBe(period);
});

test('period words of page, file and prose', () => {
  // `constructor` is a name that plain objects inherit, so looking it up without a check would
  // return a function instead of null.
  const words = ['morning', 'later', 'all_day', 'noon', 'constructor'];
  expect(words.map(periodKey)).toEqual(['earlier', 'later', 'all_day', null, null]);
  // `first` only orders the parts of a sentence and fixes no half of the day.
  expect(['early_morning', 'late_day', 'first'].map(periodOfTime)).toEqual([
    'earlier',
    'later',
    null,
  ]);
});

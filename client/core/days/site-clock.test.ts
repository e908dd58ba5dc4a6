/*
 * Feeds the site clock with answers and forecast days, then reads the corrected time back. The
 * correction and the forecast day are module state that outlives a test, so each test sets both
 * before it reads.
 */
import { expect, test } from 'vitest';
import { randomFrom } from '../fake-runtime.ts';
import { setForecastDay, setSiteClock, siteMs } from './site-clock.ts';
import { viennaDay } from './vienna-clock.ts';

const HOUR_MS = 3_600_000;
const NOON_MS = Date.UTC(2027, 0, 20, 11);

test('no answer moves a clock that is right, however old or late it is', () => {
  const random = randomFrom(7);
  const upTo = (hours: number) => Math.round(random() * hours) * HOUR_MS;
  for (let nowMs = NOON_MS; nowMs < NOON_MS + 5000 * HOUR_MS; nowMs += upTo(20)) {
    const [askedMs, heldMs, heldUpMs] = [nowMs, upTo(40), upTo(20)];
    const sentMs = askedMs + upTo(heldUpMs / HOUR_MS);
    // The span passed on either starts or ends at the true sending time. It therefore overlaps the
    // time between asking and reading, and proves no error.
    const dateMs = random() < 0.5 ? sentMs : sentMs - heldMs;
    nowMs += heldUpMs;
    setSiteClock([askedMs, nowMs], [dateMs, dateMs + heldMs]);
    setForecastDay(viennaDay(askedMs - upTo(60)));
    expect(siteMs(nowMs)).toBe(nowMs);
  }
});

test.each([-24, -3, 3, 24])(
  'a clock that is %d hours ahead is set right, and stays so with an old forecast',
  (aheadHours) => {
    // For -3 the correction is 3 hours less the 400 ms the answer took, hence the tolerance of a
    // second.
    const deviceMs = NOON_MS + aheadHours * HOUR_MS;
    setSiteClock([deviceMs, deviceMs + 400], [NOON_MS, NOON_MS]);
    setForecastDay('2027-01-19');
    expect(Math.abs(siteMs(deviceMs) - NOON_MS)).toBeLessThan(1000);
  },
);

test('a clock a little slow does not skip the day that the forecast has begun', () => {
  // 23:00 UTC is midnight in Vienna in January. One second earlier is still the 20th, so the
  // forecast's day adds 24 hours.
  const midnightMs = Date.UTC(2027, 0, 20, 23);
  setSiteClock([0, 0], [0, 0]);
  setForecastDay('2027-01-21');
  const days = [-1000, 1000].map((ms) => viennaDay(siteMs(midnightMs + ms)));
  expect(days).toEqual(['2027-01-21', '2027-01-21']);
});

test('yesterday evening stays yesterday once the forecast has begun today', () => {
  setSiteClock([0, 0], [0, 0]);
  setForecastDay('2027-01-20');
  const eveningMs = NOON_MS - 15 * HOUR_MS;
  // Without the second argument, 21:00 on the 19th would count as the present and be moved on to
  // the 20th.
  expect(siteMs(eveningMs, NOON_MS)).toBe(eveningMs);
});

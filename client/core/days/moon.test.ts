/*
 * Holds the lunar series to known full moons and a midwinter midnight, and the wording to its
 * thresholds.
 */
import { expect, test } from 'vitest';
import { moonIllumination, moonPosition, moonWords, nextFullMoon } from './moon.ts';

const HOUR_MS = 3_600_000;

test.each([
  ['2026-01-01', '2026-01-03T10:03Z'],
  ['2026-10-20', '2026-10-26T04:12Z'],
  ['2026-12-20', '2026-12-24T01:28Z'],
])('after %s the moon is full at %s', (from, full) => {
  // An `undefined` result becomes 1970 and so fails the comparison below.
  const found = nextFullMoon(Date.parse(from)) ?? 0;
  expect(Math.abs(found - Date.parse(full)) / HOUR_MS).toBeLessThan(5);
  expect(moonIllumination(found).fraction).toBeGreaterThan(0.985);
  // The search may stop seconds before the true crossing, so starting again from `found` itself
  // could return the same full moon.
  const next = nextFullMoon(found + HOUR_MS) ?? 0;
  expect((next - found) / HOUR_MS / 24).toBeCloseTo(29.5, 0);
});

test('at full moon it stands in the south at midnight, high in winter', () => {
  // At 11 degrees east the sun is lowest around 23:16 UTC, so a full moon is then near due south.
  const { az, el, dist } = moonPosition(Date.parse('2026-12-23T23:15Z'), 47, 11);
  expect([Math.abs(az - 180) < 15, el > 60, dist > 356_000 && dist < 407_000]).toEqual([
    true,
    true,
    true,
  ]);
});

test.each([
  [0.985, true, '○ full moon'],
  [0.984, true, '◐ 98 %'],
  [0.5, false, '◑ 50 %'],
  [0.015, true, '● new moon'],
])('%d lit is called "%s"', (fraction, waxing, words) => {
  const { glyph, text } = moonWords({ fraction, waxing, phase: 0 });
  expect(`${glyph} ${text}`).toBe(words);
});

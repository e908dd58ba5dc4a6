import { expect, test } from 'vitest';
import type { ActiveRecording } from './recorder.ts';
import { fmtT, pillText } from './track-text.ts';

test.each([
  [fmtT(-5), '0:00 min'],
  [fmtT(59 * 60_000 + 59_400), '59:59 min'],
  [fmtT(59 * 60_000 + 59_600), '1:00 h'],
  [fmtT(3_900_000), '1:05 h'],
])('%s', (text, expected) => expect(text).toBe(expected));

test.each([
  ['a rough position', 45, '1.11 km · 10:00 min · ↑ 40 m · ±45 m'],
  ['a fair one', 30, '1.11 km · 10:00 min · ↑ 40 m'],
])('the pill with %s', (_, acc, expected) => {
  const at = (lat: number, dem: number) => ({ t: 0, lon: 11, lat, alt: null, acc, dem });
  const points = [at(47, 1000), at(47.01, 1040)];
  const recording = { points, startedAt: 0, lastFix: points[1], err: null };
  expect(pillText(recording as unknown as ActiveRecording, 600_000)).toBe(expected);
});

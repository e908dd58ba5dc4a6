/*
 * Pins the arithmetic of the room for offline copies at its edges: rounded sizes, the last byte
 * that fits, the default limit and the bonus for repeated use.
 */
import { expect, test } from 'vitest';
import { checkKeepFits, defaultLimit, effectiveTimestamp, fmtBytes, GB, MB } from './budget.ts';

test.each([
  [-1, '?'],
  [0, '1 KB'],
  [1536, '2 KB'],
  [MB - 1, '1024 KB'],
  [MB, '1.0 MB'],
  [100 * MB - 1, '100.0 MB'],
  [100 * MB, '100 MB'],
  [GB - 1, '1024 MB'],
  [1.5 * GB, '1.5 GB'],
  [1.96 * GB, '2 GB'],
])('%d bytes read %s', (bytes, text) => {
  expect(fmtBytes(bytes)).toBe(text);
});

test('a new save fits up to the last byte', () => {
  expect(checkKeepFits(GB, 2 * GB, GB)).toEqual({
    ok: true,
    after: 2 * GB,
    limit: 2 * GB,
    over: 0,
  });
  // 1536 MB + 700 MB - 2048 MB leave 188 MB over.
  expect(checkKeepFits(1.5 * GB, 2 * GB, 700 * MB)).toMatchObject({
    ok: false,
    over: 188 * MB,
    message: 'Does not fit in offline limit: kept 1.5 GB + 700 MB = 2.2 GB exceeds 2 GB',
  });
});

test('the default limit leaves room to the phone', () => {
  // With 900 MB free, half of what exceeds 400 MB wins: 250 MB. With 300 MB both formulas go
  // negative, and the opening share of 20 MB remains.
  expect([undefined, 10 * GB, 2.5 * GB, 900 * MB, 600 * MB, 300 * MB, 0].map(defaultLimit)).toEqual(
    [2 * GB, 2 * GB, 1.5 * GB, 250 * MB, 100 * MB, 20 * MB, 0],
  );
});

test('each further day of use lets a copy live two weeks longer, up to eight weeks', () => {
  const daysMs = 86_400_000;
  expect([0, 1, 3, 9].map((days) => effectiveTimestamp(7, days) - 7)).toEqual([
    0,
    0,
    28 * daysMs,
    56 * daysMs,
  ]);
});

/*
 * Checks how many decimals a given accuracy earns, and whether the device or the cross supplies
 * the point and its text.
 */
import { expect, test } from 'vitest';
import { FIX } from './fake-report.ts';
import { coordDecimals, pointText, pointToReport } from './point.ts';

// A degree is about 111 km: 50 m gives log10 of 2220, about 3.3, so 3. For 5000 m the 1.3 is
// raised to 3.
test.each([
  [null, 4],
  [0, 4],
  [5000, 3],
  [50, 3],
  [11, 4],
  [1, 5],
  [0.2, 6],
])('%s m of accuracy support %i decimals', (accM, decimals) => {
  expect(coordDecimals(accM)).toBe(decimals);
});

test('the device tells the point for as long as the cross lies on its square', () => {
  const cross = [11.98765, 47.00004] as const;
  const [own, moved] = [true, false].map((isAtFix) => pointToReport(FIX, isAtFix, cross));
  expect(own).toMatchObject({ lat: 47.2346, lon: 11.1235, acc_m: 11, alt_m: 2340, nudged: false });
  expect(moved).toMatchObject({ source: 'map', acc_m: null, alt_m: null, nudged: true });
  expect([own, moved].map(pointText)).toEqual(['47.2346, 11.1235', '47.0000, 11.9877']);
  expect(pointToReport({ ...FIX, source: 'map', acc: null }, false, cross).nudged).toBe(false);
});

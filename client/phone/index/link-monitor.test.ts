/*
 * Feeds samples to a LinkMonitor and checks its verdict, with the default limits of 12 samples,
 * 2000 ms and one minute.
 */
import { expect, test } from 'vitest';
import { LinkMonitor } from './link-monitor.ts';

const GOOD = { startMs: 300 };
const FAILED = { ok: false };

// The middle delay decides: 300, 2500 and 2600 give 2500, which is slow. Twelve later samples push
// out the good one.
test.each([
  ['nothing was heard yet', [], true],
  ['a quick answer', [GOOD], false],
  ['mostly slow answers', [GOOD, { startMs: 2500 }, { startMs: 2600 }], true],
  ['one failure', [GOOD, FAILED], false],
  ['two failures in a row', [GOOD, FAILED, FAILED], true],
  ['a good answer pushed out by later ones', [GOOD, ...Array(12).fill({ startMs: 2001 })], true],
])('%s', (_, samples, isPoor) => {
  const link = new LinkMonitor();
  for (const sample of samples) link.record(sample);
  expect(link.isPoor()).toBe(isPoor);
});

test('an answer counts for a minute, and never on a device that is offline', () => {
  let now = 0;
  const link = new LinkMonitor({ now: () => now });
  link.record(GOOD);
  now = 60_000;
  expect(link.isPoor()).toBe(false);
  expect(link.isPoor({ onLine: false })).toBe(true);
  expect(link.isPoor({ effectiveType: '2g' })).toBe(true);
  // The sample from 0 now lies before the window's start at 1.
  now++;
  expect(link.isPoor()).toBe(true);
});

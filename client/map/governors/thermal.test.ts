import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createThermalGovernor, normalizeLevel, ThermalGovernor } from './thermal.ts';

test.each([
  [0, 'nominal'],
  ['none', 'nominal'],
  ['fair', 'light'],
  [2, 'moderate'],
  ['serious', 'severe'],
  [' Critical ', 'critical'],
  [6, 'critical'],
  [7, null],
  [-1, null],
  ['constructor', null],
  ['', null],
  [undefined, null],
])('a phone that says %j is %s', (raw, level) => {
  expect(normalizeLevel(raw)).toBe(level);
});

test('heat takes effect at once, and only lasting coolness ends it', () => {
  const governor = new ThermalGovernor();
  const steps = [
    ['critical', 0, 2, 'degrade 0->2 (critical)'],
    ['severe', 1000, 2, ''],
    ['moderate', 90_000, 2, ''],
    ['nominal', 100_000, 2, ''],
    ['nominal', 114_999, 2, ''],
    ['severe', 114_999, 2, ''],
    // The wait begins anew, and an unknown state is the last one again.
    ['light', 120_000, 2, ''],
    ['what?', 135_000, 1, 'restore 2->1 (light)'],
    ['nominal', 149_999, 1, ''],
    ['nominal', 150_000, 0, 'restore 1->0 (nominal)'],
  ] as const;
  for (const [raw, t, tier, reason] of steps) {
    expect(governor.feed(raw, t)).toMatchObject({ tier, reason, changed: reason !== '' });
  }
});

test('a phone that says no more steps up by itself, and then nothing waits', async () => {
  const runtime = fakeRuntime();
  const tiers: number[] = [];
  const governor = createThermalGovernor(runtime, { onTier: (tier) => tiers.push(tier) });
  governor.feed('critical');
  governor.feed('nominal');
  await runtime.advance(15_000);
  expect(tiers).toEqual([2, 1]);
  await runtime.advance(15_000);
  expect([tiers, runtime.waiting()]).toEqual([[2, 1, 0], 0]);
});

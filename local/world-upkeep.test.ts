import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keepOnToday } from './world-upkeep.ts';

const HOUR_MS = 3_600_000;

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 0, 20, 19) }));
afterEach(() => void vi.useRealTimers());

test('a running site gets its new day after midnight in Vienna, and fresh files all day', async () => {
  const written: string[] = [];
  const stop = keepOnToday(async (nowMs) => written.push(new Date(nowMs).toISOString()), Date.now);
  await vi.advanceTimersByTimeAsync(11 * HOUR_MS);
  expect(written).toEqual(['2027-01-20T23:00:00.000Z', '2027-01-21T05:00:00.000Z']);
  stop();
  await vi.advanceTimersByTimeAsync(24 * HOUR_MS);
  expect(written).toHaveLength(2);
});

test('a failed update is tried again a minute later, never twice at once', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const write = vi
    .fn<() => Promise<void>>()
    .mockRejectedValueOnce(new Error('the disk is full'))
    .mockImplementation(() => new Promise((resolve) => setTimeout(resolve, HOUR_MS)));
  const stop = keepOnToday(write, Date.now);
  await vi.advanceTimersByTimeAsync(5 * HOUR_MS);
  expect(write).toHaveBeenCalledTimes(2);
  stop();
});

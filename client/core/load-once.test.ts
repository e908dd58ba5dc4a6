/*
 * Checks that callers who ask at the same time share one load, and that a failed load is not kept.
 */
import { expect, test, vi } from 'vitest';
import { loadOnce } from './load-once.ts';

test('makes one thing for all who ask, and tries again after a failure', async () => {
  const load = vi.fn(async () => ({}));
  load.mockRejectedValueOnce(new Error('offline'));
  const ready = loadOnce(load);
  await expect(Promise.all([ready(), ready()])).rejects.toThrow('offline');
  const [first, second] = await Promise.all([ready(), ready()]);
  expect(second).toBe(first);
  // Four askers, two loads: the first fails for both who waited, the second serves the next two.
  expect(load).toHaveBeenCalledTimes(2);
});

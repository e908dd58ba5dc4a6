/*
 * Drives the schedule by hand: `nowMs` moves only when a layer cuts, and idle work waits in a
 * queue until the test runs it.
 */
import { expect, test } from 'vitest';
import { createCutSchedule } from './cut-schedule.ts';

test('lines are cut in idle time, a little at a time, and only while the map rests', () => {
  let isStill = true;
  let nowMs = 0;
  const owed = { pistes: 2, tours: 3, roads: 1, paths: 1 };
  const layers = Object.keys(owed).map((name) => {
    const id = name as keyof typeof owed;
    return {
      cutOwed: () => owed[id] > 0,
      cutSlice() {
        nowMs += 2;
        owed[id]--;
        return { done: owed[id] === 0 };
      },
    };
  });
  const idle: (() => void)[] = [];
  const cuts = createCutSchedule(layers, {
    clock: { ticksMs: () => nowMs },
    still: () => isStill,
    whenIdle: (run) => idle.push(run),
  });
  cuts.cutNow();
  cuts.cutNow();
  expect(idle).toHaveLength(1);
  idle.shift()?.();
  // Each slice takes 2 ms of the 5 ms for all layers: pistes start with 5 left, tours with 3,
  // roads with 1. Then -1 is left, so paths wait for another run.
  expect(owed).toEqual({ pistes: 1, tours: 2, roads: 0, paths: 1 });

  isStill = false;
  idle.shift()?.();
  expect([owed.pistes, idle.length, cuts.cutting()]).toEqual([1, 0, false]);
  isStill = true;
  expect(cuts.cutting()).toBe(true);
  while (idle.length) idle.shift()?.();
  expect([Object.values(owed), cuts.cutting()]).toEqual([[0, 0, 0, 0], false]);
});

import { expect, test } from 'vitest';
import { CLS, priorityOf } from './job-priority.ts';
import { type Fill, nextLane } from './next-lane.ts';

const hole = priorityOf({ cls: CLS.HOLE });
const picture = priorityOf({ cls: CLS.IMAGE });
const finer = priorityOf({ cls: CLS.REFINE });
const unseen = priorityOf({ cls: CLS.HOLE, inView: false });

const lane = (name: string, inflight: number, max: number, prio: number) => ({
  name,
  inflight,
  max,
  queued: [{ idle: false, focused: false, prio, basePrio: prio }],
});

test.each<[string, ReturnType<typeof lane>[], Partial<Fill<unknown>>, string | undefined]>([
  ['the best', [lane('merc', 0, 4, picture), lane('heights', 3, 4, hole)], {}, 'heights'],
  ['the first of equals', [lane('merc', 3, 4, hole), lane('heights', 0, 4, hole)], {}, 'merc'],
  ['never a full lane', [lane('merc', 0, 4, picture), lane('heights', 4, 4, hole)], {}, 'merc'],
  [
    'nothing off screen beside on-screen work that waits for a slot',
    [lane('merc', 0, 4, unseen), lane('heights', 4, 4, hole)],
    {},
    undefined,
  ],
  [
    'nothing off screen in another lane than where it began on-screen work',
    [lane('merc', 0, 4, unseen)],
    { lastOnScreen: lane('heights', 1, 4, Infinity) },
    undefined,
  ],
  [
    'no fourth picture on a slow link',
    [lane('imagery', 3, 8, picture)],
    { isSlow: true },
    undefined,
  ],
  ['nothing finer behind the gate', [lane('merc', 0, 4, finer)], { isGateShut: true }, undefined],
  ['a hole behind the gate', [lane('merc', 0, 4, hole)], { isGateShut: true }, 'merc'],
  [
    'but no more than a few',
    [lane('merc', 0, 4, hole)],
    { isGateShut: true, others: 3 },
    undefined,
  ],
  [
    'and pictures until half their lane is full',
    [lane('imagery', 3, 8, picture)],
    { isGateShut: true, others: 3 },
    'imagery',
  ],
  ['no further', [lane('imagery', 4, 8, picture)], { isGateShut: true, others: 3 }, undefined],
])('starts %s', (_, lanes, state, expected) => {
  const fill = {
    isSlow: false,
    isGateShut: false,
    gateOthers: 3,
    others: 0,
    reserve: 1,
    lastOnScreen: undefined,
    ...state,
  };
  expect(nextLane(lanes, fill as Fill<(typeof lanes)[0]>)?.name).toBe(expected);
});

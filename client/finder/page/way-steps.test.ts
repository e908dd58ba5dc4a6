/*
 * Builds stretches of 1113 m each by hand and compares the steps that `stepsOf` folds them into,
 * with stubs for the names and kinds of places.
 */
import { expect, test } from 'vitest';
import type { ChainStretch } from '../../tour/chain/tour-chain.ts';
import { stepsOf } from './way-steps.ts';

/** A hundredth of a degree of latitude: 1113 m. */
const stretch = (a: string, b: string, mode = 'tour'): ChainStretch => ({
  id: a + b,
  a,
  b,
  mode,
  flags: 0,
  lift: '',
  coords: [
    [11, 47],
    [11, 47.01],
  ],
});

const kindOf = (id: string) => `a ${id}`;

test('leads from one known place to the next, whichever way its connections were drawn', () => {
  const names: Record<string, string> = { valley: 'Valley', hut: 'Hut', top: 'Summit' };
  const way = [
    stretch('valley', 'station', 'lift_gondola'),
    stretch('fork', 'station'),
    stretch('fork', 'hut'),
    stretch('hut', 'top'),
  ];
  // The fork has no name and lies between two tours, so its stretches add up to 2226 m. The
  // station has no name either, but ends a step because the lift ends there.
  expect(stepsOf(way, 'valley', { nameOf: (id) => names[id] ?? '', kindOf })).toEqual([
    { kind: 'lift', a_n: 'Valley', b_n: 'a station', len: 1113 },
    { kind: 'tour', a_n: 'a station', b_n: 'Hut', len: 2226 },
    { kind: 'tour', a_n: 'Hut', b_n: 'Summit', len: 1113 },
  ]);
  expect(stepsOf([], 'valley', { nameOf: () => '', kindOf })).toEqual([]);
});

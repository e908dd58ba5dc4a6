/*
 * Checks the scores of sample rows, one for each rule that sets a tier, a priority or a text size.
 */
import { expect, test } from 'vitest';
import type { PlaceRow } from '../../map/ports/places.ts';
import { placeScore } from './label-score.ts';

const at = { name: '', lat: 47, lon: 11 };
/**
 * Each case lists only the members it is about. For the hut, n is 0.3 * 2500 / 5000 = 0.15 and its
 * rank 5 - 2 - 1 = 2, so the base is 200 + 12 = 212; `prio` adds 1.9 * 0.15 and `prio3` adds 45 *
 * 0.15.
 */
const CASES: readonly (readonly [
  what: string,
  row: Omit<PlaceRow, keyof typeof at>,
  score: Partial<ReturnType<typeof placeScore>>,
])[] = [
  [
    'a famous town',
    { kind: 'town', tier: 1, wd: 'Q1735' },
    { n: 0.605, prio: 461.15, prio3: 487.22, size: 1.036 },
  ],
  ['a village', { kind: 'village', wd: 'Q13424720' }, { tier: 3, prio: 220.25, prio3: 225.88 }],
  [
    'the highest of a range',
    { kind: 'peak', tier: 1, prom: 4000 },
    { n: 0.99, prio: 431.881, prio3: 474.55, size: 1.0594 },
  ],
  [
    'a large ski area in a low tier of its file',
    { kind: 'ski', tier: 3, km: 300 },
    { reachTier: 1, tier: 2, prio: 371.81, prio3: 412.85 },
  ],
  ['a small one in a high tier', { kind: 'ski', tier: 1, km: 2 }, { reachTier: 2, tier: 2 }],
  ['one that tells lifts alone', { kind: 'ski', tier: 4, nl: 50 }, { reachTier: 1, tier: 2 }],
  ['one that tells nothing', { kind: 'ski', tier: 1 }, { reachTier: 1, tier: 2 }],
  ['a hut', { kind: 'hut', tier: 2, ele: 2500 }, { n: 0.15, prio: 212.285, prio3: 218.75 }],
  ['a plain lake', { kind: 'lake', tier: 0 }, { tier: 3, prio: 202, prio3: 202, size: 0.93 }],
];

test.each(CASES)('%s', (_, row, wanted) => {
  const score = placeScore({ ...at, ...row });
  for (const [member, value] of Object.entries(wanted)) {
    // Two digits allow a difference below 0.005, so expected values may be rounded; the member's
    // name tells which one failed.
    expect(score[member as keyof typeof wanted], member).toBeCloseTo(value, 2);
  }
});

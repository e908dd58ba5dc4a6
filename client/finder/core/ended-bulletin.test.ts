/*
 * Places tours on two neighbouring square regions, one with a bulletin in force and one whose
 * bulletin is over, and asks whether either end of a tour meets the latter.
 */
import { expect, test } from 'vitest';
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import { hasEndedBulletin } from './ended-bulletin.ts';

const region = (id: string, west: number) => {
  const outline = [
    [west, 47],
    [west + 1, 47],
    [west + 1, 48],
    [west, 48],
  ];
  return { id, geometry: { type: 'Polygon' as const, coordinates: [outline] } };
};
const NOON = '2027-01-20T11:00:00Z';
const danger = { all_day: [{ lvl: 3 }] };
const issue = {
  regions: indexRegions({ features: [region('valid', 10), region('ended', 11)] }),
  daily: {
    bulletins: [
      { src: 'A', to: '2027-01-20T23:00:00Z', danger },
      { src: 'A', to: NOON, danger },
    ],
    regions: { valid: 0, ended: 1 },
    coverage: { A: { status: 'ok' } },
  },
  // The end time alone decides, without a clock: only the bulletin that ends at `NOON` is over.
  hasEnded: (to) => to === NOON,
} as Partial<IssueInForce> as IssueInForce;

// Without `tlon` and `tlat` the start counts for both ends; at 9° east no region is found.
test.each([
  ['stays where the bulletin holds', { lon: 10.5, lat: 47.5 }, false],
  ['leads to where it has ended', { lon: 10.5, lat: 47.5, tlon: 11.1, tlat: 47.5 }, true],
  ['lies where nobody warns', { lon: 9, lat: 47.5 }, false],
])('a tour that %s', (_, tour, hasEnded) => {
  expect(hasEndedBulletin(issue, tour)).toBe(hasEnded);
});

/*
 * Checks that `liftAt` prefers a lift named in the stop's text to a nearer one, but only within
 * reach, and passes over runs.
 */
import { expect, test } from 'vitest';
import { liftAt } from './lift-at.ts';

const lift = (name: string, lon: number, type: 'lift' | 'run' = 'lift') => ({
  name,
  type,
  lat: Float64Array.of(47, 47.02),
  lon: Float64Array.of(lon, lon),
});

/**
 * Seen from longitude 11 these lie about 90 m, 190 m, 0 m and 7.6 km away.
 */
const LINES = [
  lift('Gampe', 11.0012),
  lift('Giggijochbahn', 11.0025),
  lift('Notweg', 11, 'run'),
  lift('Stabele', 11.1),
];

test.each([
  ['Talstation Giggijochbahn', 11, 'Giggijochbahn'],
  ['Talstation', 11, 'Gampe'],
  ['Talstation Stabele', 11, 'Gampe'], // that one is far away
  ['Postplatz', 11.05, undefined],
])('the lift at the stop "%s"', (n, lon, name) => {
  expect(liftAt({ n, lon, lat: 47 }, LINES)?.name).toBe(name);
});

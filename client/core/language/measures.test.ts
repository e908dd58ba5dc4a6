import { expect, test } from 'vitest';
import { fmtDeg, fmtDist, fmtDuration, fmtH } from './measures.ts';

test.each([
  [fmtDist(850.4), '850 m'],
  [fmtDist(999.6), '1,000 m'],
  [fmtDist(1125), '1.13 km'],
  [fmtDist(9999), '10.00 km'],
  [fmtDist(12_345), '12.3 km'],
  [fmtDist(Number.NaN), '–'],
  [fmtH(-0.4), '0 m'],
  [fmtH(-1.5), '−1 m'],
  [fmtH(12, true), '+12 m'],
  [fmtDeg(29.5), '30°'],
  [fmtDuration(2520), '42 min'],
  [fmtDuration(3569), '59 min'],
  [fmtDuration(3570), '1 h 00'],
  [fmtDuration(11_100), '3 h 05'],
  [fmtDuration(Number.NaN), '–'],
])('%s is written as %s', (text, expected) => expect(text).toBe(expected));

/*
 * Checks how depths are printed in centimetres or in multiples of a declared length, and how that
 * length is stored and read back. Each test makes its own units on a fake runtime; two units made
 * on the same runtime stand for two visits.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../fake-runtime.ts';
import { createUnits } from './units.ts';

test('the metric system prints centimetres and metres', () => {
  const { cm, signedCm, m, signedM, tick, describe, declared } = createUnits(fakeRuntime());
  // Missing values give a dash. Math.round turns -0.4 into -0, which must print without its minus.
  expect([22.5, -0.4, 1234, Number.NaN, null].map(cm)).toEqual([
    '23 cm',
    '0 cm',
    '1,234 cm',
    '–',
    '–',
  ]);
  // Math.round takes halves upwards, so -2.5 becomes −2 and not −3.
  expect([0.6, -0.4, -2.5].map(signedCm)).toEqual(['+1 cm', '0 cm', '−2 cm']);
  // 0.001 m prints as 0.00, and a text without a digit from 1 to 9 gets no plus. Metres have no
  // thousands separator, unlike the centimetres above.
  expect([
    m(1.5),
    signedM(0.25),
    signedM(0.001),
    signedM(-0.001),
    m(1234, 0),
    tick(1, '1 m'),
  ]).toEqual(['1.50 m', '+0.25 m', '0.00 m', '0.00 m', '1234 m', '1 m']);
  expect([describe(), declared()]).toEqual(['1 cm · the metric system', false]);
});

test('a declared length turns every depth into its multiples, at once and on the next visit', () => {
  const runtime = fakeRuntime();
  const units = createUnits(runtime);
  let redraws = 0;
  units.onChange(() => redraws++);
  units.setRef(14.12);
  // With 14.12 cm to one d, 23 / 14.12 = 1.63 prints as 1.6. The decimals are chosen before
  // rounding: 140.6 / 14.12 = 9.96 is below 10, keeps one decimal and so reads 10.0, while 150
  // gives 11.
  expect([23, 150, 5, 0, 140.6].map(units.cm)).toEqual([
    '1.6 d',
    '11 d',
    '0.35 d',
    '0 d',
    '10.0 d',
  ]);
  // Metres are turned into centimetres first: 1.2 m is 120 / 14.12 = 8.5 d. The tick's own text is
  // dropped once a length holds.
  expect([units.m(1.5), units.signedCm(0.3), units.tick(1.2, 'x'), units.bareNum(23)]).toEqual([
    '11 d',
    '+0.02 d',
    '+8.5 d',
    '1.6',
  ]);
  expect(redraws).toBe(1);
  const nextVisit = createUnits(runtime);
  expect([nextVisit.refCm(), nextVisit.declared()]).toEqual([14.12, true]);
  nextVisit.setRef(2.54);
  expect(nextVisit.describe()).toBe('1 d = 2.54 cm · freedom units');
  // A length that is no positive finite number falls back to 1, the metric system.
  nextVisit.setRef(Number.NaN);
  expect(nextVisit.metric()).toBe(true);
});

// parseFloat ignores the "cm" after the number. The local value goes first; one that is not above
// zero or can't be read gives way to the tab's, and without that the length is 1.
test.each([
  ['14.12 cm', null, 14.12],
  ['-3', '2.54', 2.54],
  ['soon', null, 1],
])('a stored %s and %s reads as %d', (local, tab, length) => {
  const runtime = fakeRuntime();
  runtime.local.write('brelkan.refLengthCm', local);
  if (tab) runtime.tab.write('brelkan.refLengthCm', tab);
  expect(createUnits(runtime).refCm()).toBe(length);
});

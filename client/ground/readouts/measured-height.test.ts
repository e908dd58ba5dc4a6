import { expect, test } from 'vitest';
import { measuredHeightAt } from './measured-height.ts';

test('coarse ground has no measured height', () => {
  const heightBy = (spacingM: number) =>
    measuredHeightAt({ finestHeightAt: () => 2400, finestResAt: () => spacingM }, 0, 0);
  expect([26, 105, Number.NaN].map(heightBy)).toEqual([2400, Number.NaN, Number.NaN]);
});

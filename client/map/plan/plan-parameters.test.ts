import { expect, test } from 'vitest';
import { QUALITY_CAPS } from '../quality.ts';
import { flatParams, lodParams } from './plan-parameters.ts';

const caps = QUALITY_CAPS.fine;
const LENS = { fov: 46, aspect: 16 / 9 };

test.each([
  ['behind the loading screen', 15_000, true, 30_000, 6500, 80],
  ['close to the ground', 2000, false, 45_000, 8000, 400],
  ['over a valley', 30_000, false, 69_000, 33_000, 400],
  ['just before the far view', 69_999, false, 160_998, 45_000, 400],
  ['far out', 70_000, false, 1e7, 0, 6000],
])('a view %s', (_, d, first, meshR, fineFieldR, maxTiles) => {
  const params = lodParams(d, first, caps);
  expect(params.meshR).toBeCloseTo(meshR, -1);
  expect(params.fineFieldR).toBeCloseTo(fineFieldR, -1);
  expect(params).toMatchObject({ maxTiles, screen: !first && d < 70_000 });
});

test('the flat map loads what lies under the screen, and fine snow by its size there', () => {
  const at = (d: number) => flatParams(lodParams(d, false, caps), d, LENS);
  const flat = at(40_000);
  // Half the screen's diagonal on the ground, a quarter of the distance and 8 km.
  const halfDiagonal = Math.tan((23 * Math.PI) / 180) * Math.hypot(1, 16 / 9);
  for (const d of [40_000, 100_000]) {
    expect(at(d).meshR).toBeCloseTo((halfDiagonal + 0.25) * d + 8000, 3);
  }
  expect(flat).toMatchObject({ fineFieldR: 28_000, ssePx: 1.5 });

  expect(at(24_000)).toEqual(lodParams(24_000, false, caps));
  const between = at(25_000);
  expect(between.ssePx).toBeGreaterThan(1.5);
  expect(between.ssePx).toBeLessThan(4);
  const first = lodParams(40_000, true, caps);
  expect(flatParams(first, 40_000, LENS)).toEqual(first);
});

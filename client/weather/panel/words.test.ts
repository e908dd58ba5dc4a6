/*
 * Checks how depths are worded in two units. The unit is shared module state, so each case sets it
 * first and afterEach puts metric back.
 */
import { afterEach, expect, test } from 'vitest';
import { FREEDOM, METRIC, setRef } from '../../core/language/units.ts';
import { depthTick, snowRange, snowTxt } from './words.ts';

afterEach(() => setRef(METRIC));

test.each([
  [METRIC, ['0 cm', '2.3 cm', '12 cm', '–'], ['8–12 cm', '9 cm', '0–2 cm'], '2.5 cm'],
  [FREEDOM, ['0 d', '0.91 d', '4.8 d', '–'], ['3.3–4.8 d', '3.4–3.7 d', '0–0.79 d'], '0.98 d'],
])('snow is told in the unit of %s cm', (unitCm, amounts, ranges, tick) => {
  setRef(unitCm);
  // 0.4 is under half a centimetre and told as none; NaN becomes a dash.
  expect([0.4, 2.3, 12.2, Number.NaN].map(snowTxt)).toEqual(amounts);
  // The lower end -1 is raised to 0.
  expect([snowRange(8.4, 12.2), snowRange(8.6, 9.4), snowRange(-1, 2)]).toEqual(ranges);
  expect(depthTick(2.5)).toBe(tick);
});

/*
 * Checks the sun and moon helpers on tiny hand-made grids, small enough to work each expected
 * figure out by hand. `grid` turns rows of light, a row for each step and a column for each
 * sample, into the flat arrays that the helpers index by `k * n + s`. The tests share no grid, so
 * one may alter its own. The night of full moon is worked out from real instants instead.
 */
import { expect, test } from 'vitest';
import { bestStart, type Descent } from './best-start.ts';
import { fullMoonNight, moonChipText, moonStartTarget } from './moon-start.ts';
import { css, sunImage, sunRGB } from './sun-colour.ts';
import type { SunGrid } from './sun-grid.ts';
import { rowsAlong, stretchWeights } from './sun-weights.ts';
import { spansText, sunSpans, sunWord } from './sun-words.ts';

/** A step of an hour, one sample a row. */
function grid(direct: readonly (readonly number[])[], el = 20): SunGrid {
  const n = direct[0]!.length;
  const flat = Float32Array.from(direct.flat());
  const all = (value: number) => new Float32Array(flat.length).fill(value);
  const moonF = new Float32Array(direct.length).fill(0.94);
  // With the sun down, the same numbers serve as moonlight, so one table of shares tests both
  // kinds of start.
  return {
    stepMin: 60,
    nT: direct.length,
    n,
    direct: flat,
    el: all(el),
    cloud: all(0),
    moon: el > 0 ? all(0) : flat,
    moonF,
  };
}

test('colours run from full sun over amber and shade to the moon, and cloud greys them', () => {
  expect([1, 0.2, 0].map((d) => css(sunRGB(d, 0, 30)))).toEqual([
    'rgb(253,212,77)',
    'rgb(206,132,58)',
    'rgb(36,38,48)',
  ]);
  // Cloud of 0.85 looks up a grey share of about 0.746; red then goes from 253 toward 197 and ends
  // at 211.
  expect(css(sunRGB(1, 0.85, 30))).toBe('rgb(211,207,182)');
  expect(css(sunRGB(0, 0, -6, undefined, 1))).toBe('rgb(96,140,222)');
  // Unknown cloud must leave the colour as it is, here plain night, and not turn it into NaN.
  expect(css(sunRGB(0, Number.NaN, -30))).toBe('rgb(9,10,16)');
  const rows = rowsAlong([0, 10], [false, true], [{ x0: 4, x1: 6 }], 10, 5);
  const { data, width, height } = sunImage(grid([[1, 0]]), rows);
  expect([width, height]).toEqual([1, 5]);
  // The picture is one step wide, so byte `4 * i + 3` is the opacity of row `i`. The middle row
  // falls in the gap and stays clear.
  expect(Array.from({ length: 5 }, (_, i) => data[4 * i + 3])).toEqual([255, 255, 0, 255, 255]);
});

test('the sun of a place is told in spans and words', () => {
  const day = grid([[0], [1], [1], [0], [1]]);
  expect(spansText(sunSpans(day, 0, 0, 0))).toBe('sun 01:00–03:00, 04:00–05:00');
  expect(spansText([[1200, 1440]])).toBe('sun 20:00–24:00');
  expect(spansText([])).toBe('no direct sun');
  expect(sunWord({ d: 1, c: 0.7, el: 3, m: 0 }, 0)).toBe('sun behind cloud');
  expect(sunWord({ d: 0, c: 0.7, el: -3, m: 0.5 }, 0.94)).toBe('moonlit (94 % moon, behind cloud)');
});

test('a profile takes the sun of the nearest stretch', () => {
  const samples = [0, 0.01, 0.02].map((lon, i) => ({ lon, lat: 0, breakBefore: i === 2 }));
  const weights = stretchWeights(samples, [0.005, 0.005, 0.018], [0, 0.002, 0]);
  // The second place lies too far to the side, and the third falls in the break before the last
  // sample.
  expect([...weights.a]).toEqual([0, -1, -1]);
  expect(weights.t[0]).toBeCloseTo(0.5, 5);
});

test('the best start is the middle of the first good stretch, by the light on arrival', () => {
  const shares = [0.5, 0.8, 0.8, 0.795, 0.8, 0.6, 0];
  const samples = 200;
  const lit = shares.map((share) =>
    Array.from({ length: samples }, (_, i) => Number(i < share * samples)),
  );
  const each = Int32Array.from({ length: samples }, (_, i) => i);
  const descent = (arr: number): Descent => ({
    a: each,
    b: each,
    t: new Float32Array(samples),
    wt: new Float32Array(samples).fill(1),
    arr: new Float32Array(samples).fill(arr),
  });
  // Shares from 0.79 up are good, so steps 1 to 4 form the stretch; 2.5 rounds to step 3, whose
  // own share is 0.795, not the best 0.8.
  expect(bestStart(grid(lit), descent(0)).best).toEqual({
    minutes: 180,
    frac: expect.closeTo(0.795, 5),
  });
  // Arriving an hour later moves the good starts to steps 0 to 3, and 1.5 rounds to 2.
  expect(bestStart(grid(lit), descent(60)).best?.minutes).toBe(120);
  expect(bestStart(grid(lit), descent(0), { lo: 360 }).best).toBeNull();
  expect(bestStart(grid(lit, -20), descent(0), { moon: true }).best?.minutes).toBe(180);
});

test('no start leads into the evening, however much sun there is at first', () => {
  // The lower half is reached an hour after the upper one, and the sun sets after the fourth hour.
  const sun = grid([0, 0.5, 1, 0, 0].map((direct) => [direct, 0]));
  sun.el.set([-5, -5], 8);
  const each = Int32Array.of(0, 1);
  const descent = { a: each, b: each, t: new Float32Array(2), wt: [1, 1], arr: [0, 60] };
  // Step 2 has the fullest sun, but its tour ends at 180 minutes and the spare hour reaches the
  // dark step 4. Step 1 just passes, with half the descent lit.
  expect(bestStart(sun, descent).best?.minutes).toBe(60);
  // An hour's climb to a hut follows.
  expect(bestStart(sun, { ...descent, end: 120 }).best).toBeNull();
});

test('the night of the full moon lasts until its morning, also when the moon is full after midnight', () => {
  const dateAt = (iso: string) => fullMoonNight(Date.parse(iso))?.date;
  // Full on 24 December at half past two in the morning.
  expect(dateAt('2026-12-22T12:00:00Z')).toBe('2026-12-23');
  // The night ends at 10:00 in Vienna, 09:00 UTC in winter, so these two instants lie a minute
  // either side of it.
  expect(dateAt('2026-12-24T08:59:00Z')).toBe('2026-12-23');
  expect(dateAt('2026-12-24T09:01:00Z')).toBe('2027-01-22');
});

test('a start after midnight stands under the next day', () => {
  const start = { date: '2026-12-24', fullMs: 0, minutes: 1450, frac: 1 };
  expect(moonChipText(start)).toBe('full moon Thu 24 Dec: start 00:10 Fri');
  expect(moonStartTarget(start)).toEqual({ date: '2026-12-25', minutes: 10 });
  expect(moonChipText({ ...start, minutes: null })).toBe(
    'full moon Thu 24 Dec: no moonlight on route',
  );
});

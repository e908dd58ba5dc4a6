import { expect, test } from 'vitest';
import { type ChordOptions, chordSimplify } from './chord-simplify.ts';

function cut(lengthM: number, ground: (x: number) => number, options?: ChordOptions) {
  const out: number[] = [];
  let probes = 0;
  const probe = (x: number) => {
    probes++;
    return ground(x);
  };
  chordSimplify(0, 0, ground(0), lengthM, 0, ground(lengthM), probe, out, options);
  return {
    xs: out.filter((_, i) => i % 3 === 0),
    heights: out.filter((_, i) => i % 3 === 2),
    probes,
  };
}

const hump = (x: number) => 6 * Math.exp(-(((x - 48) / 15) ** 2));

test('a hump gets its top, an even slope nothing', () => {
  const { xs, heights, probes } = cut(100, hump, { tol: 2 });
  expect(probes).toBe(8);
  expect(heights.some((height) => height > 5)).toBe(true);
  expect(xs).toEqual([...xs].sort((a, b) => a - b));
  expect(cut(100, (x) => 0.7 * x, { tol: 0.01 }).xs).toEqual([]);
});

test.each([
  ['as short as a piece may be', 8, {}, 0],
  ['just longer', 9, {}, 1],
  ['dense', 1000, { step: 1 }, 511],
])('looks at the ground no more than it takes: %s', (_, lengthM, options, probes) => {
  expect(cut(lengthM, hump, options).probes).toBe(probes);
});

test('unknown ground is passed over', () => {
  const { heights } = cut(100, (x) => (x > 40 && x < 50 ? Number.NaN : hump(x)), { tol: 2 });
  expect(heights.length).toBeGreaterThan(0);
  expect(heights.every(Number.isFinite)).toBe(true);
});

import { expect, test } from 'vitest';
import type { RankedCell } from '../../map/ports/snow-ranking.ts';
import { halfField } from '../fake-field.ts';
import { cellDetail } from './cell-detail.ts';
import { nameOf } from './cell-names.ts';
import { freshOf } from './fresh-snow.ts';
import { bandCm, fmtK, keyNumber } from './row-words.ts';

test('only gains count, and the tenth above all others is told by the millimetre', () => {
  // Ten columns gain 0 to 9 cm, two lost snow, and one has no data on one of the days.
  const before = halfField(13, 4, (col) => (col === 12 ? Number.NaN : 0.5));
  const after = halfField(13, 4, (col) => (col < 10 ? 0.5 + col / 100 : 0.25));
  const stats = freshOf({ fieldA: after, fieldB: before });
  expect(stats.n).toBe(36);
  expect(stats.mean).toBeCloseTo(0.05, 3);
  expect(stats.p90).toBeCloseTo(0.09, 3);
  expect(stats.best).toEqual({ u: 9.5 / 13, v: 0.125 });
  expect(freshOf({ fieldA: before, fieldB: after }).n).toBe(8);
  const [bare, rounded] = [0, 0.0004].map((depth) => halfField(1, 1, () => depth));
  expect(freshOf({ fieldA: rounded, fieldB: bare }).n).toBe(0);
  expect(cellDetail({ fieldA: rounded, fieldB: bare }, null)).toBeNull();
});

test('a gain above 6 m is told in full, and counts as 6 m', () => {
  const stats = freshOf({ fieldA: halfField(1, 1, () => 8), fieldB: halfField(1, 1, () => 0) });
  expect(stats).toEqual({ n: 1, mean: 6, p90: 6, max: 8, best: { u: 0.5, v: 0.5 } });
});

test('the best pixel is found though its row and column are skipped', () => {
  const peak = (col: number, row: number) => Math.max(0, 2 - Math.hypot(col - 101, row - 55) / 4);
  const { best, max, n } = freshOf({
    fieldA: halfField(360, 360, peak),
    fieldB: halfField(360, 360, () => 0),
  });
  expect(max).toBe(2);
  expect(best).toEqual({ u: 101.5 / 360, v: 55.5 / 360 });
  expect(n).toBeLessThan(60);
});

test("a cell's snow is told apart at 2000 m by its own heights", () => {
  const depth = halfField(4, 4, (_, row) => (row < 2 ? 2 : 1));
  // Two intervals: the northern two of three rows of heights are high.
  const heights = { N: 2, u16: Uint16Array.of(...Array(6).fill(25_000), ...Array(3).fill(15_000)) };
  const detail = cellDetail({ fieldA: depth, fieldB: null }, heights);
  expect(detail?.above).toEqual({ mean: 5 / 3, n: 12 });
  expect(detail?.below).toEqual({ mean: 1, n: 4 });
  expect(cellDetail({ fieldA: depth, fieldB: depth }, heights)).toBeNull();
});

const anchors = [
  { name: 'Sölden', kind: 'town', x: 0, z: 0 },
  { name: 'Wildspitze', kind: 'peak', x: 2000, z: -2200 },
];
test.each([
  [0, -2900, 'Sölden'],
  [2200, -2200, '3 km NE of Sölden'],
  [0, 12_400, '12 km S of Sölden'],
])('a cell around %i, %i is called %s', (x, z, name) => {
  expect(nameOf(anchors, x, z)).toBe(name);
  expect(nameOf(anchors.slice(1), 2000, -2000)).toBe('Wildspitze');
});

test('little snow does not read as none, and large counts are short', () => {
  const thin = { p90: 0.04 } as RankedCell;
  expect(keyNumber(thin, 'depth')).toBe('4 cm');
  expect([0.004, 0.0123, 0.12, 0, -0.001].map(bandCm)).toEqual([
    '+0.4 cm',
    '+1 cm',
    '+12 cm',
    '0 cm',
    '0 cm',
  ]);
  expect([9999, 10_000, 12_345, 20_000].map(fmtK)).toEqual(['9999', '10k', '12.3k', '20k']);
});

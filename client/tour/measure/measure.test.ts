import { expect, test } from 'vitest';
import type { LineSource } from '../../route/line/sample-line.ts';
import { measureLine, slopePieces } from './measured-line.ts';

const point = (lon: number, x: number) => ({ lon, lat: 47, x, z: 0 });
/** Ground that was read at 5 m, rising by a tenth of its way east. */
const ts = { finestResAt: () => 5 };
const source: LineSource = {
  heightAt: (lon) => 2000 + (lon - 11) * 7600,
  slopeAt: (lon) => (lon < 11.005 ? 20 : 70),
  valueAt: () => ({ depth: 1.2, change: 0 }),
};

test('measures a straight line at the resolution of its ground, with at most 800 samples', () => {
  const near = measureLine(point(11, 0), point(11.01, 760), ts, source);
  expect(near.line.L).toBeCloseTo(760, -1);
  expect(near.step).toBe(5);
  expect([near.ha, near.hb, near.dh].map(Math.round)).toEqual([2000, 2076, 76]);
  expect(near.mean).toBeCloseTo(5.7, 1);
  expect(near.sum.depthMax).toBeCloseTo(1.2);

  const far = measureLine(point(11, 0), point(11.2, 15_200), ts, source);
  expect(far.line.s.length).toBeLessThanOrEqual(800);
});

test('knows neither difference nor pitch while an end has no ground', () => {
  const heightAt = (lon: number) => (lon > 11.009 ? Number.NaN : 2000);
  const { dh, mean, sum } = measureLine(point(11, 0), point(11.01, 760), ts, { heightAt });
  expect([dh, mean]).toEqual([Number.NaN, Number.NaN]);
  expect(sum.coverage).toBeLessThan(1);
});

test('colours a line by its slopes: white, then the violet of a wall, joined without a gap', () => {
  const { line } = measureLine(point(11, 0), point(11.01, 760), ts, source);
  const pieces = slopePieces(line);
  expect(pieces.map(({ color }) => color)).toEqual([0xffffff, 0xb04dff]);
  const [gentle, wall] = pieces;
  expect(Array.from(gentle!.lon).at(-1)).toBe(Array.from(wall!.lon)[0]);
});

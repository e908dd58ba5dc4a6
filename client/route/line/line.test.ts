import { expect, test } from 'vitest';
import { densify } from './densify.ts';
import { distM } from './distance.ts';
import { gainLoss, lineSummary, profileStats } from './profile-stats.ts';
import { sampleLine } from './sample-line.ts';

/** A line to the north with a vertex at each of these metres. */
const northward = (metres: readonly number[], step: number, maxN?: number) =>
  densify(
    metres.map(() => 11),
    metres.map((m) => 47 + m / 111_320),
    step,
    maxN,
  );

test.each([
  { at: [], s: [] },
  { at: [0], s: [0] },
  { at: [0, 0], s: [0, 0] },
  { at: [0, 14.9], s: [0, 14.9] },
  { at: [0, 16], s: [0, 8, 16] },
  { at: [0, 4.9, 12], s: [0, 12] }, // too close to the first
  { at: [0, 10, 14.9], s: [0, 10, 14.9] }, // the last one stays
])('vertices at $at m are sampled at $s m', ({ at, s }) => {
  const line = northward(at, 10);
  expect([...line.s].map((m) => Math.round(m * 100) / 100)).toEqual(s);
  expect(line.L).toBeCloseTo(s.at(-1) ?? 0, 6);
});

test('a long recording keeps its length and its climb within the budget', () => {
  const lengthM = 40_000;
  for (const n of [2, 1990, 3000, 3998, 4000, 9000]) {
    const at = Array.from({ length: n }, (_, i) => (i * lengthM) / (n - 1));
    const line = northward(at, 10);
    expect(line.s.length, `${n} vertices`).toBeLessThanOrEqual(4000);
    expect(line.s.length, `${n} vertices`).toBeGreaterThan(1900);
    expect(line.L).toBeCloseTo(lengthM, 3);
  }
});

test('distances are horizontal metres', () => {
  expect(distM(11, 47, 11, 47.01)).toBeCloseTo(1113.2, 3);
  expect(distM(11, 60, 11.01, 60)).toBeCloseTo(556.6, 3);
});

test.each([
  { h: [100, 101, 102, 103], up: 2, down: 0 },
  { h: [100, Number.NaN, 110], up: 0, down: 0 },
  { h: [100, 101.5, 98.4, 120], up: 21.6, down: 1.6 },
])('$h m climb $up m', ({ h, up, down }) => {
  const counted = gainLoss(h, 1.5);
  expect(counted.up).toBeCloseTo(up, 9);
  expect(counted.down).toBeCloseTo(down, 9);
});

const every10 = (h: readonly number[]) => h.map((_, i) => i * 10);

test.each([
  { h: [2000, 2010, Number.NaN, 2010, 2010, 2010], maxSlope: 0, maxAt: 3 },
  { h: [0, 0, 10, 20, 20], maxSlope: 45, maxAt: 1 },
  { h: [0, 10], maxSlope: 45, maxAt: 0 }, // shorter than a window, wholly read
  { h: [0, 10, Number.NaN], maxSlope: Number.NaN, maxAt: -1 },
  { h: [Number.NaN, 10], maxSlope: Number.NaN, maxAt: -1 },
])('the steepest pitch of $h is $maxSlope°', ({ h, maxSlope, maxAt }) => {
  const stats = profileStats(h, every10(h));
  expect([Math.round(stats.maxSlope * 1e6) / 1e6, stats.maxAt]).toEqual([maxSlope, maxAt]);
});

test('a line is read against its source, and its sections are summed', () => {
  const line = northward([0, 95], 10);
  const metresNorth = (lat: number) => (lat - 47) * 111_320;
  const source = {
    heightAt: (_: number, lat: number) => 2000 + metresNorth(lat) / 2,
    slopeAt: () => 31,
    valueAt: (_: number, lat: number) =>
      metresNorth(lat) > 50 ? null : { depth: 1.5, change: 0.2 },
  };
  const section = sampleLine(line, source);
  const summary = lineSummary([section, section]);
  expect(summary).toMatchObject({ n: 22, coverage: 1, terrainMax: 31, depthMax: 1.5 });
  expect(summary.L).toBeCloseTo(190, 6);
  expect(summary.up).toBeCloseTo(95, 6);
  expect(summary.lineMax).toBeCloseTo(26.565, 3);
  expect(summary.snowCoverage).toBeCloseTo(12 / 22, 9);

  const single = { h: [5], s: [0], slope: [], depth: [], powder: [] };
  expect(lineSummary([single, single]).up).toBe(0);
  expect(lineSummary([single]).up).toBeNaN();
});

test('below a summit, whose own slope is none, the ground is as steep as the line over it', () => {
  const summit = 47 + 40 / 111_320;
  const source = {
    heightAt: (_: number, lat: number) => 3000 - Math.abs(lat - summit) * 111_320,
    slopeAt: (_: number, lat: number) => (lat < 47 + 15 / 111_320 ? 50 : 10),
  };
  const { slope } = sampleLine(northward([0, 80], 10), source);
  expect([slope[0]!, slope.at(-1)!].map(Math.round)).toEqual([50, 45]);
});

test('a lift leads straight over the ground from station to station, and is no climb', () => {
  const line = northward([0, 1000], 10);
  const source = {
    heightAt: (_: number, lat: number) => 2000 + 300 * Math.sin((lat - 47) * 200),
    slopeAt: () => 31,
  };
  const cable = sampleLine(line, source, { ground: false });
  expect(cable.slope.every(Number.isNaN)).toBe(true);
  const way = sampleLine(northward([0, 100], 10), source);
  const { up, down, lineMax } = lineSummary([way]);
  const maxH = expect.closeTo(source.heightAt(11, line.lat.at(-1)!), 6); // the hill below is higher
  const whole = lineSummary([way, { ...cable, mode: 'lift' }]);
  expect(whole).toMatchObject({ up, down, lineMax, maxH });
});

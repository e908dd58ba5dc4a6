/*
 * Pins down numerically what the map does as the camera moves far out, and how positions map to
 * overview nodes and forecast cells. Camera distances in metres go through the ramps as whole
 * tables, so a shifted threshold shows up beside its neighbours. The tests share one Alpine frame
 * and a rounding to six decimals, which lets exact equality tolerate floating-point noise.
 */
import { expect, test } from 'vitest';
import { farMapFade } from './farmap.ts';
import { type ForecastCell, nearestForecastCell } from './forecast-footprint.ts';
import { cellEdges, Frame } from './frame.ts';
import {
  framedOverviewPose,
  nodeBounds,
  nodeKeyOf,
  parseNodeKey,
  worldRect,
} from './overview-geo.ts';
import { REGIONS } from './regions.ts';
import { cameraPlanes, cameraRamps, ovExag } from './view-ramps.ts';

const frame = new Frame(REGIONS.alps.frame);
const rounded = (value: number) => Number(value.toFixed(6));

test('the map lies down, and stands up again far out', () => {
  // The first three values fit a smoothstep from 20,000 to 26,000 m: 25,000 is 5/6 of the way, and
  // 3t² − 2t³ gives 0.925926.
  const states = [20_000, 23_000, 25_000, 100_000, 310_000, 380_000].map((d) => {
    const { flat, tiltFree } = cameraRamps(d);
    return [d, rounded(flat), tiltFree];
  });
  expect(states).toEqual([
    [20_000, 0, true],
    [23_000, 0.5, true],
    [25_000, 0.925926, false],
    [100_000, 1, false],
    [310_000, 0.5, false],
    [380_000, 0, false],
  ]);
  expect([150_000, 325_000, 500_000].map((d) => ovExag(d))).toEqual([1, 2, 3]);
  expect([30_000, 43_000, 98_000, 200_000].map((d) => cameraPlanes(d))).toEqual([
    { near: 5, far: 900_000 },
    { near: 86, far: 900_000 },
    { near: 392, far: 900_000 },
    { near: 800, far: 1_200_000 },
  ]);
});

test('markers fade out before names stand alone', () => {
  const at = [50_000, 55_000, 57_500, 60_000, Infinity, -Infinity, Number.NaN];
  // At 57,500 a quarter of the 10,000 m band is left, so smoothstep gives 0.15625. NaN must stay
  // visible, while Infinity counts as far out.
  expect(at.map((d) => rounded(farMapFade(d)))).toEqual([1, 0.5, 0.15625, 0, 0, 1, 1]);
  expect([59_999, 60_000].map((d) => farMapFade(d, 60_000, 0))).toEqual([1, 0]);
});

test('the overview fits its range into the window', () => {
  const dist = (id: 'alps' | 'pyrenees', aspect: number) =>
    Math.round(framedOverviewPose(id, aspect).dist);
  // From 16:9 to square the distance grows inversely with the aspect: 490,000 × 16/9 = 871,111.
  // The narrow and the very wide window depart from that rule.
  expect([16 / 9, 1, 0.5, 3].map((aspect) => dist('alps', aspect))).toEqual([
    490_000, 871_111, 880_000, 390_000,
  ]);
  expect(dist('pyrenees', 1)).toBe(680_000);
});

test('a place lies in the node that bears its key', () => {
  const keyAt = (lon: number, lat: number) => nodeKeyOf(frame, ...frame.toWorld(lon, lat));
  expect(keyAt(11.39, 47.27)).toBe('E0112_N0472');
  expect(nodeBounds('E0112_N0472')?.map(rounded)).toEqual([
    11.199861, 47.199861, 11.999861, 47.999861,
  ]);
  // The border lies half an arc-second, about 0.000139 degrees, west of the meridian, so −0.00014
  // falls west of it and −0.0001 east.
  expect([-0.05, -0.00014, -0.0001].map((lon) => keyAt(lon, 42.75))).toEqual([
    'W0008_N0424',
    'W0008_N0424',
    'E0000_N0424',
  ]);
  expect(parseNodeKey('W0008_N0424')).toEqual([-8, 424]);
  expect(['e0112_N0472', 'E112_N0472', 'E0112_S0472'].map(parseNodeKey)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  const [x, z, w, h] = worldRect(frame, [11, 47, 12, 48]);
  expect([x, z].map(Math.round)).toEqual(frame.toWorld(11, 48).map(Math.round));
  expect([w / frame.kx, h / frame.ky].map(rounded)).toEqual([1, 1]);
});

test('a position outside the forecast learns which cell is near, and how far', () => {
  const footprint: ForecastCell[] = ['E0110_N0470', 'E0112_N0470'].map((cell) => ({
    cell,
    region: 'alps',
    ...cellEdges(cell),
  }));
  const { s } = cellEdges('E0110_N0470');
  // 0.01 degrees south of the edge is 0.01 × 110,570 = 1105.7 m.
  expect(nearestForecastCell(footprint, 11.05, s - 0.01)).toEqual({
    cell: 'E0110_N0470',
    region: 'alps',
    outsideM: expect.closeTo(1105.7, 1),
    covered: false,
  });
  expect(nearestForecastCell(footprint, 11.25, s)).toMatchObject({ outsideM: 0, covered: true });
  // The middle of the gap left by the absent E0111 cell, about 11.14986 degrees.
  const hole = (footprint[0]!.e + footprint[1]!.w) / 2;
  expect(nearestForecastCell(footprint, hole, 47.05)?.covered).toBe(false);
  expect(nearestForecastCell(footprint, Number.NaN, 47)).toBeUndefined();
  expect(nearestForecastCell(null, 11, 47)).toBeUndefined();
});

import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import { SAMPLES, SEG, v2lat } from '../../geo/mercator.ts';
import { REGIONS } from '../../geo/regions.ts';
import { balanceHeightsLevels, heightsLevelsUp } from '../heights/heights-levels.ts';
import { evalZPoly, fitZPoly, sampleNodeHeight } from '../heights/row-polynomial.ts';
import { MercLRU } from '../merc-lru.ts';
import { leanTriangles } from './lean-triangles.ts';

test.each([
  [0, 32_704],
  [3, 11_000],
  [40, 700],
])('few triangles show rough ground to within some %i m', (mayBeOffM, mostTriangles) => {
  const heights = Float32Array.from({ length: SAMPLES ** 2 }, (_, at) => {
    const [column, row] = [at % SAMPLES, Math.floor(at / SAMPLES)];
    const rocks = column > 90 ? 9 * ((column * row) % 5) : 0;
    return 400 * Math.sin(column / 11) * Math.cos(row / 17) + rocks;
  });
  const drawn = new Float32Array(SAMPLES ** 2).fill(Number.NaN);
  const vertices = leanTriangles(heights, mayBeOffM);
  let [area, count] = [0, 0];
  for (let at = 0; at < vertices.length; at += 3) {
    const corners = [...vertices.subarray(at, at + 3)];
    if (Math.max(...corners) >= SAMPLES ** 2) break; // skirts come last
    const [columns, rows] = [
      corners.map((vertex) => vertex % SAMPLES),
      corners.map((vertex) => Math.floor(vertex / SAMPLES)),
    ];
    // Rows run south: counter-clockwise from above is clockwise in these numbers.
    const turn = (ax: number, ay: number, bx: number, by: number, cx: number, cy: number) =>
      (cx - ax) * (by - ay) - (bx - ax) * (cy - ay);
    const [ax, bx, cx] = columns;
    const [ay, by, cy] = rows;
    const twice = turn(ax, ay, bx, by, cx, cy);
    expect(twice).toBeGreaterThan(0);
    area += twice / 2;
    count++;
    for (let y = Math.min(...rows); y <= Math.max(...rows); y++) {
      for (let x = Math.min(...columns); x <= Math.max(...columns); x++) {
        const shares = [
          turn(x, y, bx, by, cx, cy),
          turn(ax, ay, x, y, cx, cy),
          turn(ax, ay, bx, by, x, y),
        ];
        if (Math.min(...shares) < 0) continue;
        drawn[y * SAMPLES + x] =
          shares.reduce((sum, share, i) => sum + share * heights[corners[i]], 0) / twice;
      }
    }
  }
  expect(area).toBe(SEG * SEG);
  expect(count).toBeLessThanOrEqual(mostTriangles);
  // What is off adds up from one cut to the next, but hardly.
  const offM = drawn.map((metres, at) => Math.abs(metres - heights[at]));
  expect(Math.max(...offM)).toBeLessThanOrEqual(1.5 * mayBeOffM);
});

test('rows lie where their latitudes do', () => {
  const { lat0, ky } = new Frame(REGIONS.alps.frame);
  const worldZ = (v: number) => (lat0 - v2lat((11 + v) / 2 ** 5)) * ky;
  const poly = fitZPoly(worldZ);
  const off = Array.from({ length: 129 }, (_, j) =>
    Math.abs(evalZPoly(poly, j / 128) - worldZ(j / 128)),
  );
  expect(Math.max(...off)).toBeLessThan(0.13);
  expect(Math.max(off[0], off[32], off[64], off[96], off[128])).toBeLessThan(1e-6);
});

test('heights are read between samples, and beside a hole from the nearest', () => {
  const heights = Float32Array.from([0, 10, 20, 30, 40, 50, 60, 70, Number.NaN]);
  const at = (u: number, v: number) => sampleNodeHeight(heights, 2, [0, 0, 1, 1], u, v);
  expect([at(0.25, 0.25), at(1, 0), at(0, 1), at(0.7, 0.7), at(1, 1)]).toEqual([
    20,
    20,
    60,
    40,
    Number.NaN,
  ]);
  expect(sampleNodeHeight(heights, 2, [0.5, 0, 0.5, 0.5], 0, 1)).toBe(40);
});

test('heights go up while their samples stay small', () => {
  expect([heightsLevelsUp(1, 6), heightsLevelsUp(0.5, 6), heightsLevelsUp(7, 6)]).toEqual([
    2, 3, 0,
  ]);
  expect([heightsLevelsUp(1, 0), heightsLevelsUp(0.1, 6, 2)]).toEqual([0, 2]);
});

test.each([
  ['the coarser reader goes up', [16, 1, 16, 16], [16, 2, 13, 16], [16, 15]],
  ['or the finer one down', [16, 1, 16, 16], [16, 2, 13, 13], [14, 13]],
  [
    'and no node reads coarser than a coarser neighbour',
    [16, 2, 14, 16],
    [15, 0, 15, 15],
    [15, 15],
  ],
])('between neighbours, %s', (_, a, b, levels) => {
  const items = [a, b].map(([z, x, S, cap]) => ({ z, x, y: 7 >> (16 - z), S, cap }));
  expect(balanceHeightsLevels(items).map(({ S }) => S)).toEqual(levels);
});

test('a full cache lets go of the deepest, then the oldest, but of nothing in use', () => {
  const gone: string[] = [];
  const cache = new MercLRU<{ z: number; name: string; dispose(): void }>(3, { deepFirst: true });
  const add = (name: string, z: number) =>
    cache.set(name, { z, name, dispose: () => void gone.push(name) });
  cache.inUse = ({ name }) => name === 'used';
  add('used', 17);
  add('old', 13);
  add('deep', 18);
  add('new', 13);
  cache.get('old');
  add('newest', 17);
  expect(gone).toEqual(['deep', 'new']);
  cache.max = 0;
  cache.trim();
  expect([...cache.map.keys()]).toEqual(['used']);
});

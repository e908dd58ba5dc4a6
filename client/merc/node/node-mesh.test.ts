import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import { SAMPLES, SEG, v2lat } from '../../geo/mercator.ts';
import { REGIONS } from '../../geo/regions.ts';
import { decimatedGridGeometry } from '../heights/decimated-grid.ts';
import { balanceHeightsLevels, heightsLevelsUp } from '../heights/heights-levels.ts';
import { evalZPoly, fitZPoly, sampleNodeHeight } from '../heights/row-polynomial.ts';
import { MercLRU } from '../merc-lru.ts';

test.each([
  [64, 8448],
  [32, 2432],
])(
  'a mesh of %i segments covers the node once, face up, with all of its edges',
  (segments, count) => {
    const geometry = decimatedGridGeometry(segments);
    expect(decimatedGridGeometry(segments)).toBe(geometry);
    const index = geometry.index?.array ?? [];
    expect(index.length / 3).toBe(count + 8 * SEG);
    const used = new Set<number>();
    let area = 0;
    for (let at = 0; at < 3 * count; at += 3) {
      const [a, b, c] = [0, 1, 2].map((i) => {
        used.add(index[at + i]);
        return [index[at + i] % SAMPLES, Math.floor(index[at + i] / SAMPLES)];
      });
      // Rows run south: counter-clockwise from above is clockwise in these numbers.
      const twice = (c[0] - a[0]) * (b[1] - a[1]) - (b[0] - a[0]) * (c[1] - a[1]);
      expect(twice).toBeGreaterThan(0);
      area += twice / 2;
    }
    expect(area).toBe(SEG * SEG);
    for (let i = 0; i <= SEG; i++) {
      for (const edge of [i, SEG * SAMPLES + i, i * SAMPLES, i * SAMPLES + SEG]) {
        expect(used.has(edge)).toBe(true);
      }
    }
  },
);

test('other densities give the full mesh', () => {
  const full = decimatedGridGeometry(SEG);
  for (const segments of [48, 2, 256]) expect(decimatedGridGeometry(segments)).toBe(full);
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

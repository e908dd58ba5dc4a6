import { expect, test } from 'vitest';
import { Frame, rectBetween } from '../geo/frame.ts';
import { tileBounds, v2lat } from '../geo/mercator.ts';
import { lightOf } from './cast-shadows.ts';
import { type MosaicNode, mercMosaicHeights, mercMosaicSignature } from './shadow-mosaic.ts';
import { wantWindow } from './shadow-window.ts';

const FRAME = new Frame({ lon0: 11, lat0: 47, latRef: 47 });
const CELLS = 8;

/** A whole tile whose height is a number of metres for each degree of latitude and longitude. */
function node(z: number, x: number, y: number, heightM: (lon: number, lat: number) => number) {
  const { w, s, e, n } = tileBounds(z, x, y);
  const h = Float32Array.from({ length: (CELLS + 1) ** 2 }, (_, at) => {
    const [i, j] = [at % (CELLS + 1), Math.floor(at / (CELLS + 1))];
    return heightM(w + ((e - w) * i) / CELLS, v2lat((y + j / CELLS) / 2 ** z));
  });
  const rect = rectBetween(FRAME, w, s, e, n);
  return {
    z,
    rect,
    hRect: [0, 0, 1, 1],
    hSrc: { z, x, y, N: CELLS, h, dead: false },
  } satisfies MosaicNode;
}

const [X, Y] = [543, 359];
const slope = node(10, X, Y, (lon, lat) => 1000 * lon + 500 * lat);
const [west, north, width] = slope.rect;

test('the mosaic has the heights of the ground where it lies, the finer ones on top', () => {
  const N = 32;
  const w = { x0: west - 1000, z0: north + 1000, S: width / 2 };
  const heights = new Float32Array(N * N);
  const { lo, hi } = mercMosaicHeights(heights, N, w, [slope].values(), FRAME);
  let worst = 0;
  heights.forEach((metres, at) => {
    const x = w.x0 + (((at % N) + 0.5) * w.S) / N;
    const [lon, lat] = FRAME.toGeo(x, w.z0 + ((Math.floor(at / N) + 0.5) * w.S) / N);
    expect(Number.isNaN(metres)).toBe(x < west);
    if (x > west) worst = Math.max(worst, Math.abs(metres - 1000 * lon - 500 * lat));
  });
  expect(worst).toBeLessThan(0.1);
  expect(lo).toBeGreaterThan(30_000);
  expect(hi).toBeGreaterThan(lo);

  // North-west quarter, in whatever order they come; its holes show the coarser ground.
  const fine = node(11, 2 * X, 2 * Y, () => 7);
  fine.hSrc.h.fill(Number.NaN, 0, 3 * (CELLS + 1));
  mercMosaicHeights(heights, N, w, [fine, slope].values(), FRAME);
  expect(heights[N - 8]).toBeGreaterThan(30_000);
  expect(heights[N * (N - 4) - 8]).toBe(7);
});

test('another signature tells of ground that came, went or sharpened in the window', () => {
  const w = { x0: west, z0: north, S: width };
  const far = node(10, X + 5, Y, () => 0);
  const fine = { ...slope, hSrc: { ...slope.hSrc, z: 11 } };
  const dead = { ...slope, hSrc: { ...slope.hSrc, dead: true } };
  const [of, withFar, finer, gone, none] = [[slope], [slope, far], [fine], [dead], []].map(
    (nodes) => mercMosaicSignature(nodes, w),
  );
  expect(withFar).toBe(of);
  expect(gone).toBe(none);
  expect(new Set([of, finer, none]).size).toBe(3);
});

test.each([
  [100, 12_000],
  [4800, 12_000],
  [4810, 16_970.6],
  [38_500, 135_764.5],
  [900_000, 135_764.5],
])('from %d metres away the window has a side of %d', (distM, side) => {
  const { x0, z0, S } = wantWindow({ x: 0, z: 0 }, distM);
  expect(S).toBeCloseTo(side, 0);
  expect([x0, z0]).toEqual([-S / 2, -S / 2]);
  expect(wantWindow({ x: S / 40, z: -S / 40 }, distM)).toEqual({ x0, z0, S });
});

test.each([
  ['noon', 30, -40, { night: 0, gold: 0, caster: 'sun', strength: 1 }],
  ['the golden hour', 2, -40, { night: 0, gold: 1, caster: 'sun' }],
  ['a full moon', -20, 40, { night: 1, gold: 0, caster: 'moon', strength: 1, moonlight: 1 }],
  ['dark night', -20, -10, { night: 1, caster: 'sun', strength: 0, moonlight: 0 }],
  ['the moment between the two', -0.5, 40, { night: 0, strength: 0 }],
])('the light of %s', (_, sunEl, moonEl, light) => {
  const moon = { az: 180, el: moonEl, dist: 4e5, fraction: 1, phase: 0.5, waxing: true };
  expect(lightOf({ sun: { az: 180, el: sunEl }, moon })).toMatchObject(light);
});

import { describe, expect, test } from 'vitest';
import { assembleTerrainTiles } from './assemble.ts';
import { coarseGrid, decodeMsa, encodeMsa, msaGrid, WALL } from './features.ts';
import { hornSlope } from './horn.ts';
import { neighbourPad, padFor } from './lattice.ts';
import { terrainFromBlock } from './raster.ts';
import { interpFine, interpTerrain } from './read-raster.ts';
import { spotTerrain } from './spot-terrain.ts';

const tan = (degrees: number) => Math.tan((degrees * Math.PI) / 180);

/** Heights by position in metres east and south of the first sample. */
function ground(side: number, spacing: number, heightAt: (x: number, z: number) => number) {
  const H = new Float32Array(side * side);
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) H[y * side + x] = heightAt(x * spacing, y * spacing);
  }
  return H;
}

const rugged = (x: number, z: number) =>
  2500 + 180 * Math.sin(x / 90) * Math.cos(z / 120) + 60 * Math.sin(x / 23 + z / 31);

test.each([
  ['north', 0, (_x: number, z: number) => z],
  ['east', 2, (x: number) => -x],
  ['south-west', 5, (x: number, z: number) => (x - z) / Math.SQRT2],
  ['north-west', 7, (x: number, z: number) => (x + z) / Math.SQRT2],
])('a plane of 35 degrees that faces %s', (_name, octant, rise) => {
  const H = ground(13, 13, (x, z) => 2000 + tan(35) * rise(x, z));
  const { S, O } = hornSlope(H, 13, 13, 13, 13);
  expect(S[6 * 13 + 6]).toBeCloseTo(35, 2);
  expect(O[6 * 13 + 6]).toBe(octant);
  const { msa, mask } = msaGrid(H, 13, 13, 5, 13, 13);
  expect(msa[4]).toBe(35);
  expect(mask[4]).toBe(1 << octant);
});

describe('a steep strip in gentle ground', () => {
  // A slope of 40 degrees between two of 10, so that each disc holds a known share of steep samples.
  const side = 41;
  const strip = (from: number, to: number) =>
    ground(side, 10, (x) => {
      const steep = Math.min(Math.max(x - from, 0), to - from);
      return 3000 - tan(40) * steep - tan(10) * (x - steep);
    });

  test('counts from a sixth of the disc on', () => {
    const { msa } = msaGrid(strip(150, 250), side, side, 6, 10, 10);
    const middle = 14 * 29;
    expect(msa[middle + 14]).toBe(40);
    expect(msa[middle + 2]).toBe(10);
    const narrow = msaGrid(strip(200, 201), side, side, 6, 10, 10);
    expect(narrow.msa[middle + 14]).toBeLessThan(15);
  });

  test('shows its aspect as far as the disc reaches', () => {
    const { mask } = msaGrid(strip(150, 250), side, side, 6, 10, 10);
    const middle = 14 * 29;
    expect(mask[middle + 14]).toBe(1 << 2);
    expect(mask[middle + 2]).toBe(0);
  });
});

test('a spot below a narrow bank knows how steep it is from fine heights, which coarse ones flatten', () => {
  // Falls 30 m by 40 degrees, from one plain to another.
  const bank = (x: number) => 2000 - tan(40) * Math.min(Math.max(x, 0), 36);
  const around = (spacing: number) => {
    const terrain = spotTerrain((x) => bank(x + 18), spacing, spacing, 8, 8, 1);
    return terrain && interpTerrain(terrain.u8, terrain.n, terrain.u, terrain.v, () => 1);
  };
  for (const spacing of [1.6, 6.5, 13]) {
    expect(around(spacing)).toMatchObject({ msa: expect.closeTo(40, 0), mask: 1 << 2 });
  }
  expect(around(26)?.msa).toBeLessThan(33);
});

test.each([
  ['native', 13, 13.5],
  ['coarse', 26, 27],
])('a spot is told the same as by its %s tile, also beside a ridge', (mode, dx, dz) => {
  const [side, rowScale] = [33, 0.93];
  const pad = neighbourPad(mode, dx, dz);
  const southM = dz * rowScale;
  // Ridges that run askew, steeper to the north-east than to the south-west.
  const ridges = (x: number, z: number) => {
    const along = (((x - 0.6 * z) % 170) + 170) % 170;
    return 2000 + Math.min(0.5 * along, 1.1 * (170 - along)) + 12 * Math.sin(z / 37);
  };
  const W = side + 2 * pad;
  const H = Float32Array.from({ length: W * W }, (_, i) =>
    ridges(((i % W) - pad) * dx, (Math.floor(i / W) - pad) * southM),
  );
  const tile = terrainFromBlock(H, W, pad, mode, dx, dz, new Float32Array(W).fill(rowScale));
  const told = (u8: Uint8Array, n: number, u: number, v: number) => {
    const { msa, mask } = interpTerrain(u8, n, u, v, () => 1);
    return { msa: Math.round(msa), mask };
  };
  const places = Array.from({ length: 200 }, (_, i) => [(i * 7.31) % 32, (i * 3.77) % 32] as const);
  const around = places.map(([column, row]) => {
    const heightAt = (x: number, z: number) => ridges(column * dx + x, row * southM + z);
    const spot = spotTerrain(heightAt, dx, southM, column, row, rowScale);
    return spot && told(spot.u8, spot.n, spot.u, spot.v);
  });
  expect(around).toEqual(places.map(([x, y]) => told(tile.ter, side, x / 32, y / 32)));
});

test('walls, crests and missing heights', () => {
  const side = 17;
  const wall = ground(side, 13, (x) => tan(61) * x);
  expect(msaGrid(wall, side, side, 6, 13, 13)).toMatchObject({ walls: 25, slabless: 25 });
  expect(msaGrid(wall, side, side, 6, 13, 13).msa[0]).toBe(WALL);

  const ridge = ground(side, 13, (x) => 2000 - tan(35) * Math.abs(x - 8 * 13));
  const onRidge = msaGrid(ridge, side, side, 6, 13, 13);
  expect(onRidge.msa[2]).toBeLessThan(1);
  expect(onRidge.msa[0]).toBe(35);
  expect(onRidge.crests).toBe(5);

  const torn = ridge.slice();
  torn[8 * side + 8] = Number.NaN;
  const { msa, own } = msaGrid(torn, side, side, 6, 13, 13);
  expect(msa[2 * 5 + 2]).toBeNaN();
  expect(own[2 * 5 + 1]).toBeNaN();
  expect(msa[2 * 5 + 1]).toBe(35);
  expect(coarseGrid(torn, side, side, 2, 30, 30).msa[6 * 13 + 6]).toBeNaN();
});

test('a byte holds quarters of a degree', () => {
  const degrees = [0, 12.5, 33, 45, 63.25, 80, -1, Number.NaN];
  expect([...encodeMsa(degrees)]).toEqual([1, 51, 133, 181, 254, 254, 255, 0]);
  expect([133, 255, 0].map(decodeMsa)).toEqual([33, WALL, Number.NaN]);
});

test.each([
  ['native', 13.03, 6, 129, 0, 129, 129],
  ['decimate', 6.55, 14, 65, 129, 129, 194],
  ['decimate', 1.63, 56, 17, 129, 129, 146],
  ['decimate', 0.82, 112, 9, 129, 129, 138],
  ['coarse', 30, 2, 129, 0, 129, 129],
])('%s at %d m', (mode, spacing, pn, n, fn, w, h) => {
  expect(neighbourPad(mode, spacing, spacing)).toBe(pn);
  const side = 129 + 2 * pn;
  const raster = terrainFromBlock(ground(side, spacing, rugged), side, pn, mode, spacing, spacing);
  expect(raster).toMatchObject({ n, fn, w, h, fineY: fn ? n : -1 });
  expect(raster.ter).toHaveLength(w * h * 2);
});

test('refuses a margin that does not reach', () => {
  const cut = () => terrainFromBlock(new Float32Array(159 ** 2), 159, 15, 'native', 6.55, 6.55);
  expect(cut).toThrow('terrain block margin 7.5 < 6 (1 steps)');
});

test.each([13, 3.25])('tiles cut from one ground agree along their edge, at %d m', (spacing) => {
  const pn = neighbourPad('native', spacing, spacing);
  const side = 129 + 2 * pn;
  const tile = (column: number) => {
    const H = ground(side, spacing, (x, z) => rugged(x + column * 128 * spacing, z));
    return terrainFromBlock(H, side, pn, 'native', spacing, spacing);
  };
  const [west, east] = [tile(0), tile(1)];
  const column = (of: typeof west, x: number) =>
    Array.from({ length: of.n }, (_, y) => [of.msa[y * of.n + x], of.mask[y * of.n + x]]);
  expect(column(west, west.n - 1)).toEqual(column(east, 0));
});

test('reads between texels, and lets neither walls nor missing ground blend', () => {
  // MSA of 30, 40, a wall and no data; masks of one octant each.
  const u8 = Uint8Array.of(121, 1, 161, 2, 255, 4, 0, 8);
  const critical = (mask: number) => (mask === 1 ? 1 : 0);
  const at = (u: number, v: number) => interpTerrain(u8, 2, u, v, critical);
  expect(at(0, 0)).toEqual({ msa: 30, aof: 1, mask: 1 });
  expect(at(0.25, 0)).toEqual({ msa: 32.5, aof: 0.75, mask: 1 });
  expect(at(0.25, 0.4)).toEqual({ msa: 32.5, aof: 0.75, mask: 1 });
  expect(at(0.2, 0.5)).toEqual({ msa: WALL, aof: 0, mask: 4 });
  expect(at(1, 1).msa).toBeNaN();
});

test('reads the nearest sample of the fine block', () => {
  const raster = Uint8Array.of(9, 9, 9, 9, 0, 0, 1, 241, 2, 41, 0, 1);
  expect(interpFine(raster, 2, 1, 2, 0.9, 0.1)).toEqual({ wall: true, crest: false, slope: 60 });
  expect(interpFine(raster, 2, 1, 2, 0.1, 0.9)).toEqual({ wall: false, crest: true, slope: 10 });
});

test('joins tiles, and keeps the steepest sample where it thins them out', () => {
  const tile = (msa: number, mask: number) => {
    const u8 = new Uint8Array(129 * 129 * 2);
    for (let i = 0; i < u8.length; i += 2) u8.set([msa, mask], i);
    return u8;
  };
  const joined = assembleTerrainTiles([tile(101, 1), tile(133, 2), null, null], 2, 257);
  const texel = (x: number, y: number) => [...joined.ter.subarray((y * 257 + x) * 2).slice(0, 2)];
  expect([texel(127, 0), texel(128, 0), texel(0, 200)]).toEqual([
    [101, 1],
    [133, 2],
    [0, 0],
  ]);

  const sixteen = Array.from({ length: 16 }, () => tile(255, 4));
  sixteen[0] = tile(101, 1);
  const thinned = assembleTerrainTiles(sixteen, 4, 257);
  expect([...thinned.ter.slice(0, 2)]).toEqual([101, 1]);
  expect([...thinned.ter.slice(-2)]).toEqual([255, 4]);
  expect(assembleTerrainTiles(Array(16).fill(null), 4, 257).any).toBe(false);
});

test('needs no more ground than its disc', () => {
  expect([padFor(13, 13), padFor(7, 10.3)]).toEqual([6, 8]);
});

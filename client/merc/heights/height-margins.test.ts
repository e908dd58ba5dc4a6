import { expect, test } from 'vitest';
import type { Tile } from '../../geo/mercator.ts';
import {
  baseSpacing,
  buildBlock,
  idealNeighbours,
  neighbourSources,
  rowScale,
} from './height-margins.ts';

const N = 8;

/** A plane over the lattice of level 4: every tile of every level samples the same ground. */
function tileOf(z: number, x: number, y: number) {
  const step = 2 ** (4 - z);
  const h = Float32Array.from({ length: (N + 1) ** 2 }, (_, i) => {
    const [column, row] = [i % (N + 1), Math.floor(i / (N + 1))];
    return 1000 + 3 * step * (N * x + column) + 5 * step * (N * y + row);
  });
  return { N, h };
}

/** A release whose tiles end at `deepest`, of which those in `read` are here. */
function blockAt([z, x, y]: Tile, deepest: number, read: readonly string[], pn = 3) {
  const source = (tz: number, tx: number, ty: number): Tile => {
    const up = Math.max(0, tz - deepest);
    return [tz - up, tx >> up, ty >> up];
  };
  const peek = (...tile: Tile) => (read.includes(tile.join('/')) ? tileOf(...tile) : null);
  const found = neighbourSources(z, x, y, idealNeighbours(z, x, y, source), peek);
  return { ...found, block: buildBlock(tileOf(z, x, y).h, N, pn, found.src, z, x, y) };
}

const plane = (x: number, y: number, pn = 3) =>
  Float32Array.from({ length: (N + 1 + 2 * pn) ** 2 }, (_, i) => {
    const W = N + 1 + 2 * pn;
    return 1000 + 3 * (N * x + (i % W) - pn) + 5 * (N * y + Math.floor(i / W) - pn);
  });

test('joins neighbours of its own level and coarser ones into one ground', () => {
  const around = ['4/5/4', '4/6/4', '4/7/4', '4/5/5', '4/7/5', '4/5/6', '4/6/6', '4/7/6'];
  const own = blockAt([4, 6, 5], 4, around);
  expect(own.sig).toBe('S,S,S,S,S,S,S,S');
  expect(own.prov).toBe(false);
  expect(own.block).toEqual(plane(6, 5));

  const coarse = blockAt([4, 6, 5], 3, ['3/2/2', '3/3/2', '3/2/3', '3/3/3']);
  expect(coarse.sig).toBe('C1,C1,C1,C1,C1,C1,C1,C1');
  expect(coarse.block).toEqual(plane(6, 5));
});

test('says which neighbours are missing, and leaves their ground open', () => {
  const { sig, prov, block } = blockAt([4, 6, 0], 4, ['4/7/0', '2/1/0']);
  expect(sig).toBe('-,-,S,p2,p2,p2,p2,-');
  expect(prov).toBe(true);
  expect(block.subarray(0, 15).every(Number.isNaN)).toBe(true);

  const alone = blockAt([4, 0, 3], 4, ['4/15/3']);
  expect(alone.sig).toBe('?,?,?,?,?,?,S,?');
  expect(alone.block[4 * 15]).toBe(tileOf(4, 15, 3).h[N + 1 + N - 3]);
});

test('neighbours agree on the spacing of the row that they share', () => {
  const [z, y, latC] = [14, 5788, 47];
  const north = rowScale(z, y, 128, 6, latC);
  const south = rowScale(z, y + 1, 128, 6, latC);
  expect(north[6 + 128]).toBe(south[6]);
  expect(north[70]).toBeCloseTo(1, 1);
  const { dx, dz } = baseSpacing([0, 0, 1668, 1670], 128, z, y, latC);
  expect(dx).toBeCloseTo(13.03, 2);
  expect(dz).toBeCloseTo(13.03, 0);
});

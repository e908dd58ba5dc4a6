import { expect, test } from 'vitest';
import { key, SAMPLES, SEG, sourceResM } from '../../geo/mercator.ts';
import { applySlopeGain, slopeGainM, slopeSpan } from '../../shading/slope.ts';
import { joinTiles, tileTexture } from '../heights/beyond-edges.ts';
import { DIRS } from '../heights/height-margins.ts';
import { drawnSlope } from './drawn-slope.ts';

type HeightFunction = (eastM: number, southM: number) => number;

const gridM = (z: number) => 26 * 2 ** (13 - z);
const RISE = Math.tan((28 * Math.PI) / 180);
const plane: HeightFunction = (east) => 200 + RISE * east;

/** A tilted plane with relief that the heights of a level can just tell. */
const roughAt =
  (z: number): HeightFunction =>
  (east, south) => {
    const [i, j] = [east / gridM(z), south / gridM(z)];
    return plane(east, south) + gridM(z) * (Math.sin(i / 3) * Math.cos(j / 4) + Math.sin(j / 9));
  };

/** Halves of a tile's place lie between the others: what is an edge there lies in its middle. */
function tile(z: number, x: number, y: number, heightAt: HeightFunction) {
  const texelM = gridM(z);
  const h = Float32Array.from({ length: SAMPLES ** 2 }, (_, at) =>
    heightAt(texelM * (SEG * x + (at % SAMPLES)), texelM * (SEG * y + Math.floor(at / SAMPLES))),
  );
  // The deepest levels count from their lowest ground.
  const [scale, offset] = z > 16 ? [0.01, h.reduce((a, b) => Math.min(a, b))] : [0.1, 0.1];
  const pairs = new Uint16Array(2 * h.length);
  for (const [at, metres] of h.entries()) pairs[2 * at] = Math.round((metres - offset) / scale) + 1;
  const zmax = h.reduce((a, b) => Math.max(a, b));
  const made = tileTexture({ N: SEG, pairs, scale, offset, zmax }, z, texelM);
  return { z, x, y, N: SEG, h, scale, ...made, besideZ: DIRS.map(() => -1) };
}

type Tile = ReturnType<typeof tile>;

/** In the order in which they come. */
function join(tiles: readonly Tile[]): void {
  const held = new Map<string, Tile>();
  for (const each of tiles) {
    held.set(key(each.z, each.x, each.y), each);
    joinTiles(each, held.values(), (...at) => held.get(key(...at)) ?? null);
  }
}

function slopeAt(hSrc: Tile, column: number, row: number): number {
  const texelM = gridM(hSrc.z);
  const { reach, skiReach } = slopeSpan(sourceResM(hSrc.z, texelM), texelM, texelM);
  const node = {
    hSrc,
    hRect: [0, 0, 1, 1] as const,
    srcTexelM: [texelM, texelM] as const,
    slopeReachM: reach,
    slopeSkiReachM: skiReach,
  };
  return drawnSlope(node, column / SEG, row / SEG)?.slope_deg ?? Number.NaN;
}

/** The most degrees by which slopes near the edges of a tile differ from those on unbroken ground. */
function worstAtEdges(own: Tile, heightAt: HeightFunction): number {
  const { z, x, y } = own;
  let worst = 0;
  for (const [east, south] of DIRS) {
    const unbroken = tile(z, x + east / 2, y + south / 2, heightAt);
    for (const inward of [0.01, 0.6, 3.7, 9.2]) {
      const place = (side: number, along: number) =>
        side ? (side > 0 ? SEG - inward : inward) : along;
      const [column, row] = [place(east, 50.3), place(south, 71.8)];
      const expected = slopeAt(unbroken, column - (SEG * east) / 2, row - (SEG * south) / 2);
      worst = Math.max(worst, Math.abs(slopeAt(own, column, row) - expected));
    }
  }
  return worst;
}

test.each([13, 16, 17, 18])('at level %i slopes go on across the edges of tiles', (z) => {
  const rough = roughAt(z);
  const own = tile(z, 1, 1, rough);
  const around = DIRS.map(([east, south]) => tile(z, 1 + east, 1 + south, rough));
  // Half of the neighbours come later.
  join([...around.slice(0, 4), own, ...around.slice(4)]);
  expect(worstAtEdges(own, rough)).toBeLessThan(0.1);
});

test('a coarser tile stands in for a neighbour until it comes, also where its survey lies higher', () => {
  const heightAt = roughAt(12);
  const own = tile(13, 2, 2, heightAt);
  const coarse = [0, 1].flatMap((x) =>
    [0, 1].map((y) => tile(12, x, y, (east, south) => heightAt(east, south) + 30)),
  );
  join([...coarse, own]);
  expect(worstAtEdges(own, heightAt)).toBeLessThan(1);
  const around = DIRS.map(([east, south]) => tile(13, 2 + east, 2 + south, heightAt));
  join([...coarse, own, ...around]);
  expect(worstAtEdges(own, heightAt)).toBeLessThan(0.1);
});

test('where all ground ends, a shorter reach has the gain that belongs to it', () => {
  const own = tile(13, 1, 1, plane);
  const told = [0.2, 1, 2, 3, 8].map((column) => slopeAt(own, column, 60));
  const expected = [0.5, 1, 2, 3, 120 / 26].map((texels) =>
    applySlopeGain(28, slopeGainM(30, 26 * texels)),
  );
  for (const [i, deg] of told.entries()) expect(Math.abs(deg - expected[i])).toBeLessThan(0.2);
});

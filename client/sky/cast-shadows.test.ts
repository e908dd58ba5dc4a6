/*
 * Follows cast shadows from ground tiles to the light and the hour. Made-up tiles with known
 * heights go into a mosaic, whose values and signature are compared with what the ground should
 * give; then come the choice of window and tiles, the choice between sun and moon, and the time of
 * day. The tile tests share one frame and one sloping tile, which they must leave unchanged. The
 * last test sets the site clock, which outlives it, and so has to put it back.
 */
import { expect, test } from 'vitest';
import { setSiteClock } from '../core/days/site-clock.ts';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { Frame, rectBetween } from '../geo/frame.ts';
import { tileBounds, v2lat } from '../geo/mercator.ts';
import type { CastShadowsOptions } from '../map/ports/cast-shadows.ts';
import { createCastShadows, lightOf } from './cast-shadows.ts';
import { type MosaicTile, mercMosaicHeights, mercMosaicSignature } from './shadow-mosaic.ts';
import { tilesUnder, wantWindow } from './shadow-window.ts';

const FRAME = new Frame({ lon0: 11, lat0: 47, latRef: 47 });
const CELLS = 8;

/** A tile whose height is a number of metres for each degree of latitude and longitude. */
function tile(z: number, x: number, y: number, heightM: (lon: number, lat: number) => number) {
  const { w, s, e, n } = tileBounds(z, x, y);
  const h = Float32Array.from({ length: (CELLS + 1) ** 2 }, (_, at) => {
    const [i, j] = [at % (CELLS + 1), Math.floor(at / (CELLS + 1))];
    // Rows are evenly spaced in Mercator y, not in latitude, so each row's latitude is worked out
    // from its fraction of the tile.
    return heightM(w + ((e - w) * i) / CELLS, v2lat((y + j / CELLS) / 2 ** z));
  });
  const rect = rectBetween(FRAME, w, s, e, n);
  return { z, x, y, N: CELLS, h, rect, dead: false } satisfies MosaicTile;
}

const [X, Y] = [543, 359];
const slope = tile(10, X, Y, (lon, lat) => 1000 * lon + 500 * lat);
const [west, north, width] = slope.rect;

test('the mosaic has the heights of the ground where it lies, the finer ones on top', () => {
  const N = 32;
  const w = { x0: west - 1000, z0: north + 1000, S: width / 2 };
  const heights = new Float32Array(N * N);
  mercMosaicHeights(heights, N, w, [slope], FRAME);
  let worst = 0;
  heights.forEach((metres, at) => {
    const x = w.x0 + (((at % N) + 0.5) * w.S) / N;
    const [lon, lat] = FRAME.toGeo(x, w.z0 + ((Math.floor(at / N) + 0.5) * w.S) / N);
    // The window starts 1000 m west of the tile. Cells there have no ground under them and must be
    // NaN rather than 0, which would pass for a height.
    expect(Number.isNaN(metres)).toBe(x < west);
    if (x > west) worst = Math.max(worst, Math.abs(metres - 1000 * lon - 500 * lat));
  });
  expect(worst).toBeLessThan(0.1);

  // North-west quarter, in whatever order they come; its holes show the coarser ground.
  const fine = tile(11, 2 * X, 2 * Y, () => 7);
  fine.h.fill(Number.NaN, 0, 3 * (CELLS + 1));
  mercMosaicHeights(heights, N, w, [slope, fine], FRAME);
  // Both indexes are in column 24, in rows 0 and 27. The first falls in the three blanked northern
  // rows and shows the slope, around 34,500 at this place; the second lies on the fine tile.
  expect(heights[N - 8]).toBeGreaterThan(30_000);
  expect(heights[N * (N - 4) - 8]).toBe(7);
});

test('another signature tells of ground that came, went or sharpened in the window', () => {
  const w = { x0: west, z0: north, S: width };
  const far = tile(10, X + 5, Y, () => 0);
  const fine = tile(11, 2 * X, 2 * Y, () => 0);
  // Five levels down, the tile is 1/32 as wide as the window, just one of its 32 cells, so it must
  // not alter the signature.
  const tooFine = tile(15, 32 * X, 32 * Y, () => 0);
  const dead = { ...slope, dead: true };
  const signature = (...tiles: MosaicTile[]) => mercMosaicSignature(tiles, w, 32);
  expect(signature(slope, far, tooFine)).toBe(signature(slope));
  expect(signature(fine, slope)).toBe(signature(slope, fine));
  expect(signature(dead)).toBe(signature());
  expect(new Set([signature(), signature(slope), signature(slope, fine)]).size).toBe(3);
});

test.each([12_000, 33_941, 135_764])(
  'the tiles under a window of %d m cover it, and are few',
  (S) => {
    const w = { x0: 5000, z0: -7000, S };
    const tiles = tilesUnder(w, 1024, FRAME);
    const rects = tiles.map(([z, x, y]) => {
      const { w: west, s, e, n } = tileBounds(z, x, y);
      return rectBetween(FRAME, west, s, e, n);
    });
    expect(Math.min(...rects.map(([x]) => x))).toBeLessThanOrEqual(w.x0);
    expect(Math.max(...rects.map(([, z, , depth]) => z + depth))).toBeGreaterThanOrEqual(w.z0 + S);
    // S / 1024 is one cell of the window, so a 128th of a tile's width may span less than four of
    // them: for 12,000 m, under 46.9 m.
    expect(rects[0][2] / 128).toBeLessThan((4 * S) / 1024);
    expect(tiles.length).toBeLessThanOrEqual(36);
  },
);

// Sides grow from 12,000 by factors of √2: 4810 m is just past the first step, to 16,970.6, and
// 135,764.5 is 12,000 × 2^3.5, where the last two distances both end.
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
  // A move of a fortieth of the side must leave the window exactly where it was.
  expect(wantWindow({ x: S / 40, z: -S / 40 }, distM)).toEqual({ x0, z0, S });
});

// toMatchObject compares just the fields listed, so a row without a caster or a strength leaves it
// open.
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

test('a day ahead stands at ten until somebody sets an hour, any other at the present time', () => {
  const clock = fakeRuntime(Date.UTC(2027, 0, 20, 21)); // 22:00 in Vienna
  const hoursOn = (date: string, time?: number) => {
    const options: Partial<CastShadowsOptions> = { clock, date: () => date, poke() {}, time };
    const shadows = createCastShadows(options as CastShadowsOptions);
    const before = shadows.minutes() / 60;
    shadows.setTime(15 * 60);
    return [before, shadows.minutes() / 60];
  };
  // The arrow keeps map's second argument out: passed directly, hoursOn would take the index as
  // its time.
  expect(['2027-01-19', '2027-01-20', '2027-01-21'].map((date) => hoursOn(date))).toEqual([
    [22, 15],
    [22, 15],
    [10, 15],
  ]);
  expect(hoursOn('2027-01-21', 13 * 60)).toEqual([13, 15]);
});

test('the sun stands at the true hour, also on a device whose clock is wrong', () => {
  const noonMs = Date.UTC(2027, 0, 20, 11);
  const clock = fakeRuntime(noonMs - 3 * 3_600_000);
  // The device runs three hours slow. Without this pairing of its time with the true one, the
  // result would be 9:00 instead of 12:00.
  setSiteClock([clock.nowMs(), clock.nowMs()], [noonMs, noonMs]);
  const options: Partial<CastShadowsOptions> = { clock, date: () => null };
  expect(createCastShadows(options as CastShadowsOptions).minutes()).toBe(12 * 60);
  // Equal pairs take the three-hour correction out again, so that it does not reach later users of
  // the clock.
  setSiteClock([0, 0], [0, 0]);
});

import type { Texture } from 'three';
import { expect, test } from 'vitest';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { LAYER_AVALANCHE } from '../../ground/shader/layer-codes.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { fadeRange, LUT_ROWS } from '../../shading/avy-far.ts';
import { FarPainting, type FarPaintingParts } from './far-painting.ts';
import { packFar } from './far-raster.ts';
import { buildLut, LEVEL_RGB, NO_BULLETIN } from './far-table.ts';
import { FarTexture } from './far-texture.ts';
import { rasterRegions } from './region-raster.ts';

const square = (id: string, w: number, s: number, e: number, n: number) => ({
  id,
  geometry: {
    type: 'Polygon' as const,
    coordinates: [
      [
        [w, s],
        [e, s],
        [e, n],
        [w, n],
        [w, s],
      ],
    ],
  },
});

test('each texel has the region that holds its middle, and holes are open', () => {
  const ring = square('ring', 1, 0, 4, 3);
  ring.geometry.coordinates.push([
    [2, 1],
    [3, 1],
    [3, 2],
    [2, 2],
    [2, 1],
  ]);
  const { regs } = indexRegions({ features: [ring, square('over', 3.4, 0, 6, 1)] });
  const { idx, w, h } = rasterRegions(regs, [0, 0, 6, 3], 1);
  expect([w, h]).toEqual([6, 3]);
  expect([...idx]).toEqual([0, 1, 1, 1, 0, 0, 0, 1, 0, 1, 0, 0, 0, 1, 1, 1, 2, 2]);
});

test('is thinned out until it fits the device, but keeps a column for each region', () => {
  const idx = Uint16Array.from({ length: 40 * 10 }, (_, i) => (i % 40) + 300);
  const raster = packFar({ idx, w: 40, h: 10 }, 12, 16);
  expect(raster).toMatchObject({ rasW: 10, rasH: 3, w: 13, h: 3 + LUT_ROWS, nCols: 13 });
  const texel = raster.data.subarray((2 * 13 + 3) * 4);
  expect(texel[0] + 256 * texel[1]).toBe(314);
  const painted = new FarTexture(raster);
  expect([painted.numberAt(0.35, 0.9), painted.numberAt(1, 0.5)]).toEqual([314, 0]);
});

test('colours each region by its bulletin and height', () => {
  const bands = [
    { period: 'all_day', lvl: 3, lo: 2010 },
    { period: 'all_day', lvl: 2, hi: 2010 },
  ] as const;
  const { rgba, w } = buildLut(
    3,
    (k) => [{ max: 3, danger: bands, problems: [] }, { max: 4, danger: [], problems: [] }, null][k],
  );
  const at = (region: number, heightM: number) => {
    const from = (Math.floor(heightM / 20) * w + region) * 4;
    return [...rgba.subarray(from, from + 4)];
  };
  // Outside of all regions.
  expect(at(0, 1000)).toEqual([...NO_BULLETIN]);
  expect([at(1, 1999), at(1, 2000)]).toEqual([
    [...LEVEL_RGB[2], 255],
    [...LEVEL_RGB[3], 255],
  ]);
  expect(at(2, 3000)).toEqual([...LEVEL_RGB[4], 255]);
  expect(at(3, 3000)).toEqual([...NO_BULLETIN]);
});

/** A texture of 2000 x 400 texels, and a device that takes its news as the renderer sends them. */
function sentTexture() {
  const idx = new Uint16Array(2000 * 400).fill(1);
  const raster = packFar({ idx, w: 2000, h: 400 }, 1);
  const painted = new FarTexture(raster);
  const device = { held: new Uint8Array(raster.data.length), sentBytes: [] as number[] };
  const send = (texture: Texture) => {
    const all = [{ start: 0, count: raster.data.length }];
    const parts = texture.updateRanges.length ? texture.updateRanges : all;
    for (const { start, count } of parts) {
      device.held.set(raster.data.subarray(start, start + count), start);
    }
    device.sentBytes.push(parts.reduce((sum, { count }) => sum + count, 0));
    texture.clearUpdateRanges();
    texture.onUpdate?.(texture);
  };
  const restore = () => {
    device.held.fill(0);
    painted.resetGL();
  };
  return { painted, raster, device, send, restore };
}

test('goes to the device in pieces, and after that only with its new colours', async () => {
  const { painted, device, send } = sentTexture();
  await painted.send(async (piece) => send(piece()));
  expect(device.sentBytes.reduce((sum, bytes) => sum + bytes)).toBe(4 * 2000 * (400 + LUT_ROWS));
  expect(Math.max(...device.sentBytes)).toBeLessThan(1.1e6);
  device.sentBytes = [];
  painted.setLut(buildLut(1, () => null));
  send(painted.tex);
  expect(device.sentBytes).toEqual([4 * 2 * LUT_ROWS]);
});

test.each([
  ['before its new colours were sent', 'colours'],
  ['between two of its pieces', 'pieces'],
])('is whole again when the graphics context was lost %s', async (_, when) => {
  const { painted, raster, device, send, restore } = sentTexture();
  let pieces = 0;
  await painted.send(async (piece) => {
    if (when === 'pieces' && ++pieces === 3) restore();
    send(piece());
  });
  if (when === 'colours') {
    painted.setLut(buildLut(1, () => null));
    restore();
    painted.setLut(buildLut(1, () => ({ max: 3, danger: [], problems: [] })));
    send(painted.tex);
  }
  expect(Buffer.compare(device.held, raster.data)).toBe(0);
});

test('is painted anew for another day, not for other news, and only on show', async () => {
  const raster = packFar({ idx: Uint16Array.of(1), w: 1, h: 1 }, 1);
  const dayOf = (level: number, earlier = level) => ({
    coverage: { AT: { status: 'ok' } },
    regions: { 'AT-1': 0 },
    bulletins: [
      { src: 'AT', max: level, danger: { earlier: [{ lvl: earlier }], later: [{ lvl: level }] } },
    ],
  });
  const days = { daily: dayOf(2), sides: { advice: null }, periodShown: 'morning' };
  let sent = 0;
  let hasLeft = () => {};
  const far = new FarPainting({
    layer: { ids: [null, 'AT-1'], days, treelineOf: () => 1900, farRaster: async () => raster },
    maxW: 16,
    upload: async () => {},
    after: (_ms: number, callback: () => void) => {
      hasLeft = callback;
      return () => {};
    },
    onChange: () => sent++,
  } as unknown as FarPaintingParts);
  const colour = () => [...raster.data.subarray(4 * (raster.rasH * raster.w + 1)).subarray(0, 3)];
  far.show(true);
  await Promise.resolve();
  expect([sent, colour()]).toEqual([1, LEVEL_RGB[2]]);
  far.repaint();
  expect(sent).toBe(1);
  days.daily = dayOf(4, 1);
  far.repaint();
  expect([sent, colour()]).toEqual([2, LEVEL_RGB[1]]);
  days.periodShown = 'afternoon';
  far.repaint();
  expect([sent, colour()]).toEqual([3, LEVEL_RGB[4]]);
  far.show(false);
  hasLeft();
  days.daily = dayOf(3);
  far.repaint();
  expect([sent, colour()]).toEqual([3, LEVEL_RGB[4]]);
  far.show(true);
  expect([sent, colour()]).toEqual([4, LEVEL_RGB[3]]);
});

test('is told to be unknown until it is known where the regions lie', () => {
  const far = new FarPainting({
    layer: { ids: null, farRaster: () => new Promise(() => {}) },
    onChange() {},
  } as unknown as FarPaintingParts);
  const shared = sharedUniforms();
  far.bind(shared, new Frame(REGIONS.alps.frame));
  far.show(true);
  const { data, width } = shared.avyFar.value.image as { data: Uint8Array; width: number };
  const column = 4 * (shared.avyFarDim.value.y * width + 1);
  expect([...data.subarray(column, column + 4)]).toEqual(NO_BULLETIN);
});

test('takes over where the computed slopes end, and not yet right below the camera', () => {
  const belowM = 12_000;
  const range = fadeRange([
    { d: belowM, size: 2400 },
    { d: 12_800, size: 2400 },
  ]);
  expect(range.end).toBeCloseTo(13_640);
  expect(range.start).toBeGreaterThan(belowM);
  expect(fadeRange([])).toEqual({ start: 0, end: 1 });
});

test('stays until its cover has left, however long that waits for the new one', async () => {
  const clock = fakeRuntime();
  const shared = sharedUniforms();
  const far = new FarPainting({
    layer: { ids: null, farRaster: async () => null },
    after: clock.after,
    onChange() {},
  } as unknown as FarPaintingParts);
  far.bind(shared, new Frame(REGIONS.alps.frame));
  far.show(true);
  shared.prevMode.value = LAYER_AVALANCHE;
  shared.prevMix.value = 1;
  far.show(false);
  await clock.advance(5000);
  expect(shared.avyFarK.value.x).toBe(1);
  shared.prevMix.value = 0;
  await clock.advance(500);
  expect(shared.avyFarK.value.x).toBe(0);
});

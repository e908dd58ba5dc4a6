import { expect, test, vi } from 'vitest';
import { AvyIdleExtender, PHONE_IDLE_MAX_BYTES } from '../../../avalanche/idle/extender.ts';
import { fakeRuntime } from '../../../core/fake-runtime.ts';
import { LRU } from '../../../core/net/lru.ts';
import { cellId } from '../../../geo/frame.ts';
import { type AvyLayer, type AvyTerrainEntry, NO_AVY_LAYER } from '../../../ground/avy-layer.ts';
import { rg8NearestTexture } from '../../../ground/data-textures.ts';
import { LAYER_AVALANCHE, LAYER_SNOW } from '../../../ground/shader/layer-codes.ts';
import { levelTile, snowyAlps } from '../../fake-scene.ts';
import type { MercNode } from '../../node/node.ts';
import { MercCoverage } from '../../release/merc-coverage.ts';
import type { MercScene } from '../../scene.ts';

vi.setConfig({ testTimeout: 30_000 });

const CELLS = Array.from({ length: 100 }, (_, at) =>
  cellId(105 + (at % 10), 465 + Math.floor(at / 10)),
);

/** Heights down to level 14 in all of it. */
const FINE = {
  cov: new MercCoverage({
    regions: { alps: [10.2, 46.3, 11.8, 47.6] },
    coverage: { z: 14, fine_maxz: 14, tiles: [] },
  }),
};

/** Answers each question with a small raster of its own, a while later. */
function fakeLayer(after: (ms: number, run: () => void) => unknown) {
  const asked: { key: string; pn: number; neighbours: number }[] = [];
  const later = <Value>(value: Value) =>
    new Promise<Value>((resolve) => after(120, () => resolve(value)));
  const entry = <Parts extends { tex: { dispose(): void } }>(parts: Parts) => {
    const made = { ...parts, dead: false, dispose: () => void (made.dead = true) };
    return made;
  };
  const layer: AvyLayer = {
    ...NO_AVY_LAYER,
    ids: [null, 'AT-07-01'],
    ter: new LRU<AvyTerrainEntry>(140),
    reg: new LRU(160),
    supports: () => true,
    at: () => ({ region: 'AT-07-01' }),
    terrain: (key, tier, _heights, _rect, alive, margin) => {
      const block = margin?.block(6) ?? new Uint16Array();
      asked.push({ key, pn: 6, neighbours: block.filter((height) => height > 0).length });
      const u8 = new Uint8Array(129 * 129 * 2).fill(133);
      const tex = rg8NearestTexture(u8, 129, 129);
      const size = { w: 129, h: 129, n: 129, fn: 0, fineY: -1 };
      const made = entry({ tex, u8, ...size, coarse: tier === 'fine' });
      return later(made).then((raster) => (alive() ? raster : null));
    },
    region: (_cell, _edges, alive) => {
      const u8 = new Uint8Array(181 * 181 * 4).fill(1);
      return later({ u8, n: 181 }).then((raster) => (alive() ? raster : null));
    },
  };
  return { layer, asked };
}

/** Joins coarse terrain too, at once. */
function idleLayer(after: Parameters<typeof fakeLayer>[0]): AvyLayer {
  const raster = (n: number) => ({ ter: new Uint8Array(2 * n * n), any: true });
  return {
    ...fakeLayer(after).layer,
    terrainRaw: async () => raster(129),
    assembleTerrain: async (_tiles: unknown, _m: number, n: number) => raster(n),
  } as unknown as AvyLayer;
}

const drawnWith = (merc: MercScene) => {
  const seen = [...merc.nodes.values()].filter(({ mesh, z }) => mesh.visible && z >= 13);
  return { seen: seen.length, on: seen.filter(({ mat }) => mat.uniforms.hasAvy.value > 0).length };
};

test('near ground wears the layer, never blinks while the camera moves, and keeps nothing once it is off', async () => {
  const { merc, cells, place, drawFrame, runtime } = snowyAlps(FINE);
  const { layer, asked } = fakeLayer(runtime.after);
  cells.setAvalanche(layer);
  cells.shared.layerMode.value = LAYER_AVALANCHE;
  for (const cell of CELLS) void cells.tile(cell).setAvalanche(true);
  place(11, 46.9, 4000);
  for (let frame = 0; frame < 60; frame++) await drawFrame();
  const first = drawnWith(merc);
  expect(first.seen).toBeGreaterThan(10);
  expect(first.on).toBe(first.seen);
  // In the end each tile was computed with all of its neighbours' ground around it.
  const last = new Map(asked.map(({ key, neighbours }) => [key.split('|')[0], neighbours]));
  expect(Math.max(...last.values())).toBe(141 * 141);

  // Only ground that was not in view before may start without it.
  const blinks: string[] = [];
  const silent: string[] = [];
  let before = new Set<string>();
  for (let frame = 0; frame < 80; frame++) {
    place(11 + 0.0008 * frame, 46.9 + 0.0004 * frame, 4000 + 60 * Math.abs(40 - frame));
    await drawFrame();
    const visible = [...merc.nodes.values()].filter(({ mesh }) => mesh.visible);
    const isOn = ({ mat }: MercNode) => mat.uniforms.hasAvy.value > 0;
    for (const node of visible) {
      if (!isOn(node) && node.picAncestors.some((place) => before.has(place)))
        blinks.push(node.key);
      const [x, z, width, depth] = node.rect;
      if (isOn(node) && !merc.avalancheAt(x + width / 2, z + depth / 2)) silent.push(node.key);
    }
    before = new Set(visible.filter(isOn).map(({ key }) => key));
  }
  expect(blinks).toEqual([]);
  // Whatever has its colours can be asked for its class.
  expect(silent).toEqual([]);

  const { layerMode, prevMode, prevMix } = cells.shared;
  [layerMode.value, prevMode.value, prevMix.value] = [LAYER_SNOW, LAYER_AVALANCHE, 1];
  for (const cell of CELLS) void cells.tile(cell).setAvalanche(false);
  for (let frame = 0; frame < 4; frame++) await drawFrame();
  expect(drawnWith(merc).on).toBeGreaterThan(first.seen / 2);
  prevMix.value = 0;
  for (let frame = 0; frame < 4; frame++) await drawFrame();
  expect([drawnWith(merc).on, merc.avyIdleBytes()]).toEqual([0, 0]);
  merc.dispose();
  expect(runtime.waiting()).toBe(0);
});

test('on a dead link, ground that comes into view has waited for its slopes as long as what lay there', async () => {
  const { merc, cells, place, drawFrame, runtime } = snowyAlps(FINE);
  cells.setAvalanche({ ...fakeLayer(runtime.after).layer, terrain: () => new Promise(() => {}) });
  cells.shared.layerMode.value = LAYER_AVALANCHE;
  for (const cell of CELLS) void cells.tile(cell).setAvalanche(true);
  const lookAt = async (lon: number) => {
    place(lon, 46.9, 4000);
    for (let frame = 0; frame < 60; frame++) await drawFrame();
    const seen = [...merc.nodes.values()].filter(({ mesh, z }) => mesh.visible && z >= 13);
    return new Set(seen.map(({ mat }) => mat.uniforms.avyT0.value));
  };
  const since = await lookAt(11);
  expect(since.size).toBe(1);
  expect(await lookAt(11.03)).toEqual(since);
  merc.dispose();
});

test('who switches the layer off and on again gets it back everywhere, also on a slow device', async () => {
  let [glances, slowMs] = [0, 0];
  const runtime = fakeRuntime();
  const { merc, cells, place, drawFrame } = snowyAlps({
    ...FINE,
    // Time goes by while nodes are looked at, so that a frame ends before the last of them.
    clock: { ...runtime, ticksMs: () => runtime.ticksMs() + slowMs * glances++ },
    upload: async (_texture, alive) => alive(),
  });
  const draw = async (frames: number) => {
    for (let frame = 0; frame < frames; frame++) {
      await drawFrame();
      await runtime.advance(50);
    }
  };
  const { layerMode } = cells.shared;
  cells.setAvalanche(fakeLayer(runtime.after).layer);
  layerMode.value = LAYER_AVALANCHE;
  for (const cell of CELLS) void cells.tile(cell).setAvalanche(true);
  place(11, 46.9, 4000);
  await draw(60);
  slowMs = 0.6;
  layerMode.value = LAYER_SNOW;
  await draw(1);
  layerMode.value = LAYER_AVALANCHE;
  await draw(60);
  const { seen, on } = drawnWith(merc);
  expect(on).toBe(seen);
  merc.dispose();
});

test('a spot is told by the terrain around it, also from afar, unless finer ground is drawn', async () => {
  const { merc, cells, place, drawFrame, runtime } = snowyAlps(FINE);
  const size = { w: 2, n: 2, fn: 0, fineY: -1 };
  const spot = { u8: new Uint8Array(8), ...size, coarse: false, u: 0.2, v: 0.7, heightM: 2345 };
  const at: AvyLayer['at'] = (terrain, _region, u, v, _cu, _cv, heightM) => ({
    region: terrain === spot && u === 0.2 && v === 0.7 && heightM === 2345 ? 'spot' : 'drawn',
  });
  cells.setAvalanche({ ...fakeLayer(runtime.after).layer, at });
  cells.shared.layerMode.value = LAYER_AVALANCHE;
  for (const cell of CELLS) void cells.tile(cell).setAvalanche(true);
  place(11, 46.9, 4000);
  for (let frame = 0; frame < 60; frame++) await drawFrame();
  const told = [12, 13, 14].map((level) => {
    const seen = [...merc.nodes.values()].filter(({ mesh, z }) => mesh.visible && z === level);
    const places = seen.map(({ rect: [x, z, width, depth] }) => [x + width / 4, z + depth / 4]);
    return new Set(places.map(([x, z]) => merc.avalancheAt(x, z, spot)?.region));
  });
  expect(told).toEqual([new Set(['spot']), new Set(['spot']), new Set(['drawn'])]);
  merc.dispose();
});

test('offers idle work from the cells out to coarse nodes, and none while the layer is off', async () => {
  let isCut = false;
  const { merc, cells, place, drawFrame, runtime } = snowyAlps({
    ...FINE,
    readRaster: async () => ({ ...levelTile(1500), ...(isCut && { w: 65 }) }),
  });
  cells.setAvalanche(fakeLayer(runtime.after).layer);
  for (const cell of CELLS) cells.tile(cell);
  place(11, 46.9, 2500);
  for (let frame = 0; frame < 30; frame++) await drawFrame();
  expect(merc.collectAvyIdleCandidates()).toEqual([]);
  cells.shared.layerMode.value = LAYER_AVALANCHE;
  const kinds = merc.collectAvyIdleCandidates().map(({ key }) => key.split(':')[0]);
  expect(new Set(kinds)).toEqual(new Set(['reg', 'ter', 'z13']));
  const keys = () => new Set(merc.collectAvyIdleCandidates().map(({ key }) => key));
  expect(keys().size).toBe(kinds.length);

  // A file that is refused would be refused again.
  isCut = true;
  const refused = merc.collectAvyIdleCandidates().findLast(({ key }) => key.startsWith('z13:'));
  expect(await refused?.run(() => true)).toBe(true);
  expect(keys()).not.toContain(refused?.key);
  merc.dispose();
});

test('idle work comes to an end, though a phone cannot hold all ground in view', async () => {
  const { merc, cells, place, drawFrame, runtime } = snowyAlps({ ...FINE, phone: true });
  cells.setAvalanche(idleLayer(runtime.after));
  cells.shared.layerMode.value = LAYER_AVALANCHE;
  place(11, 46.9, 30_000);
  for (let frame = 0; frame < 30; frame++) await drawFrame();
  const next = () =>
    merc
      .collectAvyIdleCandidates({ minZ: 10 })
      .filter(({ key }) => /^(z13|idle):/.test(key))
      .sort((a, b) => Number(b.inView) - Number(a.inView) || Number(a.dist) - Number(b.dist))[0];
  /** A few more than there are tiles and nodes. */
  const MOST_JOBS = 1500;
  let jobs = 0;
  for (let job = next(); job && jobs < MOST_JOBS; job = next()) {
    const running = job.run(() => true);
    await runtime.advance(100);
    await running;
    jobs++;
  }
  expect(jobs).toBeGreaterThan(128);
  expect(jobs).toBeLessThan(MOST_JOBS);
  merc.dispose();
});

test('whoever turns around on a phone has the slopes far off computed there too', async () => {
  const { merc, cells, place, drawFrame, runtime } = snowyAlps({ ...FINE, phone: true });
  cells.setAvalanche(idleLayer(runtime.after));
  cells.shared.layerMode.value = LAYER_AVALANCHE;
  const extender = new AvyIdleExtender({
    maxBytes: PHONE_IDLE_MAX_BYTES,
    now: runtime.nowMs,
    scheduleIdle: (step) => runtime.after(0, () => step({})),
    cancelIdle: (cancel) => (cancel as () => void)(),
    setTimeoutFn: (callback, ms) => runtime.after(ms, callback),
    clearTimeoutFn: (cancel) => (cancel as () => void)(),
    usedBytes: () => merc.avyIdleBytes(),
    collectCandidates: () => merc.collectAvyIdleCandidates(),
  });
  const left: number[] = [];
  for (const azimuth of [0, 60, 120, 180, 240, 300]) {
    place(11, 46.9, 4000, azimuth);
    extender.onCameraMove();
    for (let frame = 0; frame < 300; frame++) {
      await drawFrame();
      extender.kick();
    }
    const seen = merc.collectAvyIdleCandidates().filter(({ inView }) => inView);
    left.push(seen.filter(({ key }) => /^(z13|idle):/.test(key)).length);
  }
  expect(left).toEqual([0, 0, 0, 0, 0, 0]);
  expect(extender.stats().completed).toBeGreaterThan(500);
  merc.dispose();
});

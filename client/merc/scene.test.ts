import type { Texture } from 'three';
import { expect, test } from 'vitest';
import type { NqDecodeResult } from '../core/raster/nq1.ts';
import { Frame } from '../geo/frame.ts';
import { nid, SAMPLES } from '../geo/mercator.ts';
import { REGIONS } from '../geo/regions.ts';
import { coarseNeighbour } from './cut/select-nodes.ts';
import { levelAlps, levelTile } from './fake-scene.ts';
import type { MercNode } from './node/node.ts';
import type { MercSceneOptions } from './scene/state.ts';

const VIEW_H = 700;

/** Ground of one height, 0 for a tile that the server lacks, or an answer that never comes. */
type Answer = number | 'broken' | 'late';

function alpsOver(answer: (z: number) => Answer = () => 1500, options?: Partial<MercSceneOptions>) {
  const asked: string[] = [];
  const readRaster = async (url: string): Promise<NqDecodeResult> => {
    asked.push(url);
    const [z] = (/\d+\/\d+\/\d+/.exec(url)?.[0] ?? '').split('/').map(Number);
    const heightM = answer(z);
    if (heightM === 'late') return new Promise(() => {});
    if (heightM === 'broken') throw new Error('broken');
    if (!heightM) throw Object.assign(new Error('not there'), { status: 404 });
    return levelTile(heightM);
  };
  const alps = levelAlps({ readRaster, ...options });
  const { runtime, frame, camera, draw } = alps;
  const place = (lon: number, lat: number, heightM: number, azimuthDeg = 0) => {
    const [x, z] = frame.toWorld(lon, lat);
    const azimuth = (azimuthDeg * Math.PI) / 180;
    camera.position.set(x, heightM, z);
    camera.lookAt(x + Math.sin(azimuth), heightM - 0.8, z - Math.cos(azimuth));
  };
  const drawFrames = async (count: number, ms = 50) => {
    for (let i = 0; i < count; i++) {
      draw(false);
      await runtime.advance(ms);
    }
  };
  return { ...alps, place, drawFrames, asked };
}

test("an hour's flight stays within the caps, and nothing is left of it in the end", async () => {
  const textures = new Set<Texture>();
  const { merc, parent, place, drawFrames, runtime } = alpsOver(undefined, { phone: true });
  const watch = (texture: Texture) => {
    if (textures.has(texture)) return;
    textures.add(texture);
    const gone = () => {
      textures.delete(texture);
      texture.removeEventListener('dispose', gone);
    };
    texture.addEventListener('dispose', gone);
  };
  let most = { nodes: 0, heights: 0 };
  for (let second = 0; second < 3600; second += 12) {
    const way = second / 3600;
    const heightM = 3500 + 14_000 * Math.abs(Math.sin(40 * way));
    place(6 + 9 * way, 46.3 + Math.sin(9 * way), heightM, 700 * way);
    await drawFrames(2, 2000);
    for (const { hSrc } of merc.nodes.values()) watch(hSrc.tex);
    const { nodes, heights } = merc.stats();
    most = { nodes: Math.max(most.nodes, nodes), heights: Math.max(most.heights, heights) };
  }
  expect(most.nodes).toBeGreaterThan(100);
  // Nodes that leave stay for a moment beside those that take their place.
  expect(most.nodes).toBeLessThan(2 * 240);
  expect(most.heights).toBeLessThanOrEqual(320);
  expect(textures.size).toBeLessThanOrEqual(320);

  merc.dispose();
  expect([textures.size, parent.children.length]).toEqual([0, 0]);
  await runtime.advance(60_000);
  expect(runtime.waiting()).toBe(0);
});

test('the first picture needs only the ground in view, and coarse ground for all that is not there', async () => {
  const see = async (isOpening: boolean, answer?: (z: number) => Answer) => {
    const alps = alpsOver(answer);
    alps.merc.isOpening = isOpening;
    alps.place(11, 47, 9000);
    await alps.drawFrames(20);
    const zAt = (lat: number) => alps.merc.nodeAt(...alps.frame.toWorld(11, lat))?.srcZ;
    return { ...alps, levels: [zAt(47.03), zAt(46.8)] };
  };
  const [first, later] = [await see(true), await see(false)];
  expect(first.asked.length).toBeLessThan(later.asked.length / 2);
  expect(first.levels).toEqual([later.levels[0], 6]);
  for (const answer of ['late', 'broken', 0] as const) {
    const poor = await see(true, (z) => (z < 7 ? 1500 : answer));
    expect(poor.levels, String(answer)).toEqual([6, 6]);
  }

  first.merc.isOpening = false;
  await first.drawFrames(20);
  expect(new Set(first.merc.nodes.keys())).toEqual(new Set(later.merc.nodes.keys()));
});

test('a resting camera gets its ground although tiles were missing or broken at first', async () => {
  let isWell = false;
  const { merc, place, drawFrames } = alpsOver((z) => (isWell || z < 8 ? 1500 : 'broken'));
  place(11, 47, 6000);
  await drawFrames(40);
  const finest = () => Math.max(...[...merc.nodes.values()].map(({ srcZ }) => srcZ));
  expect(finest()).toBe(7);
  isWell = true;
  await drawFrames(40, 500);
  expect(finest()).toBeGreaterThan(10);
});

test('without a network it seldom asks for missing ground, and at once when there is one again', async () => {
  let isOffline = true;
  const { merc, place, drawFrames, asked } = alpsOver(
    (z) => (isOffline && z > 7 ? 'broken' : 1500),
    { isOffline: () => isOffline },
  );
  place(11, 47, 6000);
  await drawFrames(40);
  const before = asked.length;
  await drawFrames(40, 1000);
  expect(asked.length).toBe(before);
  isOffline = false;
  merc.askAgain();
  await drawFrames(40);
  expect(Math.max(...[...merc.nodes.values()].map(({ srcZ }) => srcZ))).toBeGreaterThan(10);
});

test.each<[string, Answer, unknown]>([
  ['broken', 'broken', new Error('broken')],
  ['missing', 0, expect.objectContaining({ status: 404 })],
])(
  'with all its ground %s, the view tells so once, and has it soon after it is there',
  async (_, answer, failure) => {
    let isWell = false;
    const told: unknown[] = [];
    const { merc, place, drawFrames } = alpsOver(() => (isWell ? 1500 : answer), {
      onGround: (reason) => told.push(reason),
    });
    const hasGround = () => [...merc.nodes.values()].some(({ mesh }) => mesh.visible);
    const toldOnce = async () => {
      await drawFrames(16, 4000);
      expect([told, hasGround()]).toEqual([[failure], false]);
      isWell = true;
      await drawFrames(4, 4000);
      expect([told, hasGround()]).toEqual([[failure, null], true]);
    };
    place(6, 47, 6000);
    await toldOnce();

    // So far away that nothing coarser is there either.
    told.length = 0;
    isWell = false;
    place(15, 47, 6000);
    await toldOnce();
  },
);

test('where the release lacks its finer ground, the coarser one is no loss', async () => {
  const told: unknown[] = [];
  const { merc, place, drawFrames } = alpsOver((z) => (z > 7 ? 0 : 1500), {
    onGround: (failure) => told.push(failure),
  });
  place(11, 47, 6000);
  await drawFrames(40, 500);
  expect([told, merc.nodes.size > 0]).toEqual([[], true]);
});

test('a frame in which nothing moved plans nothing', async () => {
  const { merc, place, drawFrames } = alpsOver();
  place(11, 47, 6000);
  await drawFrames(60);
  const { passes } = merc.stats().phaseMs;
  await drawFrames(60);
  expect(merc.stats().phaseMs.passes).toBe(passes);
});

test('while a slow device turns the view, every third frame chooses nodes, and the last one once more', async () => {
  const { merc, place, drawFrames } = alpsOver();
  place(11, 47, 6000);
  await drawFrames(60);
  const choices = () => merc.stats().phaseMs.selections;
  const before = choices();
  for (let frame = 0; frame < 12; frame++) {
    place(11, 47, 6000, frame + 1);
    await drawFrames(1, 100);
  }
  const moving = choices();
  expect(moving - before).toBe(4);
  await drawFrames(10);
  expect(choices() - moving).toBe(1);
});

test('the destination of a flight is read ahead, behind all that the view wants', async () => {
  const { merc, camera, place, drawFrames, runtime, asked } = alpsOver();
  place(7, 46, 6000);
  await drawFrames(40);
  const before = new Set(asked);
  const there = camera.clone();
  const [x, z] = new Frame(REGIONS.alps.frame).toWorld(13, 47.2);
  there.position.set(x, 6000, z);
  there.updateMatrixWorld();
  const started = merc.preload(there, VIEW_H, 1, 150_000, false);
  expect(started).toBeGreaterThan(10);
  expect(merc.preload(there, VIEW_H, 1, 150_000, false)).toBe(0);
  await runtime.advance(100);
  const ahead = asked.filter((url) => !before.has(url));
  expect(ahead).toHaveLength(started);
  expect(merc.preOnly({ kind: 'merc-h', pre: true, z: 12, x: 1, y: 1 })).toBe(true);

  place(13, 47.2, 6000);
  camera.quaternion.copy(there.quaternion);
  await drawFrames(3);
  const asksAgain = asked.slice(before.size + started).filter((url) => ahead.includes(url));
  expect(asksAgain).toEqual([]);
});

test('a still picture plans anew at once with budgets of its own, and gives them back', async () => {
  const { merc, place, drawFrames } = alpsOver();
  place(11, 47, 4000);
  await drawFrames(60);
  const usual = merc.nodes.size;
  merc.setBudgets({ maxNodes: 60, h: 100, p: 90, f: 200 });
  await drawFrames(60);
  const few = merc.nodes.size;
  merc.setShotMode({ maxNodes: 900, hBudget: 0, heightsCap: 1800 });
  await drawFrames(80);
  expect(few).toBeLessThan(0.7 * usual);
  expect(merc.nodes.size).toBeGreaterThan(1.2 * few);
  merc.setShotMode(null);
  await drawFrames(80);
  expect(merc.nodes.size).toBeLessThan(0.7 * usual);
  expect(merc.stats().heights).toBeLessThanOrEqual(100);
});

test('a view that turns away and comes back finds its ground as it was', async () => {
  const { merc, place, drawFrames } = alpsOver();
  const seen = () => [...merc.nodes.values()].filter(({ mesh }) => mesh.visible);
  place(11, 47, 4000);
  await drawFrames(60);
  const before = seen();
  place(11, 47, 4000, 120);
  await drawFrames(60);
  place(11, 47, 4000);
  await drawFrames(1);
  expect(seen()).toEqual(before);
});

test('nodes are joined to coarser ones, and on their way to a coarser surface to those that remain', async () => {
  const { merc, place, drawFrames } = alpsOver();
  /** Of all edges between two such nodes, whether they draw the same heights there. */
  const joinsWhere = (isSeam: (node: MercNode, other: MercNode) => boolean) => {
    const nodes = [...merc.nodes.values()];
    const index = new Map(nodes.map((node) => [nid(node.z, node.x, node.y), node]));
    const joins = nodes.flatMap((node) =>
      [0, 1, 2, 3].flatMap((edge) => {
        const other = coarseNeighbour(index, node, edge);
        return other && isSeam(node, other) ? [(node.edgeFlags >> edge) & 1] : [];
      }),
    );
    return new Set(joins);
  };
  place(11, 47, 3000);
  await drawFrames(60);
  expect(joinsWhere((node, other) => other.z < node.z)).toEqual(new Set([1]));
  place(11, 47, 12_000);
  await drawFrames(3, 30);
  const isParting = (node: MercNode, other: MercNode) =>
    other.z === node.z && other.pSrc !== node.pSrc;
  expect(joinsWhere(isParting)).toEqual(new Set([1]));
});

test('what was read ahead too late to be kept is read again when it is asked for again', async () => {
  let decode = () => {};
  const turn = new Promise<void>((done) => {
    decode = done;
  });
  const { merc, camera, place, runtime } = alpsOver(undefined, {
    prepare: async (task, alive) => {
      await turn;
      return alive() ? task() : false;
    },
  });
  place(11, 47, 6000);
  const ask = () => merc.preload(camera, VIEW_H, 1, 150_000, false);
  const started = ask();
  await runtime.advance(3000);
  decode();
  await runtime.advance(10);
  expect([started > 10, ask()]).toEqual([true, started]);
});

test('whoever lies on the ground hears where it has changed', async () => {
  const rough = levelTile(1500);
  const [heights] = rough.frames;
  for (let i = 0; i < heights.length; i++) heights[i] += 200 * Math.sin(i / 3) + 200;
  const { merc, place, drawFrames, frame } = alpsOver(undefined, { readRaster: async () => rough });
  place(11, 46.9, 5000);
  await drawFrames(60, 50);
  const places = Array.from({ length: 400 }, (_, i) =>
    frame.toWorld(10.9 + (i % 20) / 100, 46.9 + Math.floor(i / 20) / 100),
  );
  const look = () => places.map(([x, z]) => merc.heightAt(x, z));
  const unheard: number[] = [];
  let [spared, changed] = [0, 0];
  for (let step = 1; step <= 20; step++) {
    const [before, revision] = [look(), merc.surfaceRevision];
    place(11 + step / 200, 46.9, 5000);
    await drawFrames(3, 50);
    const after = look();
    for (const [i, [x, z]] of places.entries()) {
      const isHeard = merc.movedAt(x, z) > revision;
      if (!isHeard) spared++;
      if (after[i] === before[i]) continue;
      changed++;
      if (!isHeard) unheard.push(i);
    }
  }
  expect(unheard).toEqual([]);
  expect(changed).toBeGreaterThan(100);
  expect(spared).toBeGreaterThan(places.length);
});

test('a pass that rests between its steps makes no holes, whatever comes and goes meanwhile', async () => {
  let landings = 0;
  const upload: MercSceneOptions['upload'] = (_, isWanted) =>
    new Promise((done) => runtime.after((landings++ * 37) % 90, () => done(isWanted())));
  const { merc, camera, frame, place, runtime } = alpsOver(undefined, { heightsCap: 30, upload });
  const places = Array.from({ length: 200 }, (_, i) =>
    frame.toWorld(9.8 + (i % 20) / 10, 46.2 + Math.floor(i / 20) / 12),
  );
  const isGround = (at: readonly [number, number]) => Number.isFinite(merc.heightAt(...at));
  let holes = 0;
  for (let pass = 0; pass < 100; pass++) {
    place(10 + pass / 100, 46.6, 5000 + 3000 * Math.sin(pass), 20 * pass);
    merc.tick(runtime.ticksMs());
    const ground = places.filter(isGround);
    const steps = merc.updating(camera, VIEW_H, 1, 150_000, false);
    for (let isDone = false; !isDone; await runtime.advance(1)) {
      isDone = steps.next().done === true;
      if (!isDone) expect(merc.dirty).toBe(true); // what it lacks is still to be asked for
      holes += ground.filter((at) => !isGround(at)).length;
    }
  }
  expect(landings).toBeGreaterThan(300);
  expect(holes).toBe(0);
});

test('a crest is told its own height where few triangles draw it from afar', async () => {
  const ridges = levelTile(2000);
  const [heights] = ridges.frames;
  for (let i = 65; i < heights.length; i += SAMPLES) heights[i] += 6000;
  const { merc, frame, camera, lookDown, runtime } = levelAlps({
    readRaster: async () => ridges,
    heightsBudgetPx: 0, // as with the avalanche layer
  });
  lookDown(20_000, 1);
  for (let i = 0; i < 40; i++) {
    merc.tick(runtime.ticksMs());
    merc.update(camera, VIEW_H, 1, 150_000, false);
    await runtime.advance(50);
  }
  const places = Array.from({ length: 2000 }, (_, i) => frame.toWorld(11 + i / 20_000, 47));
  for (const heightAt of [merc.heightAt, merc.sightHeightAt]) {
    expect(Math.max(...places.map((place) => heightAt(...place)))).toBeGreaterThan(2580);
  }
});

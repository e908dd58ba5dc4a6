import { type Frustum, PerspectiveCamera, Scene, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { layHeights } from '../core/raster/height-sheet.ts';
import { Frame } from '../geo/frame.ts';
import { curveParams, globeKDist } from '../geo/globe-bend.ts';
import { worldRect } from '../geo/overview-geo.ts';
import type { GeoBox } from '../geo/rectangles.ts';
import { REGIONS } from '../geo/regions.ts';
import { CellStore } from '../ground/cells/cell-store.ts';
import { MESH_UNIFORMS, makeUniforms } from '../ground/shader/terrain-uniforms.ts';
import { frustumOf } from '../merc/cut/screen-size.ts';
import { MercCoverage } from '../merc/release/merc-coverage.ts';
import { RangeImage } from './overview-image.ts';
import {
  OverviewRelief,
  type OverviewTerrainOptions,
  type ReliefReads,
} from './overview-terrain.ts';

const frame = new Frame(REGIONS.alps.frame);
const clock = { after: () => () => {}, ticksMs: () => 0 };
function makeStore(fadeMs = 0, frameOfStore = frame) {
  const reads = { raster: vi.fn(), text: vi.fn(), json: vi.fn(), greyPicture: vi.fn() };
  return new CellStore(frameOfStore, { root: '', index: null }, { reads, clock, fadeMs });
}

const flush = () => new Promise((done) => setTimeout(done));

/** Squares of 91 x 91 codes by their files; null for one that can't be read. */
const squares =
  (codesOf: (url: string) => Uint16Array<ArrayBuffer> | null): ReliefReads['heights'] =>
  async (plan) => {
    const pairs = new Uint16Array(2 * plan.w * plan.h);
    const failed = new Map<string, string>();
    for (const file of plan.files) {
      const codes = codesOf(file.url);
      if (codes) layHeights(pairs, plan, file, { w: 91, h: 91, frames: [codes] });
      else failed.set(file.url, '500');
    }
    return { pairs, failed };
  };
const flat = squares(() => new Uint16Array(91 * 91).fill(10_000));
/** A release of the ground whose tiles lie there. */
const groundIn = (...boxes: GeoBox[]): OverviewTerrainOptions['ground'] => {
  const cov = new MercCoverage({ regions: Object.fromEntries(boxes.entries()) });
  return async () => ({ heightRoot: 'g', cov });
};
const ground = groundIn();

/** Of the Alps alone. */
function makeRelief(
  nodes: object,
  { heights = flat, ...more }: Partial<OverviewTerrainOptions & Pick<ReliefReads, 'heights'>> = {},
): OverviewRelief {
  const json = async () => ({ regions: { alps: { bbox: [-6, 41.6, 18.4, 51.2], nodes } } });
  const reads = { json, heights };
  const given = { root: 'terrain', region: 'alps' as const, ground, clock, reads, ...more };
  return new OverviewRelief(makeStore(), new Scene(), frame, given);
}

/** Straight down. */
function viewFrom(lon: number, lat: number, heightM: number, fovDeg = 80): Frustum {
  const camera = new PerspectiveCamera(fovDeg, 1, 5, 9_000_000);
  const [x, z] = frame.toWorld(lon, lat);
  camera.position.set(x, heightM, z);
  camera.lookAt(x, 0, z);
  return frustumOf(camera);
}

test('the relief is drawn from all of its nodes, and a second load reads only those that failed', async () => {
  const codes = Uint16Array.from({ length: 91 * 91 }, (_, i) => 10_000 + (i % 91) * 10);
  const node = { b: 100 };
  const index = {
    regions: {
      alps: {
        bbox: [2.4, 41.6, 18.4, 51.2],
        nodes: { E0104_N0464: node, E0024_N0464: node, nonsense: node },
      },
      pyrenees: {
        bbox: [-6.4, 40, 7.2, 46.4],
        nodes: { E0024_N0464: { ...node, v: 'x' }, E0104_N0464: node },
      },
    },
  };
  const asked: string[] = [];
  let isBroken = true;
  const heights = squares((url) => {
    asked.push(url);
    return url.includes('E0104') && isBroken ? null : codes;
  });
  const store = makeStore();
  const image = new RangeImage(store, frame, { ...options, region: 'pyrenees', own: true });
  const relief = new OverviewRelief(store, new Scene(), frame, {
    root: 'terrain',
    region: 'alps',
    also: [image],
    ground,
    clock,
    reads: { json: async () => index, heights },
  });
  const bytes = vi.fn();
  await expect(relief.load(bytes)).rejects.toThrow('500');
  expect(bytes).toHaveBeenCalledWith(200);
  isBroken = false;
  await relief.load(bytes);
  const [alps, pyrenees] = [
    'terrain/overview/alps/E0104_N0464.nq.gz',
    'terrain/overview/pyrenees/E0024_N0464.nq.gz?v=x',
  ];
  expect(asked.toSorted()).toEqual([alps, alps, pyrenees]);
  expect(relief.ready).toBe(true);

  // Heights rise by a metre every 32 arc-seconds to the east.
  const [x, z] = frame.toWorld(10.4 - 0.5 / 3600 + 10.5 * (32 / 3600), 46.8);
  expect(relief.heightAt(x, z)).toBeCloseTo(1010.5, 3);
  expect(relief.heightAt(...frame.toWorld(20, 46))).toBeNaN();
  const down = { origin: new Vector3(x, 50_000, z), direction: new Vector3(0, -2, 0) };
  expect(relief.intersect(down, 3)?.h).toBeCloseTo(1010.5, 1);
  expect(relief.intersect({ ...down, direction: new Vector3(0, 1, 0) }, 3)).toBeNull();
  const [own, other] = ['E0104_N0464', 'E0024_N0464'].map(
    (key) => relief.nodes.get(key)!.mat.uniforms,
  );
  expect([own!.ovTex, other!.ovTex]).toEqual([store.shared.ovTex, image.U.ovTex]);
  relief.dispose();
});

test('squares of relief know the heights beyond their edges, or light would fall differently on both sides', async () => {
  const nodes: Record<string, object> = { E0104_N0464: {} };
  // Heights grow by one code a column, from square to square.
  const heights = squares((url) => {
    const first = 20_000 + 90 * ['E0104', 'E0112', 'E0096'].findIndex((key) => url.includes(key));
    return Uint16Array.from({ length: 91 * 91 }, (_, i) => first + (i % 91));
  });
  const relief = makeRelief(nodes, { heights });
  const beyond = (key: string, column: number) => {
    const { hmap, hFirst } = relief.nodes.get(key)!.mat.uniforms;
    const { data, width } = hmap.value.image as { data: Uint16Array; width: number };
    return data[2 * ((hFirst.value.y + 5) * width + hFirst.value.x + column)];
  };
  await relief.load(() => {});
  expect([beyond('E0104_N0464', 91), beyond('E0104_N0464', 90)]).toEqual([0, 20_090]);
  // They come later, to the east and to the north-west.
  Object.assign(nodes, { E0112_N0464: {}, E0096_N0472: {} });
  await relief.load(() => {});
  expect([beyond('E0104_N0464', 91), beyond('E0112_N0464', -1)]).toEqual([20_091, 20_089]);
  expect([beyond('E0104_N0464', 0), beyond('E0104_N0464', -1)]).toEqual([20_000, 0]);
  relief.dispose();
});

test('a view loads the relief that it shows, and the next load all around it', async () => {
  const nodes = { E0104_N0464: {}, E0112_N0464: {}, E0136_N0464: {} };
  const relief = makeRelief(nodes);
  await relief.load(() => {}, viewFrom(11.1, 46.8, 100_000, 46));
  expect([relief.ready, ...relief.nodes.keys()]).toEqual([true, 'E0104_N0464', 'E0112_N0464']);
  await relief.load(() => {});
  expect(relief.nodes.size).toBe(3);
  relief.dispose();
});

test('an opening view is drawn from the coarsest ground first, where there is any, and then from its own', async () => {
  const nodes = { E0104_N0464: {}, E0104_N0488: {}, W0008_N0464: {} };
  const asked: string[] = [];
  const heights: ReliefReads['heights'] = async (plan) => {
    asked.push(...plan.files.map(({ url }) => url));
    const isCoarse = plan.files.some(({ url }) => url.startsWith('g/'));
    if (!isCoarse) return flat(plan, 0);
    // Tiles of level 5 rise by 100 codes a column from the west of 0 degrees, and those of level 6 are not there.
    const pairs = new Uint16Array(2 * plan.w * plan.h);
    const failed = new Map(plan.files.map(({ url }) => [url, '503']));
    if (!plan.files.some(({ url }) => url.startsWith('g/5/'))) return { pairs, failed };
    for (const { column, row } of plan.files) {
      for (let j = 0; j < 129; j++) {
        for (let i = 0; i < 129; i++) {
          pairs[2 * ((row + j) * plan.w + column + i)] = 5000 + 100 * i;
        }
      }
    }
    return { pairs, failed: new Map() };
  };
  const relief = makeRelief(nodes, { ground: groundIn([5, 43, 17, 48]), heights });
  const view = viewFrom(8, 47, 1_500_000);
  const heightsAt = () =>
    [
      [10.8, 46.8],
      [10.8, 49.2],
      [-0.4, 46.8],
    ].map(([lon, lat]) => Math.round(relief.heightAt(...frame.toWorld(lon!, lat!))));
  await relief.load(() => {}, view);
  const own = (key: string) => `terrain/overview/alps/${key}.nq.gz`;
  expect(asked.filter((url) => !url.startsWith('g/'))).toEqual([own('W0008_N0464')]);
  // 10.8 degrees are 122.88 columns. The ground's last heights go on to the north of it.
  expect(heightsAt()).toEqual([1729, 1729, 1000]);
  await relief.load(() => {}, view);
  expect(heightsAt()).toEqual([1000, 1000, 1000]);
  relief.dispose();
});

test('an opening view is drawn from its own relief when the coarse ground is silent', async () => {
  const runtime = fakeRuntime();
  const relief = makeRelief(
    { E0104_N0464: {} },
    {
      ground: groundIn([5, 43, 17, 48]),
      clock: runtime,
      heights: (plan, bytes) =>
        plan.files[0]?.url.startsWith('g/') ? new Promise(() => {}) : flat(plan, bytes),
    },
  );
  void relief.load(() => {}, viewFrom(10.8, 46.8, 1_500_000));
  await runtime.advance(4000);
  const heightM = relief.heightAt(...frame.toWorld(10.8, 46.8));
  expect([relief.ready, Math.round(heightM)]).toEqual([true, 1000]);
  relief.dispose();
});

test('nothing is left of coarse ground on the edges of relief that came before its neighbour', async () => {
  const heights: ReliefReads['heights'] = async (plan) => {
    const pairs = new Uint16Array(2 * plan.w * plan.h);
    const isCoarse = plan.files.some(({ url }) => url.startsWith('g/'));
    const side = isCoarse ? 129 : 91;
    const frames = [new Uint16Array(side * side).fill(isCoarse ? 5000 : 10_000)];
    for (const file of plan.files) layHeights(pairs, plan, file, { w: side, h: side, frames });
    return { pairs, failed: new Map() };
  };
  // The ground's coarse tiles begin at the meridian.
  const nodes = { W0008_N0464: {}, E0000_N0464: {}, E0008_N0464: {} };
  const relief = makeRelief(nodes, { ground: groundIn([5, 43, 11, 48]), heights });
  const onEdge = () => Math.round(relief.heightAt(...frame.toWorld(0.8, 46.8)));
  await relief.load(() => {}, viewFrom(1, 47, 1_500_000));
  await relief.load(() => {});
  expect(onEdge()).toBe(1000);
  relief.dispose();
});

test('a view draws the squares of relief that it shows, also on a bent map', async () => {
  const nodes = { E0104_N0464: {}, E0136_N0464: {}, W0024_N0424: {} };
  const relief = makeRelief(nodes);
  await relief.load(() => {});
  const [x, z] = frame.toWorld(10.8, 46.8);
  const seen = [200_000, 1_600_000, 4_000_000].map((dist) => {
    relief.cull(viewFrom(10.8, 46.8, dist, 46), curveParams(frame, x, z, globeKDist(dist)));
    return [...relief.nodes].filter(([, { mesh }]) => mesh.visible).map(([key]) => key);
  });
  expect(seen).toEqual([['E0104_N0464'], ['E0104_N0464', 'E0136_N0464'], Object.keys(nodes)]);
  relief.dispose();
});

const bounds: GeoBox = [10, 46, 12, 48];
const NODE = 'E0104_N0464';
/** Folders by day: what stands in their index. */
const days: Record<string, object> = {
  a: { l1: { nodes: { [NODE]: { file: 'l1' } } }, precise: { file: 'exact' } },
  b: { precise: { file: 'exact' } },
  c: {},
  shifted: { bounds: [10, 46, 12, 49] },
};
const options = {
  reads: { json: vi.fn(), bitmap: vi.fn() },
  dataRoot: 'data',
  region: 'alps' as const,
  upload: async () => true,
  clock: fakeRuntime(),
};

function makeImage(more: object = {}, fadeMs = 0) {
  const open = new Set<string>();
  const read: string[] = [];
  const reads = {
    json: async (url: string) => {
      const range = { file: 'day', bounds, ...days[url.split('/')[1]!] };
      return { date: '2027-01-20', encoding: { dmax_m: 6 }, regions: { alps: range } };
    },
    bitmap: async (url: string) => {
      read.push(url);
      open.add(url);
      return { width: 1, height: 1, close: () => open.delete(url) } as unknown as ImageBitmap;
    },
  };
  const store = makeStore(fadeMs);
  const image = new RangeImage(store, frame, { ...options, reads, ...more });
  return { store, image, read, open };
}
const path = (day: string) => `${day}/index.json`;

test('a day is worn once it is there, and never under the name of another', async () => {
  const { store, image, read, open } = makeImage();
  expect(await image.setDay(path('a'))).toBe(true);
  await image.setDay(path('a'));
  expect(read).toEqual(['data/a/day']);
  expect([store.shared.ovOn.value, store.shared.ovDmax.value]).toEqual([1, 6]);

  const late = image.setDay(path('b'));
  const isThereOrMissing = () => [store.shared.ovOn.value, store.shared.ovNone.value];
  expect(isThereOrMissing()).toEqual([0, 0]);
  const last = image.setDay(path('c'));
  expect(await Promise.all([late, last])).toEqual([false, true]);
  expect([...open]).toEqual(['data/c/day']);
  expect(isThereOrMissing()).toEqual([1, 0]);
  expect(await image.setDay(null)).toBe(false);
  expect(isThereOrMissing()).toEqual([0, 1]);
  image.dispose();
  expect(open.size).toBe(0);
});

test('while a picture that failed is tried again, the range stays one without, until it is there', async () => {
  const link = { isUp: false };
  const { store, image } = makeImage({ upload: async () => link.isUp });
  const isComingOrMissing = () => [image.hasDay, store.shared.ovNone.value];
  const first = image.setDay(path('a'));
  expect(isComingOrMissing()).toEqual([true, 0]);
  await first.catch(() => {});
  link.isUp = true;
  const next = image.setDay(path('a'));
  expect(isComingOrMissing()).toEqual([false, 1]);
  await next;
  expect(isComingOrMissing()).toEqual([true, 0]);
});

test('a day that was still fading in goes at once when another is asked for', async () => {
  const { store, image } = makeImage({}, 200);
  await image.setDay(path('a'));
  await image.setBase(path('b'));
  const mesh = makeUniforms(MESH_UNIFORMS);
  image.l1Use(mesh, NODE);
  image.l1Pump();
  await flush();
  image.l1Use(mesh, NODE);
  const { ovOn, ovOnB } = store.shared;
  const shown = () => [ovOn, ovOnB, mesh.ov1On].map(({ value }) => value);
  store.tick(100);
  expect(shown()).toEqual([0.5, 0.5, 0.5]);
  void image.setBase(path('c'));
  void image.setDay(path('b'));
  store.tick(150);
  expect(shown()).toEqual([0, 0, 0]);
});

test('a change is drawn to the centimetre where both days have it, and only over one window', async () => {
  const { store, image, read } = makeImage();
  const { ovOnB, ovPrec } = store.shared;
  const day = image.setDay(path('a'));
  expect(await image.setBase(path('b'))).toBe(true);
  await day;
  expect([ovOnB.value, ovPrec.value]).toEqual([1, 1]);
  expect(read).toEqual(['data/a/day', 'data/a/exact', 'data/b/exact']);
  await image.setBase(path('c'));
  expect([ovOnB.value, ovPrec.value, read.at(-1)]).toEqual([1, 0, 'data/c/day']);
  await image.setBase(path('b'));
  expect(read.slice(4)).toEqual(['data/b/exact']);
  expect(await image.setBase(path('shifted'))).toBe(false);
  expect(ovOnB.value).toBe(0);
  await image.setDay(path('shifted'));
  expect(await image.setBase(path('shifted'))).toBe(true);
});

test('a new run of the day is compared anew with the same earlier day', async () => {
  days.rerun = { precise: { file: 'exact' } };
  const { store, image, read } = makeImage();
  const { ovOnB, ovTexPA } = store.shared;
  await image.setDay(path('a'));
  await image.setBase(path('b'));
  const before = ovTexPA.value;
  void image.setDay(path('rerun'));
  void image.setBase(path('b'));
  await flush();
  expect(read.slice(3)).toEqual(['data/rerun/day', 'data/rerun/exact', 'data/b/exact']);
  expect([ovOnB.value, ovTexPA.value === before]).toEqual([1, false]);
  void image.setDay(path('shifted'));
  void image.setBase(path('b'));
  await flush();
  expect([ovOnB.value, image.hasDay, image.hasBase]).toEqual([0, true, false]);
});

test('an earlier day that is still being read never lands under another day', async () => {
  const { store, image } = makeImage();
  await image.setDay(path('a'));
  void image.setBase(path('b'));
  void image.setDay(path('c'));
  void image.setBase(null);
  await flush();
  expect([store.shared.ovOn.value, store.shared.ovOnB.value]).toEqual([1, 0]);
});

test('meshes wear the sharper pictures that are kept, the others the range', async () => {
  days.many = {
    l1: {
      nodes: Object.fromEntries(['E0104_N0464', 'E0112_N0464'].map((key) => [key, { file: key }])),
    },
  };
  const { image, read } = makeImage({ l1Cap: 1 });
  const mayAsk = vi.fn();
  image.onL1 = mayAsk;
  await image.setDay(path('many'));
  expect(mayAsk).toHaveBeenCalled();
  const [first, second] = [makeUniforms(MESH_UNIFORMS), makeUniforms(MESH_UNIFORMS)];
  image.l1Use(first, 'E0104_N0464');
  image.l1Use(first, 'E0999_N0464');
  image.l1Pump();
  await flush();
  image.l1Use(first, 'E0104_N0464');
  expect(first.ov1On.value).toBe(1);
  image.l1Use(second, 'E0112_N0464');
  image.l1Pump();
  await flush();
  expect([first.ov1On.value, read.length]).toEqual([0, 3]);
});

test('a sharper picture that failed is asked for again, also on a map that nobody moves', async () => {
  const clock = fakeRuntime();
  let uploads = 0;
  const { image, read } = makeImage({ clock, upload: async () => ++uploads !== 2 });
  const mesh = makeUniforms(MESH_UNIFORMS);
  image.onL1 = () => {
    image.l1Use(mesh, NODE);
    image.l1Pump();
  };
  await image.setDay(path('a'));
  await flush();
  await clock.advance(29_000);
  image.onL1();
  expect([read, mesh.ov1On.value]).toEqual([['data/a/day', 'data/a/l1'], 0]);
  await clock.advance(1000);
  await flush();
  expect([read.length, mesh.ov1On.value]).toEqual([3, 1]);
});

test('the ranges go on as they are drawn when the other one takes over', async () => {
  const { store, image, read, open } = makeImage();
  const beside = makeImage({ region: 'pyrenees', own: true });
  const nodes = { [NODE]: {} };
  const relief = new OverviewRelief(store, new Scene(), frame, {
    root: 'terrain',
    region: 'alps',
    also: [beside.image],
    ground,
    clock,
    reads: {
      json: async () => ({
        regions: {
          alps: { bbox: [2.4, 41.6, 18.4, 51.2], nodes },
          pyrenees: { bbox: [-6.4, 40, 7.2, 46.4], nodes: { W0008_N0424: {} } },
        },
      }),
      heights: flat,
    },
  });
  await relief.load(() => {});
  await image.setDay(path('a'));

  const there = new Frame(REGIONS.pyrenees.frame);
  const next = makeStore(0, there);
  beside.image.moveTo(next, there, false);
  image.moveTo(next, there, true);
  relief.moveTo(next, there, { region: 'pyrenees', also: [image] });
  store.dispose();

  const [x, z] = there.toWorld(10.8, 46.8);
  expect([relief.ready, relief.heightAt(x, z)]).toEqual([true, 1000]);
  const { uniforms } = relief.nodes.get(NODE)!.mat;
  expect([uniforms.exag, uniforms.ovOn]).toEqual([next.shared.exag, image.U.ovOn]);
  expect([uniforms.ovOn.value, next.shared.ovOn.value]).toEqual([1, 0]);
  expect(uniforms.ovRect.value.toArray()).toEqual(worldRect(there, bounds));
  expect(relief.nodes.get('W0008_N0424')!.mat.uniforms.ovOn).toBe(next.shared.ovOn);
  await image.setDay(path('a'));
  expect([read, open.size]).toEqual([['data/a/day'], 1]);
  relief.dispose();
});

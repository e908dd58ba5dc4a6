import { PerspectiveCamera, Scene } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { sched } from '../../core/net/downloads.ts';
import type { NqDecodeResult } from '../../core/raster/nq1.ts';
import { Frame } from '../../geo/frame.ts';
import { SAMPLES } from '../../geo/mercator.ts';
import { REGIONS } from '../../geo/regions.ts';
import { FALLBACK, Imagery, PRIMARY, PROVIDERS, providerRow } from '../../ground/imagery.ts';
import { sharedUniforms } from '../../ground/terrain-uniforms.ts';
import { createUploads } from '../../ground/uploads.ts';
import { MercCoverage } from '../merc-coverage.ts';
import { MercScene } from '../scene.ts';

const VIEW_H = 700;
const SIDE_PX = 256;

/** Broken: something that is no picture. */
type Answer = 'picture' | 'missing' | 'broken' | 'late';

vi.setConfig({ testTimeout: 30_000 });

/** Bitmaps that nobody has closed. */
let open: Set<object>;
let asked: string[];
let answer: (url: string) => Answer;

beforeEach(() => {
  open = new Set();
  asked = [];
  PROVIDERS[PRIMARY] = { ...PROVIDERS[PRIMARY], url: 'https://aerial/{z}/{x}/{y}' };
  PROVIDERS[FALLBACK] = { ...PROVIDERS[FALLBACK], url: 'https://satellite/{z}/{x}/{y}' };
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
    asked.push(url);
    const kind = answer(url);
    if (kind === 'late') {
      await new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));
    }
    return new Response(kind, { status: kind === 'missing' ? 503 : 200 });
  });
  vi.stubGlobal('createImageBitmap', async (from: Blob | object) => {
    if (from instanceof Blob && (await from.text()) !== 'picture') throw new Error('no picture');
    const bitmap = { width: SIDE_PX, height: SIDE_PX, close: () => open.delete(bitmap) };
    open.add(bitmap);
    return bitmap;
  });
});

afterEach(() => {
  sched.clear();
  vi.unstubAllGlobals();
});

function flatAlps() {
  const runtime = fakeRuntime();
  const frame = new Frame(REGIONS.alps.frame);
  const count = SAMPLES * SAMPLES;
  const ground: NqDecodeResult = {
    w: SAMPLES,
    h: SAMPLES,
    bits: 16,
    scale: 0.1,
    offset: 0,
    frames: [new Uint16Array(count).fill(15_001), new Uint16Array(count)],
    stats: null,
    decodeMs: 0,
    bytes: 2 * count,
  };
  const imagery = new Imagery(createUploads(runtime));
  const merc = new MercScene(new Scene(), frame, sharedUniforms(), {
    readRaster: async () => ground,
    clock: runtime,
    cov: new MercCoverage({
      regions: { alps: [5, 43.5, 16.5, 48.3] },
      coverage: { z: 12, fine_maxz: 14, tiles: [] },
    }),
    imagery,
  });
  const camera = new PerspectiveCamera(46, 1024 / VIEW_H, 20, 400_000);
  const [x, z] = frame.toWorld(11, 47);
  camera.position.set(x, 12_000, z);
  camera.lookAt(x, 0, z - 9000);
  const drawFrames = async (frames: number, ms = 50) => {
    for (let i = 0; i < frames; i++) {
      merc.tick(runtime.ticksMs());
      merc.update(camera, VIEW_H, 1, 150_000, true);
      await runtime.advance(ms);
      await new Promise((done) => setTimeout(done));
    }
  };
  return { runtime, merc, imagery, camera, drawFrames };
}

const passes = (merc: MercScene) => merc.stats().phaseMs.passes;

test('while a source fails and then answers late, a resting scene rests', async () => {
  answer = () => 'missing';
  const { merc, drawFrames } = flatAlps();
  await drawFrames(60);
  const first = asked.length;
  expect(first).toBeGreaterThan(10);
  answer = () => 'late';
  await drawFrames(300);
  expect(asked.length).toBeGreaterThan(first);
  const before = passes(merc);
  await drawFrames(100);
  expect(passes(merc) - before).toBeLessThan(5);
  merc.dispose();
});

test('whatever becomes of their reads, pictures are closed in the end', async () => {
  let turn = 0;
  answer = () => (['picture', 'missing', 'picture', 'broken', 'late'] as const)[turn++ % 5];
  const { merc, camera, drawFrames } = flatAlps();
  let most = 0;
  for (let step = 0; step < 40; step++) {
    camera.position.x += 4000;
    await drawFrames(1 + (step % 3));
    most = Math.max(most, merc.stats().pictures);
    if (step === 20) merc.resetGL();
  }
  expect(most).toBeGreaterThan(10);
  merc.dispose();
  sched.clear();
  await drawFrames(1);
  expect(open.size).toBe(0);
});

test.each<Answer>(['missing', 'broken'])(
  'where a listed winter picture is %s, summer stays and never blinks',
  async (kind) => {
    answer = (url) => (url.includes('winter') ? kind : 'picture');
    const { merc, imagery, drawFrames } = flatAlps();
    const url = 'https://winter/{z}/{x}/{y}';
    imagery.winterRow = { ...providerRow(PRIMARY), id: 'winter', url, minZoom: 10 };
    merc.setWinter(true);
    await drawFrames(60);
    const seen = new Set<string>();
    // Longer than it takes until the winter pictures are tried again.
    for (let frame = 0; frame < 400; frame++) {
      await drawFrames(1);
      for (const { mesh, mat, z, picZ } of merc.nodes.values()) {
        const { hasOrtho, omix } = mat.uniforms;
        if (mesh.visible) seen.add([hasOrtho.value, omix.value, picZ - z].join());
      }
    }
    expect([...seen]).toEqual(['1,1,0']);
    merc.dispose();
  },
);

/*
 * Runs a whole scene against a faked network and a faked bitmap decoder, and checks which pictures
 * its nodes end up showing. Each test sets `answer` to decide what a URL gets, builds a scene with
 * `flatAlps` and lets time pass with `drawFrames`. Results are read from `asked`, the URLs fetched
 * so far, from `open`, the bitmaps not yet closed, and from the nodes themselves. `answer` has to
 * be set before the first frames are drawn, as the fake `fetch` calls it for each request.
 */
import type { Texture } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { sched } from '../../core/net/downloads.ts';
import {
  FALLBACK,
  Imagery,
  PRIMARY,
  PROVIDERS,
  providerRow,
} from '../../ground/pictures/imagery.ts';
import { createUploads } from '../../ground/uploads.ts';
import { levelAlps } from '../fake-scene.ts';
import type { MercScene } from '../scene.ts';
import type { MercSceneOptions } from './state.ts';

const SIDE_PX = 256;

/** Broken: something that is no picture. */
type Answer = 'picture' | 'missing' | 'busy' | 'broken' | 'late';
/**
 * Kinds not listed go out with 200, so a broken picture passes as a good response and fails only
 * when it is decoded.
 */
const STATUS: Partial<Record<Answer, number>> = { missing: 503, busy: 429 };

// Tests draw hundreds of frames, and each of them waits for a real timer.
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
  // The body of a response is the name of its kind, which the bitmap stub reads back. A late
  // answer never comes: its promise can only fail, once the read is aborted.
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
    asked.push(url);
    const kind = answer(url);
    if (kind === 'late') {
      await new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));
    }
    const headers = { 'Content-Type': 'image/jpeg' };
    return new Response(kind, { status: STATUS[kind] ?? 200, headers });
  });
  // Only a blob is checked for its content; any other source is taken as it is. A bitmap stays in
  // `open` until its own `close` is called, so what is left there at the end of a test has leaked.
  vi.stubGlobal('createImageBitmap', async (from: Blob | object) => {
    if (from instanceof Blob && (await from.text()) !== 'picture') throw new Error('no picture');
    const bitmap = { width: SIDE_PX, height: SIDE_PX, close: () => open.delete(bitmap) };
    open.add(bitmap);
    return bitmap;
  });
});

// The queue belongs to its module and is shared by all tests here: jobs left in it would reach
// into the next one.
afterEach(() => {
  sched.clear();
  vi.unstubAllGlobals();
});

function flatAlps(options?: Partial<MercSceneOptions>) {
  const imagery = new Imagery(createUploads(fakeRuntime()));
  const alps = levelAlps({ imagery, ...options });
  alps.lookDown(12_000, 9000);
  // Time is the fake runtime's: 60 frames of 50 ms are 3 seconds, 300 are 15. The real timer after
  // each frame lets pending promises of fetching and decoding run on before the next.
  const drawFrames = async (frames: number, ms = 50) => {
    for (let i = 0; i < frames; i++) {
      alps.draw(true);
      await alps.runtime.advance(ms);
      await new Promise((done) => setTimeout(done));
    }
  };
  return { ...alps, imagery, drawFrames };
}

const inView = (merc: MercScene) => [...merc.nodes.values()].filter(({ mesh }) => mesh.visible);
const passes = (merc: MercScene) => merc.stats().phaseMs.passes;

test('while a source fails and then answers late, a resting scene rests', async () => {
  answer = () => 'missing';
  const { merc, drawFrames } = flatAlps();
  await drawFrames(60);
  const first = asked.length;
  // Guards against a test that passes because nothing was asked for.
  expect(first).toBeGreaterThan(10);
  answer = () => 'late';
  await drawFrames(300);
  // The failed pictures have been tried again, and those reads now hang.
  expect(asked.length).toBeGreaterThan(first);
  const before = passes(merc);
  await drawFrames(100);
  // Hanging reads must not keep the scene busy: 100 frames may bring four passes at most.
  expect(passes(merc) - before).toBeLessThan(5);
  merc.dispose();
});

test('where the satellite made do for the aerial service, its pictures come once it answers', async () => {
  answer = (url) => (url.includes('aerial') ? 'busy' : 'picture');
  const { merc, drawFrames } = flatAlps();
  await drawFrames(60);
  const tiles = inView(merc).map(({ z, x, y }) => `https://aerial/${z}/${x}/${y}`);
  // A lent picture counts too, as only its level is compared with the node's.
  const haveAll = () => inView(merc).every(({ z, picZ }) => picZ === z);
  expect(haveAll()).toBe(true);
  for (const now of ['busy', 'picture'] as const) {
    answer = () => now;
    asked = [];
    await drawFrames(300);
    // Each tile is asked for exactly once a round, and only at the aerial service. While that is
    // still busy, the lent pictures stay in place.
    expect([asked.sort(), haveAll()]).toEqual([tiles.sort(), true]);
  }
  await drawFrames(300);
  // `asked` was not emptied since the last round, so an unchanged length means that no tile with
  // its own picture was asked for again.
  expect(asked).toHaveLength(tiles.length);
  merc.dispose();
});

test('whatever becomes of their reads, pictures are closed in the end', async () => {
  let turn = 0;
  answer = () => (['picture', 'missing', 'picture', 'broken', 'late'] as const)[turn++ % 5];
  const { merc, camera, drawFrames } = flatAlps();
  let most = 0;
  for (let step = 0; step < 40; step++) {
    // With one to three frames between moves, reads are caught at different stages when their
    // tiles fall out of view.
    camera.position.x += 4000;
    await drawFrames(1 + (step % 3));
    most = Math.max(most, merc.stats().pictures);
    if (step === 20) merc.resetGL();
  }
  expect(most).toBeGreaterThan(10);
  merc.dispose();
  // Jobs still queued are dropped, and one more frame lets the promises under way settle before
  // the bitmaps are counted.
  sched.clear();
  await drawFrames(1);
  expect(open.size).toBe(0);
});

test('a picture that has come is kept for a view that turned away meanwhile and turns back', async () => {
  answer = () => 'picture';
  let finish = () => {};
  const uploads = new Promise<void>((done) => {
    finish = done;
  });
  const { merc, camera, drawFrames } = flatAlps({
    // Uploads with a priority are held back until `finish` is called, and ask `alive` only then.
    // That happens while the camera looks away.
    upload: (_, alive, options) => (options?.prio ? uploads.then(alive) : Promise.resolve(true)),
  });
  await drawFrames(20);
  const before = asked.length;
  expect(before).toBeGreaterThan(10);
  camera.rotateY(Math.PI);
  await drawFrames(20);
  finish();
  await drawFrames(5);
  camera.rotateY(Math.PI);
  await drawFrames(20);
  // No URL was fetched twice, so the pictures that came meanwhile were kept.
  expect(new Set(asked).size).toBe(asked.length);
  expect(inView(merc).every(({ picKey }) => picKey !== null)).toBe(true);
  merc.dispose();
});

test.each<Answer>(['missing', 'broken'])(
  'where a listed winter picture is %s, summer stays and never blinks',
  async (kind) => {
    answer = (url) => (url.includes('winter') ? kind : 'picture');
    const { merc, imagery, drawFrames } = flatAlps();
    const url = 'https://winter/{z}/{x}/{y}';
    // Set before winter is switched on, since the switch looks up the winter source at once.
    imagery.winterRow = { ...providerRow(PRIMARY), id: 'winter', url, minZoom: 10 };
    merc.setWinter(true);
    await drawFrames(60);
    const seen = new Set<string>();
    // Longer than it takes until the winter pictures are tried again.
    for (let frame = 0; frame < 400; frame++) {
      await drawFrames(1);
      for (const { mesh, mat, z, picZ } of merc.nodes.values()) {
        const { hasOrtho, omix } = mat.uniforms;
        // A picture, no fade under way, and the node's own level: that reads "1,1,0". A single
        // frame with anything else, such as a fade that starts over, adds a second entry and fails
        // the test.
        if (mesh.visible) seen.add([hasOrtho.value, omix.value, picZ - z].join());
      }
    }
    expect([...seen]).toEqual(['1,1,0']);
    merc.dispose();
  },
);

test('the ground shows the season and the source that are switched on, and no other season', async () => {
  answer = () => 'picture';
  const { merc, imagery, drawFrames } = flatAlps();
  const url = 'https://winter/{z}/{x}/{y}';
  imagery.winterRow = { ...providerRow(PRIMARY), id: 'winter', url, minZoom: 0 };
  imagery.addProvider({
    id: 'country',
    provider: { ...PROVIDERS[PRIMARY], id: 'country', url: 'https://country/{z}/{x}/{y}' },
    coverage: [5, 43, 17, 49],
  });
  const tails = () => [...new Set(inView(merc).map(({ picTail }) => picTail))];
  await drawFrames(60);
  expect(tails()).toEqual(['']);
  merc.setWinter(true);
  // Checked before another frame is drawn: the switch itself takes the wrong season away, and no
  // summer picture may stand in.
  expect(inView(merc).every(({ picKey }) => picKey === null)).toBe(true);
  await drawFrames(60);
  expect(tails()).toEqual(['|w']);
  imagery.setProvider('country', true);
  await drawFrames(60);
  expect(tails()).toEqual(['|country|w']);
  merc.setWinter(false);
  expect(inView(merc).every(({ picKey }) => picKey === null)).toBe(true);
  await drawFrames(60);
  expect(tails()).toEqual(['|country']);
  merc.dispose();
});

test('pictures are compressed but for the first, until the driver refuses one', async () => {
  answer = () => 'picture';
  const refuse = new Map<Texture, () => void>();
  const { merc, drawFrames } = flatAlps({
    gpuFormat: 'bc1',
    encoder: {
      hasCapacity: () => true,
      async encode(picture) {
        // Compressing closes the bitmap that it was given, so `open` counts just the pictures held
        // raw.
        picture?.close();
        const mips = [{ data: new Uint8Array(8), width: SIDE_PX, height: SIDE_PX }];
        return { format: 'bc1', glFormat: 0, glFormatSRGB: 0, bytes: 8, mips };
      },
    },
    async upload(texture, _, { onFail } = {}) {
      // Keeps the failure callbacks, so that the test can refuse a texture long after its upload.
      if (onFail) refuse.set(texture, onFail);
      return true;
    },
  });
  await drawFrames(60);
  const shown = () => inView(merc).map(({ mat }) => mat.uniforms.ortho.value as Texture);
  expect(shown().length).toBeGreaterThan(5);
  // Only those that are not compressed keep their bitmap.
  const plain = open.size;
  expect(plain).toBeLessThan(merc.stats().pictures);

  const refused = shown().find((texture) => refuse.has(texture)) as Texture;
  refuse.get(refused)?.();
  // The refused texture leaves the nodes at once, without waiting for a frame.
  expect(shown()).not.toContain(refused);
  await drawFrames(20);
  expect(inView(merc).every(({ picZ, z }) => picZ === z)).toBe(true);
  // Its replacement is held raw and so keeps one bitmap more.
  expect(open.size).toBe(plain + 1);
  merc.dispose();
  expect(open.size).toBe(0);
});

import type { Texture, WebGLRenderer } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { createUploads } from './uploads.ts';

interface Picture {
  name: string;
  isCompressedTexture?: boolean;
  mipmaps?: unknown[];
  userData: object;
}

function setup() {
  const clock = fakeRuntime();
  let spentMs = 0;
  const done: string[] = [];
  const broken = new Set<string>();
  const errors: number[] = [];
  const gl = {
    NO_ERROR: 0,
    isLost: false,
    isContextLost: () => gl.isLost,
    getError: () => errors.shift() ?? 0,
  };
  const renderer = {
    getContext: () => gl,
    properties: { get: ({ name }: Picture) => ({ __webglTexture: name !== 'gone' && {} }) },
    initTexture({ name }: Picture) {
      if (broken.has(name)) throw new Error(name);
      done.push(name);
      spentMs += name === 'slow' ? 30 : 0.1;
    },
  } as unknown as WebGLRenderer;
  const warn = vi.fn();
  const uploads = createUploads(
    { after: clock.after, ticksMs: () => clock.ticksMs() + spentMs },
    warn,
  );
  uploads.renderer = renderer;
  uploads.poke = vi.fn();
  uploads.wake = vi.fn();
  const picture = (name: string, isCompressedTexture = false) =>
    ({ name, isCompressedTexture, mipmaps: [1, 2], userData: {} }) as unknown as Texture;
  return { uploads, clock, done, broken, errors, gl, warn, picture };
}

test('the most urgent goes first, in order, a few a frame', async () => {
  const { uploads, done, picture } = setup();
  let soon = 1;
  void uploads.add(picture('idle'), null, null, 2);
  void uploads.add(picture('normal'), null, null, 1);
  void uploads.add(picture('seen'), null, null, () => soon);
  const dead = uploads.add(picture('dead'), null, () => false);
  soon = 0;
  expect(uploads.pump()).toBe(2);
  expect(done).toEqual(['seen', 'normal']);
  expect(await dead).toBe(false);
  expect(uploads.pump(undefined, { allowLow: false })).toBe(0);
  expect(uploads.pump()).toBe(1);

  done.length = 0;
  for (let i = 0; i < 20; i++) void uploads.add(picture(String(i)));
  expect(uploads.pump()).toBe(8);
  void uploads.add(picture('slow'), null, null, 0);
  uploads.pump();
  expect(done.length).toBe(16);
});

test('a long frame takes more along, so that a slow device gets its pictures too', async () => {
  const { uploads, clock, picture } = setup();
  for (let i = 0; i < 100; i++) void uploads.add(picture(String(i)));
  expect(uploads.pump()).toBe(8);
  await clock.advance(100);
  expect(uploads.pump()).toBe(50);
  await clock.advance(16);
  expect(uploads.pump()).toBe(8);
  // A rest is no frame.
  await clock.advance(10_000);
  uploads.pump();
  await clock.advance(10_000);
  for (let i = 0; i < 20; i++) void uploads.add(picture(String(i)));
  expect(uploads.pump()).toBe(8);
});

test('a slow job runs alone, and waits while the context is lost', () => {
  const { uploads, done, gl, picture } = setup();
  void uploads.add(picture('slow'));
  void uploads.add(picture('next'));
  gl.isLost = true;
  expect(uploads.pump()).toBe(0);
  gl.isLost = false;
  expect([uploads.pump(), done]).toEqual([1, ['slow']]);
});

test('a task answers with its value, and a failed one with its failure', async () => {
  const { uploads } = setup();
  const tasks = [
    uploads.prepare(() => 7),
    uploads.prepare(() => {
      throw new Error('no');
    }),
  ];
  const settled = Promise.allSettled(tasks);
  uploads.pump();
  expect(await settled).toMatchObject([{ value: 7 }, { reason: { message: 'no' } }]);
  uploads.renderer = null;
  expect(await uploads.prepare(() => 8)).toBe(8);
});

test('compressed pictures that failed late are tried again, then given up', async () => {
  const { uploads, clock, broken, errors, warn, picture } = setup();
  const [fine, bad] = [picture('fine', true), picture('bad', true)];
  const onFail = vi.fn();
  for (const each of [fine, bad, picture('gone', true)]) void uploads.add(each, onFail);
  uploads.pump();
  await clock.advance(499);
  expect(uploads.stat()).toMatchObject({ unchecked: 3, checks: 0 });
  errors.push(1282);
  broken.add('bad');
  await clock.advance(1);
  expect(onFail).toHaveBeenCalledTimes(1);
  expect(warn.mock.calls[0][0]).toBe(
    'compressed upload: a GL error among 3 pictures; uploaded again, 1 rebuilt as raw',
  );
  expect([fine.mipmaps, uploads.stat().failed]).toEqual([[], 1]);
});

import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MercStats } from '../../merc/scene/census.ts';
import { createShotController, type ShotHooks } from './shot-controller.ts';

const MIB = 2 ** 20;

/** A map at rest whose parts a test changes; it notes what the controller does to it. */
function start() {
  const runtime = fakeRuntime();
  const done: string[] = [];
  const now = {
    x: 0,
    isMoving: false,
    canActivate: true,
    hasScene: true,
    isDirty: false,
    pending: 0,
    isFading: false,
    textureBytes: 0,
  };
  const profile = { coarse: false, lowPerf: false, ios: false };
  const hooks: ShotHooks = {
    getPose: () => ({ camera: { x: now.x, y: 0, z: 0 }, target: { x: 0, y: 0, z: 0 } }),
    isMoving: () => now.isMoving,
    canActivate: () => now.canActivate,
    isMercVisible: () => now.hasScene,
    getNormalPixelRatio: () => 1,
    getDeviceProfile: () => profile,
    getLimits: () => ({
      ...profile,
      width: 800,
      height: 600,
      devicePixelRatio: 1,
      normalPixelRatio: 1,
      antialias: true,
      glassOn: false,
      snowActive: false,
    }),
    getMercStats: () =>
      ({ textureBytes: now.textureBytes, requests: { heights: {}, pictures: {} } }) as MercStats,
    getPendingCount: () => now.pending,
    isMercDirty: () => now.isDirty,
    isLoadDone: () => now.pending === 0,
    hasPendingWork: () => now.pending > 0,
    isRenderSettled: () => !now.isFading,
    makeMercOpts: (budget) => budget,
    setMercShot: (options) => done.push(options ? `load ${options.maxNodes}` : 'release'),
    applyShot: (_, ratio) => done.push(`ratio ${ratio}`),
    poke: () => {},
    onStateChange: (indicator) => done.push(indicator?.status ?? 'none'),
  };
  const shot = createShotController(runtime, hooks);
  const take = () => done.splice(0);
  return { runtime, now, shot, take };
}

/** Up to the sharp picture. */
async function sharpened() {
  const map = start();
  map.shot.setEnabled(true);
  await map.runtime.advance(2000);
  map.shot.onFrameDrawn();
  expect([map.shot.state, map.shot.indicator()]).toEqual([
    'ready',
    { status: 'ready', pixelRatio: 2, readyMs: expect.any(Number) },
  ]);
  return map;
}

test('a view at rest is loaded, then drawn sharply, until the camera moves', async () => {
  const { runtime, now, shot, take } = start();
  now.pending = 7;
  shot.setEnabled(true);
  await runtime.advance(999);
  expect(shot.state).toBe('idle');
  await runtime.advance(1);
  expect(shot.indicator()).toEqual({ status: 'loading', pending: 7 });
  await runtime.advance(5000);
  expect(take()).toEqual(['load 1200', 'loading']);
  now.pending = 0;
  await runtime.advance(500);
  expect(take()).toEqual(['ratio 2', 'loading']);
  shot.onFrameDrawn();
  expect(take()).toEqual(['ready']);
  now.x += 0.02;
  shot.tick();
  expect([shot.state, take()]).toEqual(['idle', ['release', 'ratio 1', 'none']]);
  await runtime.advance(1000);
  expect(shot.state).toBe('loading');
});

test('a camera that keeps moving, the loading screen and a hot phone put it off', async () => {
  const { runtime, now, shot } = start();
  shot.setEnabled(true);
  now.canActivate = false;
  await runtime.advance(5000);
  now.canActivate = true;
  for (let moved = 0; moved < 20; moved++) {
    await runtime.advance(300);
    shot.onCameraMove();
  }
  await runtime.advance(999);
  expect(shot.state).toBe('idle');
  await runtime.advance(1);
  expect(shot.state).toBe('loading');
});

test.each([
  ['that does not end', { pending: 1 }, 90_000],
  ['whose scene never rests', { isDirty: true }, 90_000],
  ['that has filled the memory', { pending: 1, textureBytes: 512 * MIB }, 120],
])('a load %s is drawn as it is', async (_, state, afterMs) => {
  const { runtime, now, shot } = start();
  Object.assign(now, state);
  shot.setEnabled(true);
  await runtime.advance(1000 + afterMs - 1);
  expect(shot.state).toBe('loading');
  await runtime.advance(121);
  expect(shot.state).toBe('rendering');
});

test.each([
  ['fades on', true, 2000],
  ['is never drawn', false, 3000],
])('a picture that %s is ready in the end', async (_, isDrawn, afterMs) => {
  const { runtime, now, shot } = start();
  Object.assign(now, { hasScene: false, isFading: true });
  shot.setEnabled(true);
  // The overview has nothing finer to load.
  await runtime.advance(1000);
  if (isDrawn) shot.onFrameDrawn();
  await runtime.advance(afterMs - 1);
  expect(shot.state).toBe('rendering');
  await runtime.advance(121);
  expect(shot.state).toBe('ready');
});

test('another layer is loaded without giving up the sharp picture', async () => {
  const { runtime, now, shot, take } = await sharpened();
  take();
  shot.onContentChange();
  expect(take()).toEqual([]);
  now.pending = 3;
  shot.onContentChange();
  expect([shot.state, take()]).toEqual(['loading', ['loading']]);
  now.pending = 0;
  await runtime.advance(500);
  shot.onFrameDrawn();
  expect([shot.state, take()]).toEqual(['ready', ['ratio 2', 'loading', 'ready']]);
});

test('a hot phone ends it, and it is switched off for good', async () => {
  const { runtime, shot, take } = await sharpened();
  take();
  shot.cancel();
  expect([take(), runtime.waiting()]).toEqual([['release', 'ratio 1', 'none'], 0]);
  shot.tick();
  await runtime.advance(1000);
  expect(shot.state).toBe('loading');
  shot.setEnabled(false);
  expect([shot.enabled, runtime.waiting(), shot.indicator()]).toEqual([false, 0, null]);
});

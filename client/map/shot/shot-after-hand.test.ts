import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MercStats } from '../../merc/scene/census.ts';
import { fakeMapInHand } from '../camera/fake-camera-map.ts';
import { createShotController } from './shot-controller.ts';

/** Finer ground lies elsewhere by some decimetres: as in the page, the scene tells of each other surface. */
test('a view that a hand has led there gets sharp', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', { platform: '' });
  const runtime = fakeRuntime();
  let isFine = false;
  const map = fakeMapInHand(runtime, () => (isFine ? 1500.4 : 1500));
  const { ctx, S } = map;
  map.resize(1280, 800);
  ctx.homeCamera(S.region!, 11, 47, 3000, 250, 60);
  let revision = 0;
  Object.assign(S.merc!, { surfaceRevision: revision });
  const states: string[] = [];
  const profile = { coarse: false, lowPerf: false, ios: false };
  const shot = createShotController(runtime, {
    getPose: () => ({ camera: ctx.camera.position, target: ctx.controls.target }),
    isMoving: () => ctx.isDragging() || ctx.isGliding(),
    canActivate: () => true,
    isMercVisible: () => true,
    getNormalPixelRatio: () => 1,
    getDeviceProfile: () => profile,
    getLimits: () => ({
      ...profile,
      width: 1280,
      height: 800,
      devicePixelRatio: 1,
      normalPixelRatio: 1,
      antialias: true,
      glassOn: false,
      snowActive: false,
    }),
    getMercStats: () => ({ textureBytes: 0, requests: { heights: {}, pictures: {} } }) as MercStats,
    getPendingCount: () => 0,
    isMercDirty: () => false,
    isLoadDone: () => true,
    hasPendingWork: () => false,
    isRenderSettled: () => true,
    makeMercOpts: (budget) => budget,
    setMercShot(options) {
      isFine = options !== null;
      Object.assign(S.merc!, { surfaceRevision: ++revision });
    },
    applyShot: () => {},
    poke: () => {},
    onStateChange: (indicator) => states.push(indicator?.status ?? 'none'),
  });
  Object.assign(ctx, { shotMode: shot });
  ctx.controls.addEventListener('change', () => shot.onCameraMove());
  await map.frames(60);
  ctx.gestures.camKey('pan-left');
  await map.frames(60);
  shot.setEnabled(true);
  await map.frames(600, () => {
    shot.tick();
    shot.onFrameDrawn();
  });
  expect(states).toEqual(['loading', 'loading', 'ready']);
});

import { PerspectiveCamera, Texture, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createUploads } from '../../ground/uploads.ts';
import type { MapContext } from '../map-context.ts';
import { createLoop } from './loop.ts';

vi.stubGlobal('window', new EventTarget());
vi.stubGlobal('innerWidth', 800);
vi.stubGlobal('innerHeight', 600);

const UPLOAD_MS = 60;

/** A map on which nothing lies, on a device that takes `readyMs` to ready a frame. */
function bareMap(readyMs = 0) {
  const runtime = fakeRuntime();
  let spentMs = 0;
  const clock = { ...runtime, ticksMs: () => runtime.ticksMs() + spentMs };
  const log: string[] = [];
  const camera = new PerspectiveCamera();
  const canvas = Object.assign(new EventTarget(), { width: 800, height: 600 });
  const uploads = createUploads(clock);
  const no = () => false;
  const ctx = {
    env: {
      runtime: clock,
      uploads,
      S: { lodBusy: 0 },
      follow: { step: no },
      layerFx: { tick: no },
      labels: { place: () => log.push(`named at ${camera.position.x}`) },
      splash: {},
      afterRender() {},
      linesFrame() {},
      frameWatch: { frame() {} },
    },
    renderer: {
      getContext: () => ({ fenceSync: () => null, isContextLost: no }),
      info: { memory: {} },
      render: () => log.push(`drawn at ${camera.position.x}`),
      initTexture: () => (spentMs += UPLOAD_MS),
    },
    camera,
    canvas,
    controls: Object.assign(new EventTarget(), { target: new Vector3() }),
    scene: { children: [] },
    fly: null,
    shotLoop: { tick() {}, onCameraMove() {}, onFrameDrawn() {} },
    snow: { active: false },
    skyMarks: { update() {} },
    viewDistance: () => 1000,
    ovFrame() {
      spentMs += readyMs;
      log.push(`ready at ${camera.position.x}`);
    },
    reliefFade: no,
    skyCull: no,
    fitLines: no,
    deliverFrame: no,
    scheduleCameraLOD: no,
    isDragging: no,
    isGliding: no,
    stepHand: no,
    stepFlight: no,
    rebaseDeepLink: no,
    takePose: no,
    collapse: no,
    globeFrame: no,
    keepAboveGround: no,
    atmosphere: no,
  } as unknown as MapContext;
  const loop = createLoop(ctx);
  loop.start();
  return { loop, uploads, camera, canvas, log, runtime };
}

test('a slow device makes each frame for the view that it was begun for, though the hand moves on', async () => {
  const { loop, camera, log, runtime } = bareMap(60);
  await runtime.advance(200);
  log.length = 0;
  for (let x = 1; x <= 6; x++) {
    camera.position.x = x;
    loop.poke();
    await runtime.advance(17);
  }
  const made = (x: number) => [`ready at ${x}`, `named at ${x}`, `drawn at ${x}`];
  expect(log.slice(0, 6)).toEqual([...made(1), ...made(3)]);
  expect(camera.position.x).toBe(6);
});

test('a canvas of a new size, which is empty, is drawn at once', async () => {
  const { loop, canvas, log, runtime } = bareMap(60);
  await runtime.advance(200);
  log.length = 0;
  canvas.width = 400;
  loop.poke();
  await runtime.advance(17);
  expect(log).toEqual(['ready at 0', 'named at 0', 'drawn at 0']);
});

test('a frame that was begun for a window of another size is made anew', async () => {
  const { loop, canvas, log, runtime } = bareMap(60);
  await runtime.advance(200);
  loop.poke();
  await runtime.advance(17);
  canvas.width = 400;
  log.length = 0;
  await runtime.advance(17);
  expect(log.slice(-3)).toEqual(['ready at 0', 'named at 0', 'drawn at 0']);
});

test('idle uploads that take long come to their end', async () => {
  const { uploads, runtime } = bareMap();
  await runtime.advance(200);
  const idle = 2;
  for (let i = 0; i < 3; i++) void uploads.add(new Texture(), null, null, idle);
  await runtime.advance(1000);
  expect(uploads.q.length).toBe(0);
});

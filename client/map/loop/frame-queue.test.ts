import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createFrameQueue } from './frame-queue.ts';

/** Draws one frame after the other, each for so long. */
function device(frameMs: number) {
  const runtime = fakeRuntime();
  let freeMs = 0;
  const gl = {
    SYNC_STATUS: 1,
    UNSIGNALED: 2,
    fenceSync: () => ({ doneMs: freeMs }),
    isSync: () => true,
    getSyncParameter: ({ doneMs }: { doneMs: number }) => (runtime.ticksMs() < doneMs ? 2 : 3),
    deleteSync() {},
  } as unknown as WebGL2RenderingContext;
  const queue = createFrameQueue(gl, runtime);
  return {
    runtime,
    link(ms: number) {
      freeMs = runtime.ticksMs() + ms;
      queue.sentProgram();
    },
    /** Frames that a second of turning brings, and the longest wait of one for those before it. */
    async turn() {
      let [frames, waitMs] = [0, 0];
      for (const endMs = runtime.ticksMs() + 1000; runtime.ticksMs() < endMs; ) {
        if (!queue.isFull()) {
          const nowMs = runtime.ticksMs();
          waitMs = Math.max(waitMs, freeMs - nowMs);
          freeMs = Math.max(freeMs, nowMs) + frameMs;
          frames++;
          queue.sent();
        }
        await runtime.advance(16);
      }
      return { frames, waitMs };
    },
  };
}

test('one that never tells when it has drawn is given frames all the same', async () => {
  const { turn, link } = device(Number.POSITIVE_INFINITY);
  for (let i = 0; i < 4; i++) await turn();
  link(Number.POSITIVE_INFINITY);
  expect((await turn()).frames).toBeGreaterThan(50);
});

test('a quick one gets no frame while it links a program, and few while that takes for ever', async () => {
  const { turn, link } = device(10);
  await turn();
  link(1000);
  expect((await turn()).frames).toBe(0);
  expect((await turn()).frames).toBeGreaterThan(50);
  link(8000);
  let frames = 0;
  for (let i = 0; i < 8; i++) frames += (await turn()).frames;
  expect(frames).toBeLessThan(10);
});

test('a slow device is given a frame when it has drawn the last one, also after a rest', async () => {
  const { runtime, turn } = device(300);
  await turn();
  await runtime.advance(5000);
  for (let i = 0; i < 3; i++) {
    const { frames, waitMs } = await turn();
    expect(waitMs).toBe(0);
    expect(frames).toBeGreaterThanOrEqual(3);
  }
});

test.each([5, 16, 30, 48])('one that takes %i ms never waits for the page', async (frameMs) => {
  const { runtime, turn } = device(frameMs);
  for (let i = 0; i < 3; i++) {
    expect((await turn()).frames).toBeGreaterThanOrEqual(Math.floor(1000 / Math.max(16, frameMs)));
    await runtime.advance(5000);
  }
});

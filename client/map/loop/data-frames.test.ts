import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createDataFrames } from './data-frames.ts';

function watched() {
  const runtime = fakeRuntime();
  const drawnMs: number[] = [];
  const frames = createDataFrames(runtime, () => draw());
  function draw() {
    drawnMs.push(runtime.ticksMs());
    frames.drawn(runtime.ticksMs());
  }
  return { runtime, drawnMs, draw, invalidate: frames.invalidate };
}

test('files that come one after the other are drawn four times a second, the last one too', async () => {
  const { runtime, drawnMs, invalidate } = watched();
  for (let file = 0; file < 25; file++) {
    invalidate();
    await runtime.advance(25);
  }
  await runtime.advance(1000);
  expect(drawnMs).toEqual([0, 250, 500, 750]);
});

test('what another frame has shown is not drawn again, and what comes after it waits from there', async () => {
  const { runtime, drawnMs, draw, invalidate } = watched();
  draw();
  invalidate();
  await runtime.advance(100);
  draw();
  await runtime.advance(400);
  expect(drawnMs).toEqual([0, 100]);

  draw();
  invalidate();
  await runtime.advance(100);
  draw();
  invalidate();
  await runtime.advance(1000);
  expect(drawnMs.slice(2)).toEqual([500, 600, 850]);
});

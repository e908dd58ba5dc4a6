/*
 * Runs the frame sampler on a fake clock and a fake renderer, and checks its numbers, partly
 * through the meter's text. Frames are drawn by moving the clock between the sampler's begin and
 * end. The tests switch the fake GPU's state to make results late or invalid, and count queries
 * made and deleted.
 */
import type { WebGLRenderer } from 'three';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { meterText } from './fps-meter.ts';
import { createFrameSampler } from './frame-sampler.ts';

/** Its queries are ready when `ready` says so, each with 4 ms. */
function fakeRenderer(withTimer = true) {
  const timer = withTimer ? { TIME_ELAPSED_EXT: 3, GPU_DISJOINT_EXT: 4 } : null;
  const gpu = { ready: true, disjoint: false, made: 0, deleted: 0, timer };
  const gl = {
    QUERY_RESULT: 1,
    QUERY_RESULT_AVAILABLE: 2,
    // Reads the field at each call, so a test can swap in another extension object, which the
    // sampler takes for a new context.
    getExtension: () => gpu.timer,
    getParameter: () => gpu.disjoint,
    createQuery: () => ({ id: ++gpu.made }),
    beginQuery: () => {},
    endQuery: () => {},
    getQueryParameter: (_: object, what: number) => (what === 2 ? gpu.ready : 4e6),
    deleteQuery: () => gpu.deleted++,
  };
  const info = { autoReset: true, reset: () => {}, render: { calls: 12, triangles: 1_234_567 } };
  const renderer = { info, getContext: () => gl } as unknown as WebGLRenderer;
  return { renderer, gpu, info };
}

function sampling(withTimer?: boolean) {
  const runtime = fakeRuntime();
  const fake = fakeRenderer(withTimer);
  const sampler = createFrameSampler({ renderer: fake.renderer, clock: runtime });
  // The frame's time is read before its work, so frames lie `everyMs` apart and `workMs` shows up
  // as CPU time.
  const draw = async (count: number, everyMs: number, workMs = 3) => {
    for (let drawn = 0; drawn < count; drawn++) {
      await runtime.advance(everyMs - workMs);
      const now = runtime.ticksMs();
      sampler.begin();
      await runtime.advance(workMs);
      sampler.end(now);
    }
  };
  return { ...fake, runtime, sampler, draw };
}

test('the readout tells of the last run of frames, and that the map rests', async () => {
  const { sampler, runtime, draw } = sampling();
  expect(meterText(sampler.stats(), '')).toContain('idle (no frames drawn)');
  await draw(10, 100);
  // The next frame comes 420 ms after the last one, past the 250 ms that end a run, so the 100 ms
  // frames no longer count.
  await runtime.advance(400);
  await draw(100, 20);
  // The last second then holds 49 frames, this one included: 48 intervals, hence 48.0 fps.
  await draw(1, 50);
  expect(meterText(sampler.stats(), '7 cells').split('\n')).toEqual([
    '48.0 fps',
    'frame 20.0 ms  worst 50.0',
    'cpu   3.0 ms  worst 3.0',
    'gpu   4.0 ms',
    '12 calls  1.23 M tris',
    '7 cells',
  ]);
  await runtime.advance(501);
  expect(sampler.stats().idle).toBe(true);
});

test('GPU times come late, are dropped when they cannot be right, and leave nothing behind', async () => {
  const { sampler, gpu, info, draw } = sampling();
  gpu.ready = false;
  await draw(20, 20);
  // Eight queries may wait at once; the other 12 frames go without one.
  expect([gpu.made, sampler.stats().gpuMed]).toEqual([8, Number.NaN]);
  Object.assign(gpu, { ready: true, disjoint: true });
  await draw(1, 20);
  expect(sampler.stats().gpuMed).toBeNaN();
  Object.assign(gpu, { ready: false, disjoint: false });
  await draw(2, 20);
  // Leaves a query open, which dispose must delete besides the two still pending.
  sampler.begin();
  sampler.dispose();
  expect([gpu.made - gpu.deleted, info.autoReset]).toEqual([0, true]);
});

test('another graphics context than the lost one is measured anew', async () => {
  const { gpu, draw } = sampling();
  gpu.ready = false;
  await draw(20, 20);
  gpu.timer = { TIME_ELAPSED_EXT: 3, GPU_DISJOINT_EXT: 4 };
  // The new extension object empties the list of eight waiting queries, which makes room for a
  // ninth.
  await draw(1, 20);
  expect(gpu.made).toBe(9);
});

test('a browser without GPU times says so', () => {
  expect(meterText(sampling(false).sampler.stats(), '')).toContain('gpu   n/a');
});

test('a measurement holds the frames since its start', async () => {
  const { sampler, draw } = sampling();
  await draw(3, 20);
  sampler.startLog();
  await draw(2, 20);
  const log = sampler.stopLog();
  expect([log?.frames.length, log?.gpu, sampler.stopLog()]).toEqual([2, [4, 4], null]);
});

import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MapContext } from '../map-context.ts';
import { createCameraPasses } from './camera-passes.ts';

const MOVING_MS = 150;

test.each([
  ['a single step of the camera', 1],
  ['a long movement', 60],
])('after %s, one plan is made at rest', async (_, steps) => {
  const runtime = fakeRuntime();
  let movedMs = Number.NEGATIVE_INFINITY;
  const atRest: boolean[] = [];
  const ctx = { env: { runtime }, fly: null, isPlanning: false } as unknown as MapContext;
  ctx.camMoving = () => runtime.ticksMs() - movedMs < MOVING_MS;
  ctx.updateLOD = async () => {
    atRest.push(!ctx.camMoving());
    if (ctx.camMoving()) ctx.armRestPass();
  };
  Object.assign(ctx, createCameraPasses(ctx));
  for (let step = 0; step < steps; step++) {
    movedMs = runtime.ticksMs();
    ctx.scheduleCameraLOD();
    await runtime.advance(20);
  }
  await runtime.advance(2000);
  expect(atRest.filter(Boolean)).toHaveLength(1);
  expect(atRest.at(-1)).toBe(true);
  expect(runtime.waiting()).toBe(0);
});

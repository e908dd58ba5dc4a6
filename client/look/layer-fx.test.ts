/*
 * Drives the layer fades with a fake clock and bare uniforms, and reads the mixes written there.
 * Each test first calls target, which binds the uniforms and puts the fades at rest, then sets the
 * new layerMode and hands the leaving layer to cross. From there a fade advances only through
 * tick, which gets the clock's own time.
 */
import { Texture, Vector2 } from 'three';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { LAYER_ASPECT, LAYER_SLOPE, LAYER_SNOW } from '../ground/shader/layer-codes.ts';
import { sharedUniforms } from '../ground/shader/terrain-uniforms.ts';
import { createLayerFx } from './layer-fx.ts';

test('the old layer fades under the new one, and a turn of mind fades back from where it is', async () => {
  const clock = fakeRuntime();
  let shared = sharedUniforms();
  const fx = createLayerFx({ getShared: () => shared, clock });
  const at = async (ms: number) => {
    await clock.advance(ms);
    return fx.tick(clock.ticksMs());
  };
  fx.target(0, 0);
  shared.layerMode.value = LAYER_SLOPE;
  const cmap = new Texture();
  fx.cross({ mode: LAYER_SNOW, cmap, vrange: new Vector2(0, 3), opacity: 0.78 });
  expect([shared.prevMix.value, shared.prevMode.value]).toEqual([1, LAYER_SNOW]);
  expect(await at(75)).toBe(true);
  // A quarter of the 300 ms has passed: 1 − (3 · 0.25² − 2 · 0.25³) = 0.84375.
  expect(shared.prevMix.value).toBeCloseTo(0.84375);
  // The tick that reaches the end still reports movement, since it wrote a new value; the one
  // after it reports rest.
  expect([await at(225), shared.prevMix.value, await at(16)]).toEqual([true, 0, false]);

  fx.target(1, 0);
  await at(100);
  fx.target(0, 0);
  // A third of the way gives 3/9 − 2/27 = 0.2593. The way back starts there, so half of that is
  // left after 150 ms.
  expect(shared.topoMix.value).toBeCloseTo(0.2593, 3);
  await at(150);
  expect(shared.topoMix.value).toBeCloseTo(0.1296, 3);

  // Another range's ground starts on the new look.
  shared = sharedUniforms();
  fx.target(1, 0);
  expect(shared.topoMix.value).toBe(1);
});

test('the old layer stays until the new one can be drawn', async () => {
  const clock = fakeRuntime();
  const shared = sharedUniforms();
  let isLinked = false;
  const fx = createLayerFx({
    getShared: () => shared,
    changeBy: () => (isLinked ? 'fade' : null),
    clock,
  });
  fx.target(0, 0);
  shared.layerMode.value = LAYER_SLOPE;
  fx.cross({ mode: LAYER_SNOW, cmap: new Texture(), vrange: new Vector2(0, 3), opacity: 0.78 });
  await clock.advance(1000);
  // Nothing moves, and no frame need be drawn for it.
  expect([fx.tick(clock.ticksMs()), shared.prevMix.value]).toEqual([false, 1]);
  // Another one is chosen meanwhile: what leaves has never been seen.
  shared.layerMode.value = LAYER_ASPECT;
  fx.cross({ mode: LAYER_SLOPE, cmap: new Texture(), vrange: new Vector2(0, 3), opacity: 0.78 });
  expect([shared.prevMode.value, shared.prevMix.value]).toEqual([LAYER_SNOW, 1]);
  isLinked = true;
  // Waiting does not use up the fade: the first tick that can draw counts as 16 ms into it, and 16
  // + 134 = 150 ms is half the way.
  await clock.advance(400);
  fx.tick(clock.ticksMs());
  expect(shared.prevMix.value).toBeGreaterThan(0.9);
  await clock.advance(134);
  fx.tick(clock.ticksMs());
  expect(shared.prevMix.value).toBeCloseTo(0.5);
});

// Reduced motion makes tick go the whole way in one step; a jump does the same by moving the start
// infinitely far back.
test.each([
  ['motion', 'fade', true],
  ['a program for both', 'jump', false],
] as const)('without %s it stays as long, and gives way at once', (_, change, isReduced) => {
  const clock = fakeRuntime();
  const shared = sharedUniforms();
  let isLinked = false;
  const changeBy = () => (isLinked ? change : null);
  const fx = createLayerFx({ getShared: () => shared, changeBy, reduced: () => isReduced, clock });
  fx.target(0, 0);
  shared.layerMode.value = LAYER_SLOPE;
  fx.cross({ mode: LAYER_SNOW, cmap: new Texture(), vrange: new Vector2(0, 3), opacity: 0.78 });
  fx.tick(clock.ticksMs());
  expect(shared.prevMix.value).toBe(1);
  isLinked = true;
  fx.tick(clock.ticksMs());
  expect(shared.prevMix.value).toBe(0);
});

/*
 * Pins down how the top of the depth scale follows the snow, first as plain numbers through
 * depthTop, then in time through createDepthScale on a fake clock.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createDepthScale, depthTop } from './depth-scale.ts';

test.each([
  ['grows at once', [0.4, 1.3], 1, 1.5],
  ['stays over slightly thinner snow', [0.85], 1.25, 1.25],
  ['follows much thinner snow', [0.55], 1.5, 0.6],
  ['never ends below half a metre', [0.02], 2, 0.5],
  ['stays while nothing is known', [], 1, 1],
  ['does not follow the valleys while the tops are read', [0.55], 1.5, 1.5, true],
  ['grows with what is read', [1.8], 1.5, 2, true],
])('the scale %s', (_, depthsM, presentM, topM, isMore = false) => {
  // Traced for much thinner snow: 0.55 rounds up to 0.6, which lies below 0.7 × 1.5 = 1.05, so the
  // scale follows it down.
  expect(depthTop(depthsM, presentM, isMore)).toBe(topM);
});

test('a burst of snow changes the scale once, and a pointer on it holds it', async () => {
  const clock = fakeRuntime();
  let applied = 0;
  const scale = createDepthScale(clock, () => applied++);
  for (let i = 0; i < 8; i++) {
    scale.scheduleDepthScale();
    await clock.advance(100);
  }
  expect(applied).toBe(0);
  // The last call came at 700 ms and is due at 900.
  await clock.advance(200);
  expect(applied).toBe(1);
  scale.holdDepthScale(true);
  scale.setDepthScaleNow();
  expect(applied).toBe(1);
  scale.holdDepthScale(false);
  expect(applied).toBe(2);
});

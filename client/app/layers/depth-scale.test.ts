import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createDepthScale, type DepthFacts, depthTop } from './depth-scale.ts';

test.each<[string, Partial<DepthFacts>, number]>([
  ['grows at once', { cellDepthsM: [0.4, 1.3] }, 1.5],
  ['stays over slightly thinner snow', { cellDepthsM: [0.85], presentM: 1.25 }, 1.25],
  ['follows much thinner snow', { cellDepthsM: [0.55], presentM: 1.5 }, 0.6],
  ['never ends below half a metre', { cellDepthsM: [0.02], presentM: 2 }, 0.5],
  ['takes the whole range before any cell', { overviewDepthM: 2.1 }, 2.5],
  ['remembers the day', { usedM: 3 }, 3],
  ['stays while nothing is known', {}, 1],
])('the scale %s', (_, facts, topM) => {
  const all = { cellDepthsM: [], overviewDepthM: undefined, usedM: undefined, presentM: 1 };
  expect(depthTop({ ...all, ...facts })).toBe(topM);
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
  await clock.advance(200);
  expect(applied).toBe(1);
  scale.holdDepthScale(true);
  scale.setDepthScaleNow();
  expect(applied).toBe(1);
  scale.holdDepthScale(false);
  expect(applied).toBe(2);
});

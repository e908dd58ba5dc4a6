import { expect, test } from 'vitest';
import { computeShotNodeBudget, computeShotPixelRatio } from './shot-budgets.ts';

const desktop = { coarse: false, lowPerf: false, ios: false, memoryGB: 8 };
const phone = { ...desktop, coarse: true };
const iphone = { ...phone, ios: true };

test.each([
  ['a desktop', [1920, 1080, 1, 1], 16_384, desktop, [2, 3840, 2160]],
  ['with small buffers', [1920, 1080, 1, 1], 4096, desktop, [2, 3840, 2160]],
  ['with smaller ones', [1920, 1080, 1, 1], 2048, desktop, [1, 1920, 1080]],
  ['a sharp screen', [2560, 1440, 2, 2], 16_384, desktop, [2.25, 5760, 3240]],
  ['a wide screen', [3840, 2160, 1, 1], 16_384, desktop, [1.5, 5760, 3240]],
  ['a phone', [390, 844, 3, 1.5], 8192, iphone, [4, 1560, 3376]],
  ['no window', [0, 0, 0, 0], undefined, desktop, [2, 2, 2]],
] as const)('%s gets all the pixels that it bears', (_, window, side, profile, expected) => {
  const [width, height, devicePixelRatio, normalPixelRatio] = window;
  const { pixelRatio, bufW, bufH } = computeShotPixelRatio({
    ...profile,
    width,
    height,
    devicePixelRatio,
    normalPixelRatio,
    maxRenderbufferSize: side,
    maxTextureSize: side,
    maxViewportDims: side ? [side, side] : undefined,
  });
  expect([pixelRatio, bufW, bufH]).toEqual(expected);
});

test.each([
  ['a desktop', desktop, [1200, 1800, 768, 1400]],
  ['a phone', phone, [800, 1200, 300, 960]],
  ['a weak computer', { ...desktop, memoryGB: 4 }, [800, 1200, 300, 960]],
  ['an iPhone', iphone, [480, 1200, 300, 960]],
  ['a computer that tells no memory', { ...desktop, memoryGB: undefined }, [1200, 1800, 768, 1400]],
])('%s keeps what it has memory for', (_, profile, expected) => {
  const { maxNodes, heightsCap, picturesCap, fieldsCap } = computeShotNodeBudget(profile);
  expect([maxNodes, heightsCap, picturesCap, fieldsCap]).toEqual(expected);
});

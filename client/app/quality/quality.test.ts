import { expect, test } from 'vitest';
import { appleTouch, decideQuality } from './quality.ts';

const DESKTOP = {
  width: 1600,
  height: 900,
  devicePixelRatio: 2,
  coarse: false,
  ios: false,
  iosTablet: false,
  memoryGB: 8,
  lowPerf: false,
  slowNet: false,
};

test.each([
  ['a desktop', {}, 'fine', 2, true, 8],
  ['an unknown desktop', { memoryGB: undefined }, 'fine', 2, true, 8],
  ['a phone', { coarse: true, memoryGB: 4 }, 'coarse', 2, true, 4],
  ['a weak phone', { coarse: true, memoryGB: 2 }, 'low', 1, false, 2],
  ['one that struggled before', { lowPerf: true }, 'fine', 1, false, 8],
])('%s gets what it can bear', (_, facts, tier, pixelRatio, antialias, anisotropy) => {
  const quality = decideQuality({ ...DESKTOP, ...facts });
  expect(quality).toMatchObject({ tier, pixelRatio, antialias, anisotropy });
});

test.each([
  ['iPhone; CPU iPhone OS 18_0', 5, true, false],
  ['Macintosh; Intel Mac OS X 10_15_7', 5, true, true],
  ['Macintosh; Intel Mac OS X 10_15_7', 0, false, false],
  ['Linux; Android 15', 5, false, false],
])('"%s" with %d fingers', (userAgent, maxTouchPoints, ios, iosTablet) => {
  expect(appleTouch({ userAgent, maxTouchPoints })).toEqual({ ios, iosTablet });
});

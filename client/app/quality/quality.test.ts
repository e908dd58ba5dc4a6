import { expect, test } from 'vitest';
import { appleTouch, decideQuality } from './quality.ts';

const DESKTOP = {
  width: 1600,
  height: 900,
  devicePixelRatio: 2,
  coarse: false,
  screenPx: 900,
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
  ['a phone on its side', { coarse: true, screenPx: 430, width: 932, height: 360 }, true],
  ['a tablet that two pages share', { coarse: true, screenPx: 768, width: 380 }, false],
  ["a laptop's small window", { width: 390, height: 400 }, false],
])('%s is told by the device, not by its window', (_, facts, phone) => {
  expect(decideQuality({ ...DESKTOP, ...facts }).phone).toBe(phone);
});

test.each([
  ['iPhone; CPU iPhone OS 18_0', 5, true, false],
  ['Macintosh; Intel Mac OS X 10_15_7', 5, true, true],
  ['Macintosh; Intel Mac OS X 10_15_7', 0, false, false],
  ['Linux; Android 15', 5, false, false],
])('"%s" with %d fingers', (userAgent, maxTouchPoints, ios, iosTablet) => {
  expect(appleTouch({ userAgent, maxTouchPoints })).toEqual({ ios, iosTablet });
});

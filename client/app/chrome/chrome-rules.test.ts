/*
 * Checks the small rules behind the bar, the scale, the extras' popover and two stored settings,
 * mostly with tables of inputs and results. The geometry takes plain numbers, so no page is
 * needed, and the slow network choice reads a fake tab's storage.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { storedFloor } from '../menu/settings.ts';
import { startsSlow } from '../menu/slow-net.ts';
import { barZoom } from './bar-zoom.ts';
import { besideCard, goodiesPlace } from './goodies-place.ts';
import { scaleBar, scaleWanted } from './scale-bar.ts';

// 400 m at 3 m a pixel are 133 px. The third row keeps 20 m although that takes 400 px, more than
// the 200 asked for.
test.each([
  [3, 200, { px: 133, label: '400 m' }],
  [18.87, 200, { px: 106, label: '2 km' }],
  [0.05, 200, { px: 400, label: '20 m' }],
  [1500, 200, { px: 133, label: '200 km' }],
])('at %d m a pixel, the scale of at most %d px', (metresPerPx, longestPx, bar) => {
  expect(scaleBar(metresPerPx, longestPx)).toEqual(bar);
});

// A scale already shown stays under looser limits than a hidden one needs to appear: a polar angle
// of 0.25 keeps it but does not bring it, which prevents flicker at the border.
test.each([
  [false, 0.95, 0.15, false],
  [false, 0.97, 0.15, true],
  [false, 0.97, 0.25, false],
  [true, 0.92, 0.25, true],
  [true, 0.89, 0.1, false],
  [true, 1, 0.31, false],
])('scale shown: %s, flat %d, polar %d → %s', (isShown, flat, polarRad, wanted) => {
  expect(scaleWanted(isShown, flat, polarRad)).toBe(wanted);
});

// For 1084 px, 184 go to both compasses and their gaps, and 900 / 1000 gives 0.9. For 960 px that
// would be 0.776, below 0.8, so the bar goes wide: 920 / 1000.
test.each([
  [1600, { zoom: 1, isWide: false }],
  [1084, { zoom: 0.9, isWide: false }],
  [960, { zoom: 0.92, isWide: true }],
  [428, { zoom: 0.4, isWide: true }],
])('a bar of 1000 px in %d px', (available, expected) => {
  const { zoom, isWide } = barZoom({ natural: 1000, available, compass: 64 });
  expect({ zoom: Number(zoom.toFixed(3)), isWide }).toEqual(expected);
});

test('the extras stand centred on the bar, within the window', () => {
  const bar = { left: 100, top: 700, width: 700 };
  expect(goodiesPlace(bar, { left: 0, right: 900 }, 800)).toEqual({
    left: 14,
    width: 872,
    bottom: 108,
    isCompact: true,
  });
  expect(goodiesPlace({ ...bar, left: 350 }, { left: 0, right: 1400 }, 800)).toMatchObject({
    left: 240,
    width: 920,
    isCompact: false,
  });
});

test.each([
  ['a drawer', { left: 400, right: 1280 }, [414, 1266]],
  [
    'a card at the left',
    besideCard({ left: 0, right: 1280 }, { left: 200, right: 512 }),
    [526, 1266],
  ],
  [
    'a card at the right',
    besideCard({ left: 0, right: 1280 }, { left: 800, right: 1112 }),
    [14, 786],
  ],
])('the extras stand whole beside %s', (_, free, span) => {
  // The bar is wider than each free span, so the popover fills the span less 14 px at both ends.
  const { left, width } = goodiesPlace({ left: 108, top: 722, width: 1064 }, free, 800);
  expect([left, left + width]).toEqual(span);
});

test.each([
  [null, 5],
  ['0', 0],
  ['10', 10],
  ['11', 5],
  ['', 5],
  ['x', 5],
])('a stored snow threshold of %j is %d cm', (text, floorCm) => {
  expect(storedFloor(text)).toBe(floorCm);
});

test("the tab's choice of slow network mode counts before what the browser thinks", () => {
  const { tab } = fakeRuntime();
  expect(startsSlow(tab, { effectiveType: '4g' })).toBe(false);
  expect(startsSlow(tab, { effectiveType: '3g' })).toBe(true);
  tab.write('brelkan.slow', '0');
  expect(startsSlow(tab, { saveData: true })).toBe(false);
});

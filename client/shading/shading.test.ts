/*
 * Pins the numbers behind the colours of slopes, snow change, contours and avalanche risk. Tables
 * of inputs run through the shading functions, and whole strings or byte values stand for the
 * legend strips and a lookup texture, so a changed threshold or colour has to be changed here too.
 * The cases gather at the edges: just beside a limit, past a clamp, and at NaN for an unknown
 * reading.
 */
import { expect, test } from 'vitest';
import { avySwatch, boundaryMsa, C, lnRR, riskClass } from './avy-classes.ts';
import { contourMpp, contourRung, contourStep, labelFrame, labelMppStep } from './contours.ts';
import { makeLandcoverLUT } from './lookup-textures.ts';
import {
  CMAPS,
  layerSwatch,
  powderBarCm,
  powderBarCss,
  powderBarX,
  powderT,
  turbo,
} from './ramps.ts';
import {
  applySlopeGain,
  slopeBandHex,
  slopeBandIndex,
  slopeBarPos,
  slopeFootK,
  slopeGainM,
  slopeReachM,
  slopeRuns,
  slopeSkiReachM,
  slopeSwatch,
} from './slope.ts';

const { NaN: unknown } = Number;

// At 90 degrees no band's upper limit lies above the slope, so the bar position is its end, 7,
// while the index stays at 6. At 29.99 the position is 29.99 / 30 = 0.99967.
test.each([
  [-5, 0, 0, 0xffffff],
  [29.99, 0, 0.99967, 0xffffff],
  [32.5, 1, 1.5, 0x33cc33],
  [65, 6, 6, 0xb04dff], // the line colour: the fill is too dark for a line
  [90, 6, 7, 0xb04dff],
  [unknown, -1, unknown, 0xffffff],
])('%d degrees', (deg, band, position, colour) => {
  expect(slopeBandIndex(deg)).toBe(band);
  expect(slopeBandHex(band)).toBe(colour);
  if (Number.isNaN(position)) expect(slopeBarPos(deg)).toBeNaN();
  else expect(slopeBarPos(deg)).toBeCloseTo(position, 4);
});

// A run ends on the sample that starts the next. In the last case the NaN at 0 joins the 31 after
// it and the NaN at 2 is passed over, so band 1 runs from 0 to 3.
test.each([
  [[], []],
  [[10], [[0, 0, 0]]],
  [[unknown, unknown], [[0, 1, 0]]],
  [
    [10, 31, 31],
    [
      [0, 1, 0],
      [1, 2, 1],
    ],
  ],
  [[10, 10, 31], [[0, 2, 0]]],
  [
    [unknown, 31, unknown, 36, 36],
    [
      [0, 3, 1],
      [3, 4, 2],
    ],
  ],
])('slopes %j make the runs %j', (slopes, runs) => {
  expect(slopeRuns(slopes).map(({ i0, i1, band }) => [i0, i1, band])).toEqual(runs);
});

test('slopes are measured over the stretch that the survey resolves', () => {
  expect([5.15, 30.9, 61.8, 123.6, 1, 0].map(slopeFootK)).toEqual([4, 4, 2, 1, 8, unknown]);
  const reaches = [
    [0.8, 1.63, 0],
    [0.8, 6.5, 0],
    [5, 10.4, 0],
    [5, 41.7, 0],
    [30, 6.5, 0],
    [unknown, 20, unknown],
    [30, 20, 150],
    [30, 0, 30],
  ].map(([data, mesh, source]) => slopeReachM(data, mesh, source));
  // The coarser of survey and mesh counts on lidar ground: 4 × 1.63 = 6.52. Then 2.5 × 41.7 = 104
  // is capped at 80, and an unknown survey leaves 4 × 20 = 80 from the mesh.
  expect(reaches).toEqual([6.52, 20, 26, 80, 120, 80, 150, unknown]);
  expect([slopeSkiReachM(0.8, 1.63, 6.52), slopeSkiReachM(0.8, 6.5, 6.52)]).toEqual([15, 0]);
  expect([20, 40, 120, 200].map((reach) => Number(slopeGainM(30, reach).toFixed(4)))).toEqual([
    1, 1.1096, 1.3083, 1.34,
  ]);
  expect([applySlopeGain(14, 1.3), applySlopeGain(30, 1.2311).toFixed(2)]).toEqual([14, '35.40']);
});

test('strips show each layer in its own colours', () => {
  // Seven bands take 14.29% each. The rim has 12% of the last one, from 85.71% to 85.71 + 1.71 =
  // 87.43% before rounding.
  expect(slopeSwatch()).toBe(
    'linear-gradient(90deg, rgba(255,255,255,.12) 0.00% 14.29%,#33cc33 14.29% 28.57%,#e6e633 28.57% 42.86%,#ff9900 42.86% 57.14%,#e63333 57.14% 71.43%,#9933cc 71.43% 85.71%,#b04dff 85.71% 87.43%,#1a0040 87.43% 100.00%)',
  );
  expect(layerSwatch('terrain', 'avalanche')).toBe(avySwatch());
  expect(layerSwatch('snow', 'snow')).toContain('rgba(219,234,254,0) 0.0%');
  expect([layerSwatch('snow', 'off'), layerSwatch('sky', 'snow')]).toEqual([null, null]);
});

test('the change scale stretches its losses on the legend, not on the map', () => {
  // Zero stands at 0.294; an even scale from -15 to 120 would put it at 15 / 135 = 0.111.
  expect([-40, -15, -7.5, 0, 120, 200].map(powderBarX)).toEqual([0, 0, 0.147, 0.294, 1, 1]);
  expect([-1, 0, 0.294, 1, 2].map(powderBarCm)).toEqual([-15, -15, 0, 120, 120]);
  const css = powderBarCss().split('%,');
  expect([css.length, css[0], css.at(-1)]).toEqual([
    65,
    'linear-gradient(90deg, rgba(74,27,107,0.9) 0.00',
    'rgba(255,64,129,1) 100.00%)',
  ]);
  const alphas = [-50, -15, -5, 0, 1, 2, 100].map((cm) => CMAPS.powder(powderT(cm))[3]);
  expect(alphas.map((alpha) => Number(alpha.toFixed(2)))).toEqual([0.9, 0.9, 0.75, 0, 0, 0.4, 1]);
  expect(turbo(-1)).toEqual(turbo(0));
  expect([...(makeLandcoverLUT().image.data as Uint8Array).subarray(0, 44)].slice(40)).toEqual([
    0, 100, 0, 230,
  ]);
});

test.each([
  [0, 10, 50, 50],
  [unknown, 10, 50, 50],
  [60, 250, 1000, 1000],
  [200, 1000, 4000, 1000],
  [300, 2000, 4000, 2000],
])('contours at %d m a pixel', (mpp, minor, index, label) => {
  expect(contourStep(mpp)).toEqual({ minor, index, label });
});

test('contours hand over at their scale, and their numbers read eastward', () => {
  expect(contourMpp(1060.13, 900, 46)).toBeCloseTo(1, 5);
  expect([2.4999, 2.5, 5, 6.25, 250].map(contourRung)).toEqual([0, 1, 2, 3, 9]);
  // The two sides of 2^0.25 = 1.18921, halfway between 1 and √2 by ratio.
  expect([1.189, 1.2, 0.5].map(labelMppStep)).toEqual([1, Math.SQRT2, 0.5]);
  expect(labelFrame(0, 0)).toBeNull();
  expect(labelFrame(1, 0)).toEqual({ tx: 0, tz: 1, upX: 1, upZ: 0, uphillTop: true });
  // The text's up side points to -z, against the input direction, so that it still reads toward
  // +x; hence uphillTop is false.
  expect(labelFrame(0, 1)).toEqual({ tx: 1, tz: 0, upX: 0, upZ: -1, uphillTop: false });
  expect(labelFrame(0, -1)).toMatchObject({ tx: 1, uphillTop: true });
});

test('the avalanche model meets its anchor and its published boundaries', () => {
  expect(C).toBeCloseTo(-5.282486, 6);
  expect(lnRR(33, 3, 1e9, 1)).toBeCloseTo(Math.log(6.7), 12);
  expect(lnRR(20, 3, 0, 0)).toBeCloseTo(-3.614779, 6);
  expect(lnRR(38, 3, 200, 0.5)).toBeCloseTo(1.940168, 6);
  // Inputs out of range count as the nearest limit: 20 and 45 degrees, -1000 and 960.
  expect([lnRR(-1, 4, -5000, 0), lnRR(90, 4, 5000, 0)]).toEqual([
    lnRR(20, 4, -1000, 0),
    lnRR(45, 4, 960, 0),
  ]);
  expect([unknown, Infinity, -Infinity].map(riskClass)).toEqual([-1, -1, -1]);
  const boundaries = (dl: number) => [0.87, 2.5, 6.7].map((rr) => boundaryMsa(rr, dl)?.toFixed(3));
  expect(boundaries(1)).toEqual(['36.032', '41.970', undefined]);
  expect(boundaries(3)).toEqual(['25.444', '29.865', '33.000']);
  expect(boundaries(4)).toEqual(['0.000', '23.605', '27.885']);
  // Pairs on either side of the boundaries above for level 3: 25.444, 29.865 and 33.000.
  const classes = [25.4, 25.5, 29.8, 29.9, 32.9, 33.1].map((deg) =>
    riskClass(lnRR(deg, 3, 1e9, 1)),
  );
  expect(classes).toEqual([0, 1, 1, 2, 2, 3]);
});

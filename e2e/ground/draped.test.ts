/*
 * Draws lines over a ridge in the page and judges them by `rows`, which gives the width covered in
 * each row of the screen, from the bottom. The sum of the rows is the line's area in CSS pixels
 * when the pixel ratio is 1, and runs of covered rows show its dashes. Each call builds its own
 * scene, so the views share nothing.
 */
import { expect, type Lab, test } from '../harness.ts';
import type { View } from './draped.page.ts';

const load = (lab: Lab) =>
  lab.load<typeof import('./draped.page.ts')>('e2e/ground/draped.page.ts').rows;

type Line = NonNullable<View['line']>;

/** Northwards over the ridge, a point every 10 m. */
const OVER: Line = Array.from({ length: 61 }, (_, i) => [0, 300 - 10 * i]);
const BEHIND: Line = [
  [-100, -200],
  [100, -200],
];
const FROM_SOUTH: View['eye'] = [500, 900];
const sum = (widths: number[]) => widths.reduce((a, b) => a + b, 0);

test('a line over a ridge is as wide on the screen near and far, at any pixel ratio', async ({
  lab,
}) => {
  const rows = load(lab);
  for (const pixelRatio of [1, 2]) {
    const widths = await rows({ pixelRatio, ridgeM: 150, line: OVER, eye: FROM_SOUTH });
    // The two outermost rows at either end go, as the line's ends may cover them only in part.
    const drawn = widths.filter((width) => width > 0).slice(2, -2);
    expect(drawn.length).toBeGreaterThan(20 * pixelRatio);
    for (const width of drawn) expect(Math.abs(width - 3.6)).toBeLessThan(0.15);
  }
});

test('a ridge hides the line behind it, but not one that runs through the ground', async ({
  lab,
}) => {
  const rows = load(lab);
  const view = { line: BEHIND, eye: FROM_SOUTH };
  // Flat ground first shows that the line is in view at all, so that the 0 below can only come
  // from the ridge.
  expect(sum(await rows({ ...view, ridgeM: 0 }))).toBeGreaterThan(50);
  expect(sum(await rows({ ...view, ridgeM: 150 }))).toBe(0);
  expect(sum(await rows({ ...view, ridgeM: 150, style: { chord: true } }))).toBeGreaterThan(50);
});

test('a line follows the ground when finer heights land', async ({ lab }) => {
  const rows = load(lab);
  const view = { line: OVER, eye: FROM_SOUTH, ridgeM: 150 };
  const right = await rows(view);
  // The line is laid over a ridge of 60 m while the ground is drawn with 150 m; unless it is told,
  // part of it stays buried.
  const landed = { ...view, firstRidgeM: 60 };
  expect(Math.abs(sum(await rows(landed)) - sum(right))).toBeLessThan(1);
  expect(sum(await rows({ ...landed, redrape: false }))).toBeLessThan(0.8 * sum(right));
});

/**
 * The first and last dash are dropped because they may be cut off: rows read as "## ### #" give
 * [3].
 */
const dashesOf = (widths: number[]) =>
  widths
    .map((width) => (width > 1 ? '#' : ' '))
    .join('')
    .trim()
    .split(/ +/)
    .slice(1, -1)
    .map((dash) => dash.length);

test('dashes are as long on the screen from any height', async ({ lab }) => {
  const rows = load(lab);
  for (const heightM of [500, 2000]) {
    // The points scale with the height of the eye, so the line fills the same share of the screen
    // each time.
    const line: Line = [0.2, 0.1, 0, -0.1, -0.2].map((part) => [0, part * heightM]);
    const widths = await rows({ line, ridgeM: 0, eye: [heightM, 0], style: { dash: 1 } });
    const dashes = dashesOf(widths);
    expect(dashes.length).toBeGreaterThan(1);
    for (const dash of dashes) expect(Math.abs(dash - 8.7)).toBeLessThan(1.5);
  }
});

test('dashes stay even far along a line', async ({ lab }) => {
  // The line starts 3200 m south and the eye looks straight down from 500 m, so only a stretch
  // some 3 km along it is in view.
  const line = Array.from({ length: 70 }, (_, i): [number, number] => [0, 3200 - 50 * i]);
  const view = { line, ridgeM: 0, eye: [500, 0] as View['eye'], style: { dash: 1 } };
  const dashes = dashesOf(await load(lab)(view));
  expect(dashes.length).toBeGreaterThan(3);
  expect(Math.max(...dashes) - Math.min(...dashes)).toBeLessThan(3);
});

test('a line that ends behind the viewer keeps its width', async ({ lab }) => {
  const rows = load(lab);
  const view = { ridgeM: 0, eye: [200, 600] as View['eye'], style: { chord: true } };
  const ends: Line = [
    [-60, -500],
    [400, 3000],
  ];
  // The same course in 70 short pieces, from (-60, -500) to (400, 3000), serves as the measure for
  // the single long one that passes behind the eye at z = 600.
  const between = Array.from({ length: 71 }, (_, i): [number, number] => [
    -60 + (460 * i) / 70,
    -500 + 50 * i,
  ]);
  const [bare, dense] = [
    await rows({ ...view, line: ends }),
    await rows({ ...view, line: between }),
  ];
  expect(Math.abs(sum(bare) / sum(dense) - 1)).toBeLessThan(0.03);
});

test('a line keeps its width from hairpin to hairpin', async ({ lab }) => {
  const line = [-100, -50, 0, 50, 100].map((z, i): [number, number] => [i % 2 ? 80 : -80, z]);
  const covered = sum(await load(lab)({ line, ridgeM: 0, eye: [500, 0] }));
  // Four legs of about 168 m make 671 m. The view of 46 degrees shows about 424 m on 128 pixels,
  // so the line is about 202 pixels long, and area over length gives its width.
  const lengthPx = (4 * Math.hypot(160, 50) * 128) / (2 * 500 * Math.tan((23 * Math.PI) / 180));
  expect(covered / lengthPx).toBeCloseTo(3.6, 0);
});

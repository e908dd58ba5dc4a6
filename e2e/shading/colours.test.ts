import { expect, test } from '../harness.ts';

test('the map draws the colours that its legends and readouts name', async ({ lab }) => {
  const page = lab.load<typeof import('./colours.page.ts')>('e2e/shading/colours.page.ts');
  expect(await page.slopeGain()).toEqual([]);
  expect(await page.slopeFoot()).toEqual([]);
  expect(await page.aspect()).toEqual([]);
  expect(await page.landcover()).toEqual([]);
  expect(await page.ramps()).toEqual([]);
  expect(await page.avalanche()).toEqual([]);
  expect(await page.covers()).toEqual([]);
  // The rim of the steepest band lies over the line at 65 degrees, less than a pixel to each side.
  const rim = await page.slope();
  expect(rim.map(({ input }) => input[0])).toEqual([65]);
  expect(rim[0].drawn).toEqual([176, 77, 255, 255]);
});

test('contours keep their distance on the screen, and hand over without a gap', async ({ lab }) => {
  const { contours } = lab.load<typeof import('./colours.page.ts')>('e2e/shading/colours.page.ts');
  const lines = (ink: number[]) =>
    ink.flatMap((here, px) =>
      here > 0.15 && here >= ink[px - 1] && here > ink[px + 1] ? [px] : [],
    );
  // 10 m lines at 1 m a pixel, the index line each 50 m heavier.
  const near = await contours(1);
  expect(lines(near).slice(0, 6)).toEqual([10, 20, 30, 40, 50, 60]);
  expect(near[50]).toBeGreaterThan(near[40]);
  expect(near[45]).toBe(0);
  expect(Math.max(...(await contours(1, true)))).toBe(0);
  // Far out the same rule draws 500 m lines.
  expect(lines(await contours(100)).slice(0, 4)).toEqual([5, 10, 15, 20]);
  for (const mpp of [2.5, 5, 12.5, 60, 250]) {
    const ink = await contours(mpp);
    expect(Math.max(...ink)).toBeGreaterThan(0.1);
    expect(Math.max(...ink)).toBeLessThan(0.55);
  }
});

/*
 * Tests the keys that change layers: once on a small menu made in `keys.page.ts`, and once on the
 * real page, where the focus must return.
 */
import { answering, expect, test } from '../harness.ts';

test('a key steps through the layers that can be chosen, and passes over the others', async ({
  lab,
}) => {
  const { steps } = lab.load<typeof import('./keys.page.ts')>('e2e/app/keys.page.ts');
  // Nothing is on at first. Slope is skipped for Aspect, then Land cover is skipped and the round
  // starts again at Off.
  expect(await steps(3, ['slope', 'landcover'])).toEqual([
    'Terrain: Aspect, aspect is on',
    'Terrain: Off, off is on',
    'Terrain: Aspect, aspect is on',
  ]);
});

test('the window of days gives the keys back to its button, also when one of them shows another layer', async ({
  site,
}) => {
  const page = await site('#powder,@46.97_11.1,d14k,v2', {
    viewport: { width: 1280, height: 800 },
  });
  await answering(page);
  const button = page.locator('#bar [data-layer="powder"]');
  await button.press('Enter');
  await page.locator('#layerSince [data-days="2"]').press('b');
  await page.locator('#bar [data-layer="snow"].on').waitFor();
  expect(await button.evaluate((each) => each === document.activeElement)).toBe(true);
});

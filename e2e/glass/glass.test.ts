// PICTURES=folder npm run page -- e2e/glass keeps what the browser and what the map draws.
import { join } from 'node:path';
import { expect, labIn, test } from '../harness.ts';

const { PICTURES } = process.env;

test('the map frosts panels as the browser does, draws only when they move, and leaves them to it without a context', async ({
  open,
}) => {
  const lab = await labIn(await open({ isFrosted: true }));
  const { page } = lab;
  const glass = lab.load<typeof import('./glass.page.ts')>('e2e/glass/glass.page.ts');
  const seen = async (by: string) => {
    // Without PICTURES the path stays unset, and the screenshot is only returned, not kept.
    const path = PICTURES && join(PICTURES, `glass-${by}.png`);
    return glass.squares((await page.screenshot({ path })).toString('base64'));
  };
  /** Squares of which a colour differs by more than a glance forgives. */
  const unlike = (a: number[][], b: number[][]) =>
    a.flatMap((colour, at) => {
      // The channel that is furthest off decides, so a shift in one colour isn't averaged away.
      const off = Math.max(...colour.map((value, channel) => Math.abs(value - b[at][channel])));
      // A row holds 32 squares, which needs a page 320 pixels wide: index 75 is reported as
      // 110,20.
      return off > 16 ? [`${10 * (at % 32)},${10 * Math.floor(at / 32)}: ${off.toFixed(0)}`] : [];
    });

  await glass.drawMap();
  // This picture has to be taken before `frost`, while no glass exists and the browser still does
  // the frosting.
  const byBrowser = await seen('browser');
  await glass.frost();
  const byMap = await seen('map');
  expect(unlike(byMap, byBrowser)).toEqual([]);

  expect(await glass.drawsFor()).toEqual([false, true, true, false]);
  expect(await glass.asksForWords()).toBe(true);

  await glass.loseContext();
  expect(await page.locator(':root.mg').count()).toBe(0);
  // A new glass on the lost context must not claim the panels either, so the class stays off until
  // the context is back.
  await glass.frost();
  expect(await page.locator(':root.mg').count()).toBe(0);
  await glass.restoreContext();
  await page.evaluate(() => document.getElementById('moving')?.style.removeProperty('--x'));
  expect(await page.locator(':root.mg').count()).toBe(1);
});

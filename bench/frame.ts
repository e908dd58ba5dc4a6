// What a whole frame costs the graphics card: its time when everything is drawn in software, where shaders and
// triangles show. The script behind a frame is what `turn-site` measures.
import type { Browser } from 'playwright-core';
import { startClockAt, TEST_NOW_MS } from '../e2e/test-world.ts';
import type { Bench } from './lab/take.ts';
import { VIEW, withTwoSites } from './lab/two-sites.ts';

const VIEWS = {
  'Snow from 14 km': '#snow,alps,@47_11.15,d14k,t65,v2',
  'Snow from 5 km': '#snow,alps,@47_11.15,d5k,t60,v2',
  'Snow from above': '#snow,alps,@47_11.15,d14k,t0,v2',
  Slope: '#slope,alps,@47_11.15,d14k,t65,v2',
};
const FRAMES = 5;
/** For pictures and fades, which come after the ground. */
const SETTLE_MS = 8000;

async function openView(browser: Browser, address: string) {
  const page = await browser.newPage({ viewport: VIEW, serviceWorkers: 'block' });
  await page.addInitScript(startClockAt, TEST_NOW_MS);
  await page.addInitScript(() => {
    localStorage['brelkan.refLengthCm'] = '1'; // or a card greets the new reader
    localStorage['brelkan.snow'] = '0'; // none falls
    sessionStorage['brelkan.slow'] = '0'; // or a busy machine passes for a slow network
  });
  await page.goto(address);
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 120_000 });
  await page.evaluate(() => brelkan.view.settled());
  await page.waitForTimeout(SETTLE_MS);
  return page;
}

export const benchFrame: Bench = (take) =>
  withTwoSites('dist', async ({ browser, own }) => {
    for (const [name, view] of Object.entries(VIEWS)) {
      const page = await openView(browser, `${own}?overview=0${view}`);
      await take(async () => {
        const { ms, triangles } = await page.evaluate((frames) => {
          const { renderer, scene, camera } = brelkan;
          const gl = renderer.getContext();
          const draw = () => {
            const startMs = performance.now();
            renderer.render(scene, camera);
            // Waits for the last pixel.
            gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
            return performance.now() - startMs;
          };
          draw();
          const ms = Math.min(...Array.from({ length: frames }, draw));
          return { ms, triangles: renderer.info.render.triangles };
        }, FRAMES);
        return [{ name, value: `${ms.toFixed(0)} ms, ${triangles} triangles` }];
      });
      await page.close();
    }
  });

// What the panels' frost costs while the whole page turns: drawn by the map, and by the browser's own filters.
// All is drawn but the ground, which costs both the same and would drown them.
import type { Browser, Page } from 'playwright-core';
import type { Bench, Figure } from './lab/take.ts';
import { openTurned, settle } from './lab/turned-site.ts';
import { FRAMES, START_DEG, turn } from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

const KINDS = [
  { kind: 'map', name: 'the map' },
  { kind: 'css', name: 'the browser' },
] as const;

/** The frost is drawn by triangles without an index, which a page that turns leaves out with the ground. */
const drawPasses = (page: Page) =>
  page.addInitScript(() => {
    WebGL2RenderingContext.prototype.drawArrays = function (mode, first, count) {
      this.drawArraysInstanced(mode, first, count, 1);
    };
  });

/** Milliseconds of all processors so far: drawing in software is work like any other. */
async function processors(browser: Browser): Promise<() => Promise<number>> {
  const session = await browser.newBrowserCDPSession();
  return async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    return 1000 * processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  };
}

export const benchGlass: Bench = (take) =>
  withTwoSites('dist', async ({ browser, own }) => {
    const spentMs = await processors(browser);
    const pages: { name: string; page: Page }[] = [];
    for (const { kind, name } of KINDS) {
      const page = await openTurned(browser, `${own}?overview=0&glass=${kind}`, drawPasses);
      // Snow that falls draws frames of its own.
      await page.evaluate(() => brelkan.snow.setHold(true));
      pages.push({ name, page });
    }
    await pages[0].page.locator(':root.mg').waitFor({ state: 'attached' });
    const turnFromStart = async (page: Page) => {
      await settle(page, START_DEG);
      const startMs = await spentMs();
      const { scriptMs } = await turn(page);
      return { scriptMs, wholeMs: ((await spentMs()) - startMs) / FRAMES };
    };
    for (const { page } of pages) await turnFromStart(page); // warms up
    // In turns, so that a busy machine slows both.
    await take(async () => {
      const figures: Figure[] = [];
      for (const { name, page } of pages) {
        const { scriptMs, wholeMs } = await turnFromStart(page);
        figures.push(
          { name: `Script a frame, panels frosted by ${name}`, value: `${scriptMs.toFixed(2)} ms` },
          { name: 'All processors, drawing included', value: `${wholeMs.toFixed(1)} ms` },
        );
      }
      return figures;
    });
  });

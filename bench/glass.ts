// What the panels' frost costs while the whole page turns: drawn by the map, and by the browser's own filters.
// All is drawn but the ground, which costs both the same and would drown them.
import type { Browser, Page } from 'playwright-core';
import { openTurned, settle } from './lab/turned-site.ts';
import { FRAMES, START_DEG, turn } from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

/** In turns, so that a busy machine slows both. */
const RUNS = 3;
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

const median = (values: readonly number[]) => [...values].sort((a, b) => a - b)[values.length >> 1];

export async function benchGlass(): Promise<{ name: string; value: string }[]> {
  return withTwoSites('dist', async ({ browser, own }) => {
    const spentMs = await processors(browser);
    const pages: { name: string; page: Page; scriptMs: number[]; wholeMs: number[] }[] = [];
    for (const { kind, name } of KINDS) {
      const page = await openTurned(browser, `${own}?overview=0&glass=${kind}`, drawPasses);
      // Snow that falls draws frames of its own.
      await page.evaluate(() => brelkan.snow.setHold(true));
      pages.push({ name, page, scriptMs: [], wholeMs: [] });
    }
    await pages[0].page.locator(':root.mg').waitFor({ state: 'attached' });
    for (let run = 0; run <= RUNS; run++) {
      for (const { page, scriptMs, wholeMs } of pages) {
        await settle(page, START_DEG);
        const startMs = await spentMs();
        const cost = await turn(page);
        const endMs = await spentMs();
        if (!run) continue; // the first warms up
        scriptMs.push(cost.scriptMs);
        wholeMs.push((endMs - startMs) / FRAMES);
      }
    }
    return pages.flatMap(({ name, scriptMs, wholeMs }) => [
      {
        name: `Script a frame, panels frosted by ${name}`,
        value: `${median(scriptMs).toFixed(2)} ms`,
      },
      { name: 'All processors, drawing included', value: `${median(wholeMs).toFixed(1)} ms` },
    ]);
  });
}

// Waits for the browser to have the site on the device.
import type { Page } from 'playwright-core';
import type {} from '../client/app/page-handle.ts';
import { classify } from '../client/sw/routes.ts';

/** The worker keeps these, and the page itself. */
function isKeptFile(address: string): boolean {
  const source = classify(new URL(address).pathname.slice(1), false);
  return source !== null && source !== 'shell';
}

/** Until then a page without a network would lack what this one has read. */
export async function siteIsKept(page: Page): Promise<void> {
  for (;;) {
    const files = await page.evaluate(() => {
      const read = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      const came = read.filter(({ responseStatus }) => responseStatus === 200);
      const files = new Set([...came.map(({ name }) => name), ...brelkan.nq.landed]);
      return [...files].filter((url) => url.startsWith(origin));
    });
    const isKept = await page.evaluate(async (urls) => {
      const { outerHTML } = document.querySelector('meta[name=build]')!;
      const saved = await caches.match('/index.html');
      const all = await Promise.all(urls.map((url) => caches.match(url)));
      return all.every(Boolean) && (await saved?.text())?.includes(outerHTML) === true;
    }, files.filter(isKeptFile));
    if (isKept) return;
    await page.waitForTimeout(200);
  }
}

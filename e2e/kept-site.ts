// Waits for the browser to have the site on the device.
import type { Page } from 'playwright-core';

/** Storing many files, the worker may pause for so long. */
const REST_MS = 4000;

export async function siteIsKept(page: Page): Promise<void> {
  const count = () =>
    page.evaluate(async () => {
      const stores = await Promise.all((await caches.keys()).map((name) => caches.open(name)));
      const files = await Promise.all(stores.map((store) => store.keys()));
      return files.flat().length;
    });
  await page.waitForFunction(() => caches.match('/index.html').then(Boolean));
  for (let last = -1, now = await count(); now !== last; now = await count()) {
    last = now;
    await page.waitForTimeout(REST_MS);
  }
}

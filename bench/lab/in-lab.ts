// A blank page in a real browser, which runs single modules of this repository.
import { chromium, type Page } from 'playwright-core';
import { createServer } from 'vite';
import { ensureChromium } from '../../scripts/chromium.mjs';

/**
 * Each call starts a server and a browser of its own and closes both even when `use` throws, so
 * nothing that `use` answers may still need the page.
 */
export async function inLab<Answer>(use: (page: Page) => Promise<Answer>): Promise<Answer> {
  const lab = await createServer({
    configFile: false,
    logLevel: 'error',
    cacheDir: '.cache/bench',
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  });
  const browser = await chromium.launch({ executablePath: ensureChromium() });
  try {
    await lab.listen();
    // Port 0 lets the system choose a free port, so the address is known only once `listen` is
    // through.
    const page = await browser.newPage({
      baseURL: lab.resolvedUrls?.local[0],
      viewport: { width: 1920, height: 1080 },
    });
    await page.goto('/e2e/lab.html');
    // Without this `await`, `finally` would close the browser while `use` still works in it.
    return await use(page);
  } finally {
    await browser.close();
    await lab.close();
  }
}

/** What a function of a module answers there. */
export const callInLab = <Answer>(page: Page, path: string, name: string, ...args: unknown[]) =>
  page.evaluate(
    (call) =>
      (window as unknown as { callModule(call: unknown): Promise<Answer> }).callModule(call),
    [path, name, args],
  );

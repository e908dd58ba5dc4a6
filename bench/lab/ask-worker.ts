// Measures in a real browser: a module runs there as a worker and answers one message.
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { ensureChromium } from '../../scripts/chromium.mjs';

/** `files` are served beside the repository's own, by their names. */
export async function askWorker<Answer>(
  module: string,
  message: unknown,
  files: Record<string, Buffer> = {},
): Promise<Answer> {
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
    const page = await browser.newPage({ baseURL: lab.resolvedUrls?.local[0] });
    for (const [name, body] of Object.entries(files)) {
      await page.context().route(`**/${name}`, (route) => route.fulfill({ body }));
    }
    await page.goto('/e2e/lab.html');
    return await page.evaluate(
      ([url, data]) =>
        new Promise<Answer>((resolve, reject) => {
          const worker = new Worker(url as string, { type: 'module' });
          worker.onmessage = (event) => resolve(event.data);
          worker.onerror = (event) => reject(new Error(event.message));
          worker.postMessage(data);
        }),
      [`/${module}`, message],
    );
  } finally {
    await browser.close();
    await lab.close();
  }
}

// What it costs to decode the snow of one cell, beside what the browser takes to inflate the file.
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { encodeNq1, gzipStill } from '../sample/formats/nq1.ts';
import { fractal } from '../sample/ground/noise.ts';
import { ensureChromium } from '../scripts/chromium.mjs';
import type { DecodeTimes } from './decode.page.ts';

const SIDE = 360;

/** Depths in whole centimetres over hills, as the forecast has them: code 1 is 0, then millimetres. */
function snowField(): Buffer {
  const codes = Uint16Array.from({ length: SIDE * SIDE }, (_, at) => {
    const hills = fractal((at % SIDE) / 90, Math.floor(at / SIDE) / 90, 7, 1);
    return 1 + 10 * Math.max(0, Math.round(120 + 120 * hills));
  });
  return gzipStill(encodeNq1({ w: SIDE, h: SIDE, frames: [codes], scale: 0.001, offset: 0 }));
}

export async function benchDecode(): Promise<{ name: string; value: string }[]> {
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
    await page.context().route('**/field.nq.gz', (route) => route.fulfill({ body: snowField() }));
    await page.goto('/e2e/lab.html');
    const { inflateMs, decodeMs } = await page.evaluate(
      () =>
        new Promise<DecodeTimes>((resolve, reject) => {
          const worker = new Worker('/bench/decode.page.ts', { type: 'module' });
          worker.onmessage = ({ data }) => resolve(data);
          worker.onerror = ({ message }) => reject(new Error(message));
          worker.postMessage('/field.nq.gz');
        }),
    );
    const ratio = (decodeMs / inflateMs).toFixed(2);
    return [
      { name: `Decoding a ${SIDE} x ${SIDE} snow field`, value: `${decodeMs.toFixed(2)} ms` },
      { name: 'The same beside inflating it alone', value: `${ratio} times as long` },
    ];
  } finally {
    await browser.close();
    await lab.close();
  }
}

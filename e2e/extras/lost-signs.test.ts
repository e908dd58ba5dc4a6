import { chromium } from 'playwright-core';
import { ensureChromium } from '../../scripts/chromium.mjs';
import { expect, labIn, test } from '../harness.ts';

/** Canvases lie in graphics memory, as on a phone. */
const ACCELERATED = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--ignore-gpu-blocklist',
  '--enable-gpu-rasterization',
];

test('signs are there again after the browser has lost its graphics memory', async () => {
  const browser = await chromium.launch({
    executablePath: ensureChromium(),
    args: ACCELERATED,
    ignoreDefaultArgs: ['--disable-gpu'],
  });
  try {
    const { page, load } = await labIn(await browser.newPage());
    const { draw } = load<typeof import('./lost-signs.page.ts')>('e2e/extras/lost-signs.page.ts');
    const painted = await draw();
    expect(painted).toBeGreaterThan(400);
    const restored = page.evaluate(
      () => new Promise((done) => addEventListener('contextrestored', () => done(1), true)),
    );
    await (await browser.newBrowserCDPSession()).send('Browser.crashGpuProcess');
    await restored;
    expect(await draw()).toBe(painted);
  } finally {
    await browser.close();
  }
});

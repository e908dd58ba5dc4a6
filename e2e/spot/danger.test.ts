import { answering, expect, test } from '../harness.ts';

test('a tapped slope says that its danger is not known while the link is weak, and tells it in the open card after', async ({
  site,
}) => {
  const page = await site('?lon=11.05&lat=46.95&d=3000', {
    viewport: { width: 390, height: 664 },
    isMobile: true,
    hasTouch: true,
  });
  await page.route(/\/desk[^/]*\.js/, (route) => route.abort());
  await page.route(/\/avalanche\/[\d-]+\.json/, (route) => route.fulfill({ status: 503 }));
  await answering(page);
  await page.touchscreen.tap(195, 230);
  const said = () => page.locator('#spotBody').innerText({ timeout: 60_000 });
  await expect.poll(said, { timeout: 90_000 }).toContain('Avalanche danger unknown');

  await page.unroute(/\/desk[^/]*\.js/);
  await expect.poll(said, { timeout: 90_000 }).toMatch(/bulletin for .* could not be read/);

  await page.unroute(/\/avalanche\/[\d-]+\.json/);
  await expect.poll(said, { timeout: 90_000 }).toMatch(/^Danger level · Main ridge west/);
}, 360_000);

import { expect, test } from '../harness.ts';

test('a finger opens the card of the nearest hut, which goes with the switch of the huts', async ({
  site,
}) => {
  const phone = { viewport: { width: 390, height: 700 }, hasTouch: true, isMobile: true };
  const page = await site('#off,@46.997_11.14,d5k,t50,-webcams,-transit,-stations,v2', phone);
  await page.waitForFunction(() => globalThis.brelkan?.S.frame, null, { timeout: 100_000 });
  const signAt = () =>
    page.evaluate(() => {
      for (let y = 120; y < 500; y += 8) {
        for (let x = 20; x < 330; x += 8) {
          if (brelkan.mapOv.hoverHut(x, y)) return [x, y];
        }
      }
      return null;
    });
  await expect.poll(signAt, { timeout: 100_000 }).not.toBeNull();
  const [x = 0, y = 0] = (await signAt()) ?? [];
  await page.touchscreen.tap(x, y);
  const card = page.locator('#ovCard.open');
  await expect.poll(() => card.textContent()).toMatch(/Restaurant.*elevation\d,\d+ m/);

  await page.evaluate(() => document.querySelector<HTMLElement>('[data-ov=huts]')?.click());
  await expect.poll(() => card.count()).toBe(0);
  await expect.poll(signAt).toBeNull();
});

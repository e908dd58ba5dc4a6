import { expect, test } from '../harness.ts';

test('a piste glows, has a card, and goes with its switch, which a link and the device remember', async ({
  site,
}) => {
  const viewport = { width: 800, height: 500 };
  const page = await site('#off,@46.9963_11.1195,d9k,t55,-stations,v2', { viewport });
  await page.waitForFunction(() => globalThis.brelkan?.S.frame, null, { timeout: 100_000 });
  // Lines are found by where they would be drawn.
  await page.evaluate(() => {
    brelkan.renderer.render = (_, camera) => camera.updateMatrixWorld();
  });
  const pointOf = (name: string) =>
    page.evaluate((wanted) => {
      for (let y = 100; y < 400; y += 4) {
        for (let x = 420; x < 740; x += 4) {
          const isFree = document.elementFromPoint(x, y)?.tagName === 'CANVAS';
          const [words] = (isFree && brelkan.mapOv.hoverLine(x, y)) || [];
          if ((words as HTMLElement | undefined)?.textContent === wanted) return [x, y];
        }
      }
      return null;
    }, name);
  await expect.poll(() => pointOf('Eisgratabfahrt'), { timeout: 100_000 }).not.toBeNull();
  const [x = 0, y = 0] = (await pointOf('Eisgratabfahrt')) ?? [];
  await page.mouse.click(x, y);
  const card = page.locator('#sheetPlace.open');
  await expect
    .poll(() => card.textContent())
    .toMatch(/Easy run.*length1\.\d+ km.*statusopen · updated.*Stubaier/);

  await page.evaluate(() => document.querySelector<HTMLElement>('[data-ov=pistes]')?.click());
  await expect.poll(() => card.count()).toBe(0);
  expect(await pointOf('Eisgratabfahrt')).toBeNull();
  expect(page.url()).toContain('-pistes');
  expect(await page.evaluate(() => localStorage['brelkan.overlays'])).toContain('"pistes":false');
});

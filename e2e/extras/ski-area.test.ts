import { answering, expect, test } from '../harness.ts';

test('a link to a ski area opens its panel over the area, and neither a greeting nor a phone’s sheet stays in the way', async ({
  site,
}) => {
  const page = await site('?area=stubaier-gletscher', {
    viewport: { width: 800, height: 500 },
    permissions: ['geolocation'],
    geolocation: { latitude: 47.26, longitude: 11.39 },
  });
  await answering(page);
  const panel = page.locator('#sheetSkiArea.open');
  await expect
    .poll(() => panel.innerText(), { timeout: 100_000 })
    .toMatch(/Stubaier Gletscher.*Lifts\s+5 \/ 9 open.*Weather stations nearby/s);
  const lookPoint = () =>
    page.evaluate(() => {
      const { x, z } = brelkan.controls.target;
      return (brelkan.S.frame?.toGeo(x, z) ?? []).map((degrees) => degrees.toFixed(2)).join();
    });
  await expect.poll(lookPoint, { timeout: 100_000, interval: 1000 }).toBe('11.12,46.99');
  expect(await page.locator('#units').isVisible()).toBe(false);

  // There the panel would lie over what the map flies to.
  await page.setViewportSize({ width: 390, height: 700 });
  await page.getByRole('button', { name: 'Fly to the ski area' }).click();
  await expect.poll(() => panel.count()).toBe(0);
});

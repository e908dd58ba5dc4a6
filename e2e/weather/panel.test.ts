import type { Services } from '../../client/core/services.ts';
import { expect, type Lab, siteUrl, test } from '../harness.ts';
import { TEST_NOW_MS } from '../test-world.ts';

async function open({ load, page }: Lab, widthPx: number): Promise<void> {
  const site = await (await fetch(await siteUrl())).text();
  const [, record = ''] = /<script [^>]*id="services">(.*?)<\/script>/.exec(site) ?? [];
  const { open: start } = load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  await start(JSON.parse(record) as Services, widthPx, TEST_NOW_MS, true);
  await page.locator('[data-chart=h] svg').waitFor();
}

test('the panel shows a week by four models, and what lies under the pointer', async ({ lab }) => {
  const { page } = lab;
  await page.setViewportSize({ width: 520, height: 1000 });
  await open(lab, 460);
  if (process.env.PICTURES)
    await page.screenshot({ path: `${process.env.PICTURES}/weather.png`, fullPage: true });
  expect(await page.locator('.wx-sky').count()).toBe(7);
  expect(await page.locator('.wx-today').first().textContent()).toBe('Today');
  await page.locator('[data-chart=t] svg').hover();
  await page.getByText('temperature', { exact: true }).waitFor();
  if (process.env.PICTURES)
    await page.screenshot({ path: `${process.env.PICTURES}/weather-tip.png`, fullPage: true });
  expect(await page.locator('.wx-tip .wx-row').count()).toBe(4);

  await page.locator('[data-model=gfs]').click();
  expect(await page.locator('.wx-tip .wx-row').count()).toBe(3);
  const { heard } = lab.load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  await page.locator('[data-iso]').first().click();
  const { days, previews } = await heard();
  expect([days, previews.some((day) => day !== null)]).toEqual([['2027-01-18'], true]);
});

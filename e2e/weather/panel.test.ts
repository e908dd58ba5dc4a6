import type { Services } from '../../client/core/services.ts';
import { expect, type Lab, siteUrl, test } from '../harness.ts';
import { TEST_NOW_MS } from '../test-world.ts';

async function open(
  { load, page }: Lab,
  widthPx: number,
  services: Partial<Services> = {},
): Promise<void> {
  const site = await (await fetch(await siteUrl())).text();
  const [, record = ''] = /<script [^>]*id="services">(.*?)<\/script>/.exec(site) ?? [];
  const { open: start } = load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  const all = { ...(JSON.parse(record) as Services), ...services };
  await start(all, widthPx, TEST_NOW_MS, true);
  await page.locator('[data-chart=h] svg, [data-again]').first().waitFor();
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

  await open(lab, 460, { ensembles: '' });
  await page.getByText('The likely ranges (ensembles) did not load').first().waitFor();
  expect(await page.getByRole('button', { name: 'Try again' }).isVisible()).toBe(true);
});

test('a finger reads the chart that it slides onto, and a day of sun is told while the mouse is there', async ({
  lab,
}) => {
  const { page } = lab;
  await page.setViewportSize({ width: 520, height: 1000 });
  await open(lab, 460);
  await page.locator('[data-sun]').first().hover();
  expect(await page.locator('.wx-suntip').isVisible()).toBe(true);
  await page.mouse.move(515, 500);
  expect(await page.locator('.wx-suntip').isVisible()).toBe(false);

  await page.locator('[data-chart=t] svg').evaluate((pressed) => {
    const send = (type: string, chart: string) => {
      const box = document.querySelector(`[data-chart=${chart}] svg`)?.getBoundingClientRect();
      const { x = 0, y = 0, width = 0, height = 0 } = box ?? {};
      const at = { clientX: x + width / 2, clientY: y + height / 2 };
      const touch = { pointerType: 'touch', bubbles: true, ...at };
      pressed.dispatchEvent(new PointerEvent(type, touch));
    };
    send('pointerdown', 't');
    send('pointermove', 'w');
  });
  const tip = page.locator('.wx-tip');
  expect(await tip.locator('small').first().textContent()).toMatch(/^wind/);
  await page.locator('.wx-plots').dispatchEvent('pointercancel'); // the finger scrolls the page
  expect(await tip.isVisible()).toBe(false);
});

test('whoever reads the panel stays where they are as it is painted by itself', async ({ lab }) => {
  const { page } = lab;
  await page.setViewportSize({ width: 520, height: 1000 });
  await open(lab, 460);
  const panel = lab.load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  const chart = page.locator('[data-chart=t] svg');
  const before = await chart.innerHTML();
  const touched = await chart.elementHandle();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  await page.locator('[data-sun]').first().focus();
  await page.keyboard.press('Enter');
  const hours = await focused();

  await panel.comeBack(30);
  await expect.poll(() => chart.innerHTML()).not.toBe(before);
  expect(await focused()).toBe(hours);
  expect(await page.locator('.wx-suntip').isVisible()).toBe(true);
  expect(await touched?.evaluate((svg) => svg.isConnected)).toBe(true);

  // A press changes the button itself.
  await page.locator('[data-model=gfs]').focus();
  await page.keyboard.press('Enter');
  expect(await focused()).toBe('GFS');

  await open(lab, 460, { weather: '' });
  const again = await page.getByRole('button', { name: 'Try again' }).elementHandle();
  await panel.showAgain();
  expect(await again?.evaluate((button) => button.isConnected)).toBe(true);
});

test('the days of a week keep to their columns, however much snow and wind they bring', async ({
  lab,
}) => {
  const { crowded } = lab.load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  const crowds: string[] = [];
  // Of panels on phones from 320 px, and on a wide window.
  for (const widthPx of [268, 308, 338, 360]) {
    for (const snow of [7, 27, 124]) {
      for (const wind of [43, 118]) {
        // From the north-west: its letters are the widest.
        const texts = await crowded(widthPx, { snow, wind, dir: 315 });
        crowds.push(...texts.map((text) => `${text} in ${widthPx} px`));
      }
    }
  }
  expect(crowds).toEqual([]);
});

test('models differ in the depth to come, also where ours of yesterday is missing', async ({
  lab,
}) => {
  const { lastDepths } = lab.load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  expect(await lastDepths([100, 100, 110, 125])).toEqual(['125 cm', '100 cm', '175 cm']);
  expect(await lastDepths([100, Number.NaN, 110, 125])).toEqual(['125 cm', '110 cm', '155 cm']);
});

test('the heights of a ski area follow finer ground, also those that are not chosen', async ({
  lab,
}) => {
  await open(lab, 460);
  const { showArea } = lab.load<typeof import('./panel.page.ts')>('e2e/weather/panel.page.ts');
  const heights = lab.page.locator('.wx-heights');
  await showArea(2340, 1480);
  await expect.poll(() => heights.innerText()).toContain('1,480');
  await showArea(2340, 1560);
  await expect.poll(() => heights.innerText()).toContain('1,560');
});

import { SERVICES_ID } from '../../client/core/services.ts';
import { expect, labIn, siteUrl, test } from '../harness.ts';
import { TEST_SAMPLE } from '../test-world.ts';
import { openSampleTours } from './sample-tours.ts';
import { sampleView } from './sample-view.ts';

const GROUND = 'linear-gradient(#9fc3e8,#7d97b4 35%,#e8eef5)';

const WINDOWS = [
  { name: 'desktop', viewport: { width: 1280, height: 800 } },
  { name: 'phone', viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
];

test.for(WINDOWS)(
  'on a $name a published tour offers its ways down and photos, in German',
  async ({ name, ...device }, { open }) => {
    const site = await (await fetch(await siteUrl())).text();
    const services = JSON.parse(new RegExp(`id="${SERVICES_ID}">(.*?)</script>`).exec(site)![1]!);
    const tours = openSampleTours(TEST_SAMPLE);
    const tour = tours.pages.find((each) => each.name === 'Zuckerhütl')!;
    const view = await sampleView(tours, tour);

    const page = await open({ ...device, locale: 'de-DE' });
    const lab = await labIn(page);
    const { show } = lab.load<typeof import('./panel.page.ts')>('e2e/tour/panel.page.ts');
    await show(GROUND, services, view);
    const body = page.locator('#measureBody');
    const ways = body.locator('.tv-way');
    await ways.nth(1).click();
    expect(await ways.evaluateAll((all) => all.map((way) => way.ariaPressed))).toEqual([
      'false',
      'true',
      'false',
    ]);
    // The first of its hosts is down.
    await body.locator('.tp-img').nth(1).scrollIntoViewIfNeeded();
    await expect.poll(() => body.locator('.tp-img').nth(1).getAttribute('src')).toContain('/img1/');
    await body.locator('.tv-text > summary').click();
    expect(await body.innerText()).toContain('Der höchste Stubaier');
    expect(await body.evaluate((el) => el.scrollWidth - el.clientWidth)).toBe(0);
    if (process.env.PICTURES) {
      await page.screenshot({ path: `${process.env.PICTURES}/tour-${name}.png` });
    }
  },
);

test('the ways of all published tours are whole, though a connection beside them was lost', async () => {
  await siteUrl(); // by then the world is written
  const { pages, chainOf } = openSampleTours(TEST_SAMPLE);
  const chains = await Promise.all(pages.map(chainOf));
  expect(chains.flatMap(({ missing }) => missing)).toEqual([]);
  expect(chains.filter(({ up, down }) => !up.length || !down.length)).toEqual([]);
});

test('the cursor of a profile goes as it came', async ({ lab }) => {
  await lab.page.setViewportSize({ width: 1000, height: 600 });
  const { show } = lab.load<typeof import('./strip.page.ts')>('e2e/tour/strip.page.ts');
  await show({ widthPx: 900, heightPx: 250 });
  const canvas = lab.page.locator('#profileStrip canvas');
  const picture = () => canvas.evaluate((el) => (el as HTMLCanvasElement).toDataURL());
  await lab.page.locator('.dc-moon').waitFor();
  const empty = await lab.page.evaluate(() => document.createElement('canvas').toDataURL());
  await expect.poll(picture).not.toBe(empty);
  const plain = await picture();
  await canvas.hover({ position: { x: 400, y: 60 } });
  await expect.poll(picture).not.toBe(plain);
  await lab.page.mouse.move(0, 0);
  await expect.poll(picture).toBe(plain);
});

test('a place that a finger marked on the map goes with the line that it lies on', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 1000, height: 700 }, hasTouch: true });
  const lab = await labIn(page);
  const strip = lab.load<typeof import('./strip.page.ts')>('e2e/tour/strip.page.ts');
  await strip.show({ widthPx: 900, heightPx: 250 });
  const canvas = page.locator('#profileStrip canvas');
  const tapped = async () => {
    await canvas.tap({ position: { x: 400, y: 60 } });
    return strip.markedPlace();
  };
  await expect.poll(tapped).not.toBeNull();
  await page.getByRole('radio', { name: 'north' }).tap();
  expect(await strip.markedPlace()).toBeNull();
});

test('the marks of the best starts do not cover each other where the hours have little room', async ({
  lab,
}) => {
  const { show } = lab.load<typeof import('./strip.page.ts')>('e2e/tour/strip.page.ts');
  await lab.page.setViewportSize({ width: 1000, height: 600 });
  await show({ widthPx: 350, heightPx: 240 });
  await lab.page.locator('.dc-moon').waitFor();
  const marks = await lab.page
    .locator('.dc-best')
    .evaluateAll((all) => all.map((mark) => mark.getBoundingClientRect().toJSON() as DOMRect));
  const [first, second] = marks.sort((a, b) => a.left - b.left);
  expect(first!.right).toBeLessThanOrEqual(second!.left);
});

test('a tour leaves the shown day and hour alone, and names the night of its start by moonlight', async ({
  lab,
}) => {
  const { pressFarMoon } = lab.load<typeof import('./strip.page.ts')>('e2e/tour/strip.page.ts');
  const shown = { date: '2027-01-20', minutes: 620 };
  expect(await pressFarMoon()).toEqual({
    word: 'full moon Sat 20 Feb: start 21:20',
    when: [shown, shown],
  });
});

test('the arrows of a clock set no hour where nobody has', async ({ lab }) => {
  const { hoursSetByArrows } = lab.load<typeof import('./strip.page.ts')>('e2e/tour/strip.page.ts');
  expect(await hoursSetByArrows()).toEqual([]);
});

test('a best start late in the day is told within the hours of the clock', async ({ lab }) => {
  const { moonStart } = lab.load<typeof import('./strip.page.ts')>('e2e/tour/strip.page.ts');
  const { isTold, beyondPx } = await moonStart(620);
  expect(isTold).toBe(true);
  expect(beyondPx).toBeLessThan(7); // half of a mark on the last minute
});

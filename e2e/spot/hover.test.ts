import { answering, expect, test } from '../harness.ts';

test('beside a resting mouse stands what the map shows there now', async ({ site }) => {
  const page = await site('#snow,@46.9_11.12,d6k,t40,v2', {
    viewport: { width: 800, height: 500 },
  });
  await answering(page);
  const told = () =>
    page
      .locator('#bubble')
      .evaluate((bubble: HTMLElement) => (bubble.hidden ? '' : bubble.textContent));
  /** What it says, since it hides for a moment whenever finer ground or snow comes. */
  const wordsOf = async (read: () => Promise<string | null>) => {
    let words: string | null = null;
    await expect.poll(async () => (words = await read())).toMatch(/snow$/);
    return words;
  };
  const afterMove = () =>
    wordsOf(async () => {
      await page.mouse.move(600, 400);
      await page.mouse.move(400, 240);
      await page.waitForTimeout(500);
      return told();
    });
  // Finer ground moves the place under the pointer, and with it the depth.
  await page.evaluate(() => brelkan.view.settled());
  const today = await afterMove();
  await page.keyboard.press('ArrowRight');
  const tomorrow = await afterMove();
  expect(tomorrow).not.toBe(today);

  await page.keyboard.press('ArrowLeft');
  await expect.poll(told).toBe(today);
  await page.keyboard.press('w');
  await expect.poll(told).not.toBe(today);
  expect(await wordsOf(told)).toBe(await afterMove());
}, 200_000);

test('a resting mouse is told the danger of that very slope from 30 km away, too', async ({
  site,
}) => {
  const page = await site('#avalanche,@46.9354_11.1463,d30k,t8,v2', {
    viewport: { width: 800, height: 500 },
  });
  await answering(page);
  await page.mouse.move(390, 250);
  await page.mouse.move(400, 250);
  const told = () => page.locator('#bubble').textContent();
  await expect.poll(told, { timeout: 60_000 }).toMatch(/Wind slab.*here: 2,9\d\d.m.*Slope risk/);
}, 200_000);

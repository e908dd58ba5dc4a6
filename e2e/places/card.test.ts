import type { Page } from 'playwright-core';
import { expect, test } from '../harness.ts';
import { withoutTours } from './without-tours.ts';

async function openPlace(page: Page, name: string): Promise<void> {
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 60_000 });
  await withoutTours(page);
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill(name);
  await page.keyboard.press('Enter');
}

test('a place has a card, with the snow of the shown day there, which goes by the back button', async ({
  site,
}) => {
  const page = await site('#@46.9_10.9,d600k,t40,v2', { viewport: { width: 720, height: 520 } });
  await openPlace(page, 'Wildspitze');
  const panel = page.locator('#sheetPlace.open');
  await expect.poll(() => panel.textContent()).toContain('Peak · 3,768 m');
  await expect.poll(() => panel.textContent()).toContain('highest mountain');
  expect(await panel.getByRole('img', { name: 'Wildspitze' }).count()).toBe(1);
  // It is opened from afar, where the map holds no snow.
  const snow = panel.locator('.place-snow');
  await expect.poll(() => snow.textContent(), { timeout: 60_000 }).toMatch(/20 Jan.* cm/);
  await page.locator('#prevDay').click();
  await expect.poll(() => snow.textContent(), { timeout: 60_000 }).toMatch(/19 Jan.* cm/);
  // Off the screen it is kept, and told in whatever unit the reader takes.
  for (let i = 0; i < 80; i++) await page.keyboard.press('d');
  await page.waitForTimeout(5000);
  await page.keyboard.press('Shift+T');
  await page.locator('[data-cm="2.54"]').click();
  await expect.poll(() => snow.textContent()).toMatch(/19 Jan.*\d d/);
  expect(await panel.count()).toBe(1);
  await page.goBack();
  await expect.poll(() => panel.count()).toBe(0);
  expect(await page.locator('#placeBody').textContent()).toBe('');
});

test('on a phone the card lies below its place, closes by its button, and stays closed when the page is loaded anew', async ({
  site,
}) => {
  const phone = { viewport: { width: 390, height: 700 }, hasTouch: true, isMobile: true };
  const page = await site('#off,@46.9_10.9,d12k,t40,v2', phone);
  await openPlace(page, 'Zuckerhütl');
  const card = page.locator('#ovCard.open');
  await expect.poll(() => card.textContent()).toContain('Pan di Zucchero');
  const { x, width, y: cardTop } = (await card.boundingBox())!;
  expect([x, width]).toEqual([10, 370]); // the window's width
  const nameBottom = async () => {
    const box = await page.locator('#labels .hl').boundingBox();
    return box ? box.y + box.height : Number.POSITIVE_INFINITY;
  };
  await expect.poll(nameBottom, { timeout: 30_000 }).toBeLessThan(cardTop);
  await card.getByRole('button', { name: 'close' }).click();
  expect(await card.count()).toBe(0);
  await page.reload();
  await expect.poll(() => page.locator('#labels .hl').count(), { timeout: 60_000 }).toBe(1);
  await page.waitForTimeout(1000); // it would open right after its name glows
  expect(await card.count()).toBe(0);
});

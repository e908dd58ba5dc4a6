/*
 * Opens the map with the avalanche layer and follows which half of the day its legend has pressed.
 * The first test changes the half by keyboard and then moves the map; the second reloads the page,
 * first at the same time and then with the clock set to the next morning. Both let `answering`
 * finish before they read the legend.
 */
import { answering, expect, test } from '../harness.ts';
import { startClockAt, TEST_NOW_MS } from '../test-world.ts';

test('the legend tells of a worse afternoon where one looks, and a press takes the map there', async ({
  site,
}) => {
  const page = await site('#avalanche,@46.9_11.12,d6k,t40,v2', {
    viewport: { width: 800, height: 600 },
  });
  await answering(page);
  const halves = page.locator('#legend button:not([data-terrain])');
  await page.getByRole('button', { name: /^Afternoon: (up to|higher)/ }).press('Enter');
  await halves.and(page.locator('[aria-pressed=true]', { hasText: /^Afternoon$/ })).waitFor();
  // The pressed button had a longer label, so the focus has to pass to the one that now says just
  // "Afternoon".
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Afternoon');

  // North of the main ridge both halves are the same, but whoever left the clock's half finds back to it.
  const move = (lat: number) => page.evaluate((to) => brelkan.flyTo(11.1, to, { dist: 3000 }), lat);
  await move(47.1);
  await page.getByRole('button', { name: 'Morning', exact: true }).click();
  await halves.first().waitFor({ state: 'detached' });
}, 200_000);

test('the half of the day and the hour that somebody has set last until the next morning', async ({
  site,
}) => {
  const page = await site('?avyperiod=afternoon&sun=1400#avalanche,@46.9_11.12,d6k,t40,v2');
  const inForce = async () => {
    await answering(page);
    const half = await page.locator('#legend [aria-pressed=true]:not([data-terrain])').innerText();
    // The hour 1400 is kept in minutes: 14 × 60 = 840.
    return page.evaluate((shown) => [location.search, brelkan.castShadows.override, shown], half);
  };
  await inForce();
  await page.reload();
  expect(await inForce()).toEqual(['?avyperiod=afternoon&sun=1400', 840, 'Afternoon']);
  // The phone has dropped the tab, and loads it anew.
  await page.addInitScript(startClockAt, TEST_NOW_MS + 21 * 3_600_000);
  await page.reload();
  expect(await inForce()).toEqual(['', null, 'Morning']);
}, 300_000);

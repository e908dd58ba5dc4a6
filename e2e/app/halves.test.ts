import { answering, expect, test } from '../harness.ts';

test('the legend tells of a worse afternoon where one looks, and a press takes the map there', async ({
  site,
}) => {
  const page = await site('#avalanche,@46.9_11.12,d6k,t40,v2', {
    viewport: { width: 800, height: 600 },
  });
  await answering(page);
  const halves = page.locator('#legend button:not([data-terrain])');
  await page.getByRole('button', { name: /^Afternoon: .*up to .*[34]/ }).press('Enter');
  await halves.and(page.locator('[aria-pressed=true]', { hasText: /^Afternoon$/ })).waitFor();
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Afternoon');

  // North of the main ridge both halves are the same, but whoever left the clock's half finds back to it.
  const move = (lat: number) => page.evaluate((to) => brelkan.flyTo(11.1, to, { dist: 3000 }), lat);
  await move(47.1);
  await page.getByRole('button', { name: 'Morning', exact: true }).click();
  await halves.first().waitFor({ state: 'detached' });
  expect(await page.locator('#legend').innerText()).toContain('Morning');
}, 200_000);

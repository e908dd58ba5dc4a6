/*
 * Opens the ranking in the whole page and follows its list and the top value of the legend while
 * the camera and the day change. The first test goes from the whole range to a near view and back,
 * the second picks the metric of new snow while another layer is on.
 */
import { answering, expect, test } from '../harness.ts';

test('over the whole range, list and colours are those of the range, also after a look near by', async ({
  site,
}) => {
  const page = await site('', { viewport: { width: 1000, height: 600 } });
  await answering(page);
  await page.evaluate(() => document.getElementById('mDumps')?.click());
  const list = page.locator('#dumpsList');
  const topM = () => page.evaluate(() => brelkan.S.legend?.vmax);
  const lookFrom = (distM: number) =>
    page.evaluate((dist) => brelkan.flyTo(11.45, 47.42, { dist }), distM);
  const seesRange = () =>
    expect.poll(() => list.innerText()).toBe('Zoom in to see where the most snow lies.');
  await seesRange();
  // Kept as the yardstick: a near view must have a lower top, and the way back must end at exactly
  // this one.
  const rangeTopM = await topM();

  await lookFrom(5000);
  await list.locator('.dump').first().waitFor();
  await expect.poll(topM).toBeLessThan(rangeTopM ?? 0);
  // Both clicks and the reading between them run in one synchronous call. The legend therefore has
  // to fit the near view at once after the day changes, with no time for later work to mend it.
  const topOfNewDayM = await page.evaluate(() => {
    document.getElementById('prevDay')?.click();
    const present = brelkan.S.legend?.vmax;
    document.getElementById('nextDay')?.click();
    return present;
  });
  expect(topOfNewDayM).toBeLessThan(rangeTopM ?? 0);
  await lookFrom(500_000);
  await seesRange();
  await expect.poll(topM).toBe(rangeTopM);
}, 200_000);

test('the ranking of new snow can be had from any layer', async ({ site }) => {
  const page = await site('#snow,alps,@46.95_11.05,d9k,v2', {
    viewport: { width: 1000, height: 600 },
  });
  await answering(page);
  await page.evaluate(() => document.getElementById('mDumps')?.click());
  await page.locator('[data-metric="fresh"]').click();
  await page.locator('#dumpsList').getByRole('button', { name: 'Zuvere' }).click();
  // A row with a plus sign shows that the new list is there before the layer is read.
  await page.locator('.dump', { hasText: '+' }).first().waitFor();
  expect(await page.evaluate(() => brelkan.S.layer)).toBe('powder');
}, 100_000);

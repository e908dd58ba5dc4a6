/*
 * Cuts the network at the moment when a tour's page asks for the code of its hazard search. It
 * checks that the panel, the editor and the profile say what is lacking, then restores the network
 * and waits for the result without another click.
 */
import { expect, test } from '../harness.ts';

test('the search for danger goes on by itself once the signal is back, and says until then what it lacks', async ({
  site,
}) => {
  const page = await site('tour/zuckerhuetl-und-hinaus-nach-ranalt', {
    viewport: { width: 1280, height: 800 },
  });
  const context = page.context();
  // Gone at the moment when the code of the search is asked for.
  await context.route('**/js/hazards-*', async (route) => {
    // Offline comes before the abort, so an immediate retry fails as well. The route is removed
    // afterwards, or it would cut the network again at the next attempt.
    await context.setOffline(true);
    await route.abort('internetdisconnected');
    await context.unroute('**/js/hazards-*');
  });
  const panel = page.locator('#sheetMeasure');
  const words = 'Not searched for avalanche danger yet: the whole route.';
  await panel.locator('.warnbox', { hasText: words }).waitFor();
  expect(await panel.innerText()).toContain('not searched');

  await panel.locator('.tv-acts .main').click();
  await page.locator('.te-hazards .warn', { hasText: words }).waitFor();
  await page.locator('.pg-haz', { hasText: 'Danger not searched' }).first().waitFor();

  await context.setOffline(false);
  await page.locator('.te-hazards', { hasText: 'lies under slopes rated high' }).waitFor();
  const left = page.locator('#sheetTour, #tourSum').getByText(/not searched/i);
  // No trace of the old words may stay beside the new result.
  await expect.poll(() => left.count(), { timeout: 60_000 }).toBe(0);
}, 240_000);

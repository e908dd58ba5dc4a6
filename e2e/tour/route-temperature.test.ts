import { expect, test } from '../harness.ts';

test("a track offers its temperature chart again once a piste's card has taken the figure", async ({
  lab,
}) => {
  const page = lab.load<typeof import('./route-temperature.page.ts')>(
    'e2e/tour/route-temperature.page.ts',
  );
  await page.open();
  const offer = lab.page.getByText('Find snow temperature along this route');
  const close = lab.page.getByText('Close temperature chart');
  const figure = lab.page.locator('.pt');
  await offer.click();
  await close.waitFor();

  await page.showPiste();
  await offer.waitFor();
  expect(await close.isVisible()).toBe(false);
  expect(await figure.textContent()).toContain('Eisgrat');

  await offer.click();
  await close.click();
  expect([await offer.isVisible(), await figure.count()]).toEqual([true, 0]);
});

test("the last forecast's figure stands until the temperatures of the next are there", async ({
  lab,
}) => {
  const page = lab.load<typeof import('./route-temperature.page.ts')>(
    'e2e/tour/route-temperature.page.ts',
  );
  await page.openWithOldForecast();
  const isComputing = lab.page.getByText('Running the');
  const refused = lab.page.getByText('could not be refreshed');
  await isComputing.waitFor();
  await page.tell('computed');
  await isComputing.waitFor({ state: 'detached' });

  await page.tell('online');
  await lab.page.waitForTimeout(300);
  // The other cases of the old forecast.
  await page.tell('computed');
  await lab.page.waitForTimeout(300);
  expect([await isComputing.count(), await refused.count()]).toEqual([0, 1]);
  const isOldShown = async () => {
    await page.tell('computed');
    return refused.count();
  };
  await expect.poll(isOldShown).toBe(0);
  expect(await isComputing.count()).toBe(0);
});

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

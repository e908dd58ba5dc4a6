import { expect, test } from '../harness.ts';

test('the open card of a lift’s station tells when the lift has closed', async ({ lab }) => {
  const card = lab.load<typeof import('./stop-card.page.ts')>('e2e/extras/stop-card.page.ts');
  await card.open();
  const texts = async () => [
    await lab.page.locator('.ovc-rows').innerText(),
    await lab.page.locator('.ovc-src').innerText(),
  ];
  expect((await texts()).join()).toMatch(/status\s*open.*elevation.*Status: open/s);
  await card.comeBack();
  expect((await texts()).join()).toMatch(/status\s*closed.*elevation.*Status: closed/s);
});

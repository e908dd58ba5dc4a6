import { expect, test } from '../harness.ts';

const MODULE = 'e2e/ground/inclinometer.page.ts';

test('the phone tells the slope that it lies on, and keeps it on request', async ({ lab }) => {
  const { page } = lab;
  const { open, tilt } = lab.load<typeof import('./inclinometer.page.ts')>(MODULE);
  await page.setViewportSize({ width: 390, height: 740 });
  await open();
  const card = page.locator('.inc-card');
  const digits = card.locator('.inc-digits');
  expect(await card.innerText()).toContain('Waiting for the motion sensor…');
  expect(await card.getByRole('button', { name: 'Hold' }).isDisabled()).toBe(true);

  await tilt(0, 6.47, 7.38);
  expect(await digits.innerText()).toBe('41°');
  expect(await card.innerText()).toContain('Slope layer: 40–45');
  await card.getByRole('button', { name: 'Hold' }).click();
  await tilt(0, 0, 9.81);
  expect(await digits.innerText()).toBe('41°');
  await card.getByRole('button', { name: 'Release' }).click();
  expect(await digits.innerText()).toBe('0°');

  await tilt(3, 0, -9.34);
  expect(await digits.innerText()).toBe('18°');
  await card.getByText('On its long edge').click();
  expect(await digits.innerText()).toBe('0°');

  await page.setViewportSize({ width: 740, height: 330 });
  const { y, height } = (await card.boundingBox())!;
  expect([y > 0, y + height < 330]).toEqual([true, true]);
  await card.getByText('Measure slope').click(); // which takes the focus from the button
  await page.keyboard.press('Escape');
  expect(await card.isVisible()).toBe(false);
});

test('it says why there is no reading', async ({ lab }) => {
  const { open, refuseLate } = lab.load<typeof import('./inclinometer.page.ts')>(MODULE);
  await open('denied');
  await lab.page.getByText('Motion access was refused.').waitFor();
  expect(await refuseLate()).toContain('Waiting for the motion sensor…');
  await lab.page.getByText('No motion sensor reading').waitFor();
});

import { expect, labIn, test } from '../harness.ts';

test('the sun is dragged through the day and past midnight, and a tap stays a tap', async ({
  open,
}) => {
  const page = await open();
  const lab = (await labIn(page)).load<typeof import('./sun-ring.page.ts')>(
    'e2e/app/sun-ring.page.ts',
  );
  await lab.start();
  const box = await page.locator('#datePill').boundingBox();
  const { x, y, width, height } = box!;
  const [middle, top, bottom, half] = [x + width / 2, y, y + height, y + height / 2];

  // At noon the sun stands on the pill's upper edge.
  await page.mouse.click(middle, top + 1);
  expect(await lab.state()).toMatchObject({ on: false, minutes: 720, taps: 1 });

  // Nor is a pull across the ring meant for the sun.
  await page.mouse.move(middle + width / 4, bottom + 2);
  await page.mouse.down();
  await page.mouse.move(middle + width / 4, top - 40, { steps: 9 });
  await page.mouse.up();
  expect(await lab.state()).toMatchObject({ on: false, minutes: 720 });

  await page.mouse.move(middle, top);
  const cursor = await page.locator('#datePill').evaluate((pill) => getComputedStyle(pill).cursor);
  expect(cursor).toBe('grab');
  await page.mouse.down();
  await page.mouse.move(x + width, half, { steps: 9 });
  const sunset = await lab.state();
  expect(sunset).toMatchObject({ on: true, day: '2027-01-20', taps: 1 });
  expect(Math.abs((sunset.minutes ?? 0) - 1008)).toBeLessThan(25);
  await page.mouse.move(middle - 20, bottom, { steps: 9 });
  const night = await lab.state();
  expect(night.day).toBe('2027-01-21');
  expect(night.minutes).toBeLessThan(120);
  await page.mouse.move(middle + 20, bottom, { steps: 4 });
  await page.mouse.up();
  const evening = await lab.state();
  expect(evening).toMatchObject({ day: '2027-01-20', taps: 1 });
  expect(evening.minutes).toBeGreaterThan(1300);

  await page.focus('#sunRing');
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  expect((await lab.state()).minutes).toBe(1439);
  await page.keyboard.press('Home');
  expect(await lab.state()).toMatchObject({ on: true, minutes: null });
});

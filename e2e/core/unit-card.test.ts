/*
 * Works the unit card by typing, keys and clicks, and asks `cm` in the same page how a depth is
 * then printed. `showCard` replaces the body on each call, so a test can call it again to go on
 * with a fresh card. The last two tests measure the layout in small windows instead.
 */
import { expect, test } from '../harness.ts';

const MODULE = 'e2e/core/unit-card.page.ts';

test('the card declares the length in which depths are printed', async ({ lab }) => {
  const { page } = lab;
  const { cm, showCard } = lab.load<typeof import('./unit-card.page.ts')>(MODULE);
  await page.setViewportSize({ width: 390, height: 740 });
  await showCard();
  const text = (id: string) => page.locator(`#${id}`).innerText();
  expect(await page.locator('#unitsLen').inputValue()).toBe('14.12');
  expect(await text('unitsPreview')).toBe('1.6 d');

  // Too short a length: pressing the button must leave the card open.
  await page.locator('#unitsLen').fill('0.001');
  await page.locator('#unitsGo').click();
  expect(await page.locator('#units').isVisible()).toBe(true);

  // A comma counts as the decimal sign. With 11.5 cm as the unit, 23 cm is printed as 23 / 11.5 =
  // 2.0 d.
  await page.locator('#unitsLen').fill('11,5');
  expect(await text('unitsHint')).toBe('Depths will be shown as multiples of 11.5 cm.');
  await page.locator('#unitsLen').press('Enter');
  await page.locator('#units').waitFor({ state: 'hidden' });
  expect(await cm(23)).toBe('2.0 d');

  // Leaving with Escape gives up the unit, even one declared before: the same 23 cm is printed in
  // centimetres again.
  await showCard();
  await page.keyboard.press('Escape');
  await page.locator('#units').waitFor({ state: 'hidden' });
  expect(await cm(23)).toBe('23 cm');
});

test('the card is used with the keyboard alone, whatever was pressed before', async ({ lab }) => {
  const { page } = lab;
  const { cm, showCard } = lab.load<typeof import('./unit-card.page.ts')>(MODULE);
  const focused = () => page.evaluate(() => document.activeElement?.id);
  await page.setViewportSize({ width: 1280, height: 800 });
  await showCard();
  // After a click outside the field, a digit must still reach it and replace what stood there, so
  // the value is 7 alone.
  await page.locator('#unitsTitle').click();
  await page.keyboard.press('7');
  expect([await page.locator('#unitsLen').inputValue(), await focused()]).toEqual([
    '7',
    'unitsLen',
  ]);
  // The focus goes round inside the card: back from the close button to the main button, and
  // forward again.
  await page.locator('#unitsClose').focus();
  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toBe('unitsGo');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('unitsClose');
  await page.mouse.click(5, 5);
  await page.keyboard.press('Escape');
  await page.locator('#units').waitFor({ state: 'hidden' });

  // The sheet is opened by its class so that the button in it can be pressed. When the card
  // closes, the focus has to return to that button, because the next Enter relies on it.
  await page.locator('#sheetTrust').evaluate((sheet) => sheet.classList.add('open'));
  await page.locator('#unitsChange').press('Enter');
  await page.locator('[data-cm="2.54"]').dblclick();
  expect([await focused(), await cm(2.54)]).toEqual(['unitsChange', '1.0 d']);
  // Reopened while it fades, it stays.
  await page.keyboard.press('Enter');
  // Long enough for a hiding left over from the double click to have happened.
  await page.waitForTimeout(400);
  expect(await page.locator('#units').isVisible()).toBe(true);
});

test('the card fits into small windows by smaller type and fewer words', async ({ lab }) => {
  const { showCard } = lab.load<typeof import('./unit-card.page.ts')>(MODULE);
  for (const [width, height] of [
    [1280, 800],
    [390, 740],
    [360, 640],
  ] as const) {
    await lab.page.setViewportSize({ width, height });
    await showCard();
    // The pixels that do not fit. Both heights are rounded to whole numbers, hence the one pixel
    // allowed.
    const hiddenPx = await lab.page
      .locator('.u-card')
      .evaluate((card) => card.scrollHeight - card.clientHeight);
    expect(hiddenPx, `at ${width} × ${height}`).toBeLessThanOrEqual(1);
  }
});

test('a card that has to scroll keeps its type and its main button in sight', async ({ lab }) => {
  const { page } = lab;
  const { showCard } = lab.load<typeof import('./unit-card.page.ts')>(MODULE);
  await page.setViewportSize({ width: 667, height: 300 });
  await showCard();
  const card = page.locator('.u-card');
  expect(await card.evaluate((each) => getComputedStyle(each).fontSize)).toBe('14px');
  const floor = await card.evaluate((each) => each.getBoundingClientRect().bottom);
  // Both boxes are measured from the top of the window, so the lower edges can be compared
  // directly.
  const { y, height } = (await page.locator('#unitsGo').boundingBox())!;
  expect(y + height).toBeLessThanOrEqual(floor);
});

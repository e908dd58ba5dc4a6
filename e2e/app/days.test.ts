import type { Page } from 'playwright-core';
import { SITE_HOST } from '../../client/core/site.ts';
import { expect, labIn, test } from '../harness.ts';

async function daysIn(page: Page, missing: number[] = []) {
  const days = (await labIn(page)).load<typeof import('./days.page.ts')>('e2e/app/days.page.ts');
  await days.start(missing);
  return days;
}

const notice = (page: Page) =>
  page.evaluate(() => {
    const parts = document.querySelectorAll<HTMLElement>('#dayNotice > :not([hidden])');
    return [...parts].filter((part) => part.checkVisibility()).map((part) => part.textContent);
  });

test('a day without snow says why, and offers the nearest one with some', async ({ open }) => {
  const page = await open();
  const days = await daysIn(page, [0, -3]);
  const prepared = 'forecast is being prepared';
  expect(await notice(page)).toEqual([`Today's ${prepared}`, 'Check back soon.', 'Show yesterday']);
  await days.go(1);
  expect(await notice(page)).toEqual([
    `Tomorrow's ${prepared}`,
    'Check back soon.',
    'Show yesterday',
  ]);
  await page.click('#dayNotice button');
  expect(await notice(page)).toEqual([]);
  expect(await page.textContent('#datePill .big')).toContain('Yesterday');

  await days.showLayer('off');
  await days.go(-3);
  expect(await notice(page)).toEqual([]);
  await days.showLayer('snow');
  await days.go(-3);
  expect((await notice(page))[0]).toBe('No forecast for this day');
  await days.connect(false);
  await days.go(-2);
  expect(await notice(page)).toEqual([
    `Can't reach ${SITE_HOST}`,
    'Check your connection. The snow comes back as soon as the forecast can load.',
  ]);
  await days.connect(true);
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect.poll(() => notice(page)).toEqual([]);

  await days.serveTerrain(false);
  expect(await notice(page)).toEqual([
    'The forecast could not be loaded',
    'The service is not answering properly. The snow comes back as soon as the forecast can load.',
  ]);
  await days.serveTerrain(true);
  expect(await notice(page)).toEqual([]);

  await days.loseGround(true);
  expect(await notice(page)).toEqual([
    'The map could not be loaded',
    'The service is not answering properly. It comes back as soon as it can load.',
  ]);
  await days.loseGround(false);
  expect(await notice(page)).toEqual([]);
});

test('at the last day the keys pass from the arrow to the date', async ({ open }) => {
  const page = await open();
  await daysIn(page);
  const next = page.locator('#nextDay');
  await next.focus();
  while (await next.isEnabled()) await page.keyboard.press('Enter');
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('datePill');
});

test('the list of days opens at the shown one, and stays as it is from day to day', async ({
  open,
}) => {
  const page = await open();
  const days = await daysIn(page);
  expect(await page.locator('.drow').count()).toBe(0);
  await page.click('#datePill');
  const shown = page.locator('.drow.on');
  expect(await shown.textContent()).toContain('Today');
  await shown.evaluate((row) => row.setAttribute('data-seen', ''));
  expect(await page.locator('#dateList > h3').allTextContents()).toEqual([
    'Forecast',
    'Today',
    'Archive',
  ]);
  expect(await page.textContent('#datesNote')).toMatch(/^6 of \d+ days published · Next full moon/);

  await page.click('.drow:has-text("2 days ago")');
  expect(await page.locator('#sheetDates.open').count()).toBe(0);
  expect(await shown.textContent()).toContain('2 days ago');
  expect(await page.locator('.drow[data-seen]').count()).toBe(1);
  const date = await page.evaluate(() => location.hash);
  expect(date).toMatch(/\d{4}-\d\d-\d\d/);

  await days.go(3);
  expect(await page.locator('#nextDay').isDisabled()).toBe(true);
  expect(await page.getAttribute('#datePill', 'aria-label')).toContain('forecast being prepared');
});

test('what somebody reads about the map stays open from day to day', async ({ open }) => {
  const page = await open({ viewport: { width: 1280, height: 800 } });
  const days = await daysIn(page);
  await days.openTrust();
  await page.getByText('Avalanche risk (experimental)').click();
  await days.go(3);
  await page.getByText('no 30 m render for this day').waitFor();
  const read = page.locator('#aboutBox details[open] > summary:focus');
  expect(await read.allTextContents()).toEqual(['Avalanche risk (experimental)']);
});

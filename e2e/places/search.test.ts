/*
 * Drives the place search in a real page: picking results by keyboard, walking the browser's
 * history, opening an address with a misspelt name, and loading while the places' files are out of
 * reach. The helpers read the outcome from the splash, the page's own state and the address. The
 * tests poll them, because a place opens some time after the key or click that asks for it.
 */
import type { Page } from 'playwright-core';
import type {} from '../../client/app/page-handle.ts';
import { expect, test } from '../harness.ts';
import { withoutTours } from './without-tours.ts';

const WINDOW = { viewport: { width: 720, height: 400 } };
/** Without snow and webcams: only places matter here. */
const VIEW = '#off,-webcams,v2';

const mapped = (page: Page) =>
  page.locator('#splash').waitFor({ state: 'hidden', timeout: 60_000 });

/**
 * Undefined while no place is open, which is how the test sees that going back has closed the last
 * one.
 */
const opened = (page: Page) => page.evaluate(() => brelkan.S.highlightPlace?.name);

const pathOf = (page: Page) => new URL(page.url()).pathname;

async function pick(page: Page, text: string): Promise<void> {
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill(text);
  await page.keyboard.press('Enter');
}

test('places are found by a few letters, and the history walks them', async ({ site }) => {
  const page = await site('#off,@47_11.12,d12k,t40,v2', WINDOW);
  await mapped(page);
  await withoutTours(page);
  await page.locator('#searchBtn').click();
  const field = page.getByRole('combobox');
  const options = page.getByRole('option');
  // The s and d of "wildsp" are swapped, and the place must still come first.
  await field.fill('wilsdp');
  await expect.poll(() => options.first().textContent()).toContain('Wildspitze');
  await field.fill('wild');
  const second = await options.nth(1).locator('.n').textContent();
  // The first option is marked from the start, so one step down marks the second.
  await field.press('ArrowDown');
  const marked = await field.getAttribute('aria-activedescendant');
  expect(await page.locator(`#${marked} .n`).textContent()).toBe(second);
  await field.press('Enter');
  await expect.poll(() => opened(page)).toBe(second);
  expect(await page.locator('#search').isVisible()).toBe(false);
  // Nothing has opened that would take the focus from there.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('searchBtn');

  const before = await page.evaluate(() => history.length);
  await pick(page, 'habicht');
  await expect.poll(() => pathOf(page)).toBe('/habicht');
  // A pick adds a single entry, so two steps back leave first Habicht and then the place before
  // it.
  expect(await page.evaluate(() => history.length)).toBe(before + 1);
  await page.goBack();
  await expect.poll(() => opened(page)).toBe(second);
  await page.goBack();
  await expect.poll(() => opened(page)).toBeUndefined();
  await page.goForward();
  await page.goForward();
  await expect.poll(() => opened(page)).toBe('Habicht');
  await page.reload();
  await mapped(page);
  await expect.poll(() => opened(page)).toBe('Habicht');
  expect(pathOf(page)).toBe('/habicht');

  await pick(page, 'Pyrénées');
  await expect.poll(() => page.evaluate(() => brelkan.S.region?.id)).toBe('pyrenees');
});

test('an address that names nothing says so, with what resembles it', async ({ site }) => {
  const page = await site(`habycktt${VIEW}`, WINDOW);
  await mapped(page);
  await page.locator('#unitsGo').click(); // as on any first visit
  await page.getByRole('button', { name: 'Habicht' }).click();
  await expect.poll(() => pathOf(page)).toBe('/habicht');
});

test('places that cannot be read are not taken for missing ones', async ({ site }) => {
  // This load only gives an origin to resolve the address against; the load under test follows
  // below, with the files blocked.
  const page = await site(VIEW, WINDOW);
  const files = /\/places\/(?!overlays).*\.json/; // the map says of others what it lacks
  await page.route(files, (route) => route.abort());
  await page.goto(new URL(`/serles${VIEW}`, page.url()).href);
  await mapped(page);
  const sentence = 'Some places could not be loaded (no connection).';
  await expect.poll(() => page.locator('#toast').textContent()).toBe(sentence);
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill('serles');
  await expect.poll(() => page.locator('#searchResults').textContent()).toBe(sentence);
  await page.keyboard.press('Escape');
  expect(pathOf(page)).toBe('/serles');

  await page.unroute(files);
  // The browser itself never went offline, so the event is sent by hand. The files must be free
  // again before it, or the new attempt would fail like the first.
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(() => opened(page)).toBe('Serles');
  expect(pathOf(page)).toBe('/serles');
});

// Whoever opens a friend's link sees what the friend saw, whatever either of them had open before.
import type { Page } from 'playwright-core';
import type {} from '../../client/app/page-handle.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';

const WINDOW = { viewport: { width: 1000, height: 700 } };
const PHONE = { viewport: { width: 390, height: 700 }, hasTouch: true, isMobile: true };
/** To a place, from wherever the map is. */
const FLIGHT_MS = 1500;

/** As the Share button copies it. */
async function share(page: Page): Promise<string> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await page.locator('#ctlShare').click();
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(copied).not.toBe('');
  return copied();
}

type OpenSite = (path: string, options: typeof WINDOW) => Promise<Page>;

/** Two friends open the link: one in a new window, the other over what was open there. */
async function friends(site: OpenSite, link: string, before: string): Promise<Page[]> {
  const openOver = async () => {
    const page = await site(before, WINDOW);
    await answering(page);
    await page.goto(link);
    return page;
  };
  return Promise.all([site(link, WINDOW), openOver()]);
}

/** All that the panel says, once nothing is being read any more. */
async function tourNumbers(page: Page, name: string): Promise<string> {
  const panel = page.locator('#measureBody');
  await expect
    .poll(() => panel.innerText(), { timeout: 100_000 })
    .toMatch(new RegExp(`^(?!.*(reading|not searched))(?=.*steepest).*to ${name} `, 's'));
  return panel.innerText();
}

test('a shared tour has one grade and one set of numbers', async ({ site }) => {
  const page = await site('?tour=tirol%2Ft-70029#off,v2', WINDOW);
  await answering(page);
  await page.locator('#measureBody').getByText('steepest stretch').waitFor();
  await page.locator('#menuBtn').click();
  await page.locator('#mFind').click();
  const finder = page.locator('#tgFinder');
  await finder.getByRole('searchbox').fill('similaun');
  await finder.getByRole('heading', { name: 'Similaun', level: 2 }).waitFor();
  await finder.getByRole('button', { name: 'Show on the map' }).click();
  const told = await tourNumbers(page, 'Similaun');
  const opened = await friends(site, await share(page), '?tour=tirol%2Ft-70029#off,v2');
  for (const friend of opened) expect(await tourNumbers(friend, 'Similaun')).toBe(told);
});

/** The half of the day that the legend names, and what the ground is painted by: a level for each warning region. */
const danger = async (page: Page) => ({
  half: await page.locator('#legend [aria-pressed=true]:not([data-terrain])').allInnerTexts(),
  levels: await page.evaluate(() => {
    const { data } = (brelkan.S.avy?.bulTex?.image ?? {}) as { data?: Float32Array };
    return String(data);
  }),
});

test('a link to the afternoon’s danger opens on the afternoon’s', async ({ site }) => {
  const page = await site('#avalanche,@46.9_11.12,d6k,t40,v2', WINDOW);
  await answering(page);
  const morning = page.getByRole('button', { name: 'Morning', exact: true });
  const afternoon = page.getByRole('button', { name: /^Afternoon: (up to|higher)/ });
  await afternoon.waitFor();
  const before = await danger(page);
  await afternoon.press('Enter');
  await expect.poll(async () => (await danger(page)).levels).not.toBe(before.levels);
  await expect.poll(async () => (await danger(page)).half).not.toEqual(before.half);
  const told = await danger(page);
  const opened = await friends(site, await share(page), '#avalanche,@47.1_11,d9k,2027-01-19,v2');
  for (const friend of opened) {
    await expect.poll(() => danger(friend), { timeout: 100_000 }).toEqual(told);
  }
  // The morning is what the clock shows, and nothing that a link should hold on to after noon.
  await morning.press('Enter');
  await expect.poll(() => danger(page)).toEqual(before);
  expect(await share(page)).not.toContain('avyperiod');
});

/** The range, and the depths in metres that the colours are laid over. */
const snow = (page: Page) =>
  page.evaluate(() => {
    const { region, ts } = brelkan.S;
    return { range: region?.id, depths: ts?.shared.vrange.value.toArray() };
  });

test('a link beyond the ground’s edge leads there, also over the view of another range', async ({
  site,
}) => {
  const page = await site('#snow,alps,@46.9_11.72,d4k,t60,az90,v2', WINDOW);
  await answering(page);
  const start = page.url();
  const drag = async () => {
    await page.mouse.move(500, 250);
    await page.mouse.down();
    await page.mouse.move(500, 450, { steps: 4 });
    await page.mouse.up();
  };
  for (let drags = 0; drags < 5; drags++) await drag();
  // The address takes up no move of the first seconds, nor any before the map rests.
  const isWritten = async () => page.url() !== start || drag();
  await expect.poll(isWritten, { timeout: 30_000, interval: 2000 }).toBe(true);
  const link = await share(page);
  const told = await snow(page);
  for (const friend of await friends(site, link, '#snow,pyrenees,@42.65_0.6,d3k,t60,v2')) {
    await expect.poll(() => snow(friend), { timeout: 100_000 }).toEqual(told);
    expect(friend.url()).toBe(link);
  }
});

/** The place that glows, and the look point in kilometres. */
const lookOf = (page: Page) =>
  page.evaluate(() => {
    const { S, controls } = brelkan;
    const { x, z } = controls.target;
    return {
      place: S.highlightPlace?.name,
      at: [x, z].map((metres) => Math.round(metres / 100) / 10),
    };
  });

/** A busy machine takes longer over a flight. */
async function lookAtRest(page: Page): Promise<Awaited<ReturnType<typeof lookOf>>> {
  let look = await lookOf(page);
  const isAtRest = async () => {
    const last = JSON.stringify(look);
    look = await lookOf(page);
    return JSON.stringify(look) === last;
  };
  await page.waitForTimeout(FLIGHT_MS);
  await expect.poll(isAtRest, { interval: FLIGHT_MS }).toBe(true);
  return look;
}

test('a link to a slope beside a summit stays there, also where somebody has looked the summit up', async ({
  site,
}) => {
  const page = await site('#off,@46.9_10.9,d12k,t40,v2', PHONE);
  await answering(page);
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill('habicht');
  await page.keyboard.press('Enter');
  await expect.poll(() => new URL(page.url()).pathname).toBe('/habicht');
  const found = await lookAtRest(page);
  const summit = await share(page);
  await page.mouse.move(350, 250);
  await page.mouse.down();
  await page.mouse.move(50, 250, { steps: 6 });
  await page.mouse.up();
  const told = await lookAtRest(page); // it glides on
  const slope = await share(page);
  const openAll = [
    [summit, PHONE, found],
    [slope, PHONE, { ...told, place: undefined }],
    [slope, WINDOW, { ...told, place: undefined }],
  ] as const;
  await Promise.all(
    openAll.map(async ([link, window, seen]) => {
      const friend = await site(link, window);
      await answering(friend);
      const hasNames = () => friend.evaluate(() => brelkan.search.items.length > 0);
      await expect.poll(hasNames, { timeout: 100_000 }).toBe(true);
      expect(await lookAtRest(friend)).toEqual(seen);
    }),
  );
});

test('a link from the phone app leads to the site', async ({ site }) => {
  const url = await siteUrl();
  // Under this name the page takes itself for the app's own copy.
  const copy = url.replace('127.0.0.1', 'localhost');
  const page = await site(`${copy}?phone=android#snow,@47.1_11.4,d5k,v2`, WINDOW);
  await answering(page);
  expect(await share(page)).toContain(`${url}?phone=android#snow,`);
});

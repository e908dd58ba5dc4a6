import type {} from '../../client/app/page-handle.ts';
import { answering, expect, test } from '../harness.ts';

const HUT = 'tirol/hut:n31000977';

test('pages of places lead to each other, and the history and the address lead back', async ({
  site,
}) => {
  // The path is of a place that was open before.
  const page = await site(
    `solden?page=${encodeURIComponent(HUT)}&lon=11.08&lat=47.03&d=9000&tilt=60`,
    { viewport: { width: 1280, height: 800 } },
  );
  await answering(page);
  const sheet = page.locator('#sheetTgPlace.open');
  const title = sheet.locator('.tg-head > b');
  const isNamed = (name: string) =>
    expect.poll(() => title.textContent(), { timeout: 30_000 }).toBe(name);
  const linked = () => new URL(page.url()).searchParams.get('page');
  const focused = () =>
    page.evaluate(() => document.activeElement?.querySelector('b')?.textContent);

  await isNamed('Amberger Hütte');
  expect([linked(), new URL(page.url()).pathname]).toEqual([HUT, '/']);
  const fold = sheet.locator('[data-key=onward] summary');
  await fold.focus();
  await page.keyboard.press('v');
  await sheet.getByText('Thu 21 Jan').first().waitFor();
  expect(await fold.evaluate((element) => element === document.activeElement)).toBe(true);
  const summit = sheet.locator('[data-key=onward] [data-place]:visible').nth(1);
  const name = (await summit.locator('b').textContent()) ?? '';
  await summit.focus();
  await page.keyboard.press('Enter');
  await isNamed(name);
  expect(await focused()).toBe(name);
  const there = linked();
  expect(there).not.toBe(HUT);

  await page.goBack();
  await isNamed('Amberger Hütte');
  expect([linked(), await focused()]).toEqual([HUT, name]);
  await page.goForward();
  await isNamed(name);

  // What takes the panel's place leads back to it too.
  await page.keyboard.press('Shift+R');
  await page.locator('#sheetTrust.open').waitFor();
  expect(linked()).toBeNull();
  await page.goBack();
  await isNamed(name);
  await sheet.locator('.x').click();
  await expect.poll(linked).toBeNull();
  await page.goForward();
  await isNamed('Amberger Hütte');
  await page.goBack();
  await sheet.waitFor({ state: 'detached' });

  // The page and the card of a hut tell alike whether it is open.
  await page.goForward();
  const season = 'closed today · 1 March to 10 May, 20 June to 30 September';
  await sheet.getByText(season).waitFor();
  await sheet.getByText('Snow and weather there').click();
  const card = page.locator('#sheetPlace.open');
  await card.getByText(season).waitFor();
  await card.getByText('Tours here').click();
  await isNamed('Amberger Hütte');
}, 240_000);

test('a page that was opened for another day tells the danger of the day that is shown', async ({
  lab,
}) => {
  const { arrive, danger, openOn, showDay } = lab.load<typeof import('./place-pages.page.ts')>(
    'e2e/finder/place-pages.page.ts',
  );
  await openOn('2027-01-20');
  await showDay('2027-01-21');
  expect(await danger()).toBeNull();
  await arrive('2027-01-20', 2);
  expect(await danger()).toBe('unknown');
  await arrive('2027-01-21', 4);
  expect(await danger()).toBe('avalanche 4');
});

test('a summit that was looked up stands beside its page of tours', async ({ site }) => {
  const page = await site(
    `?page=${encodeURIComponent(HUT)}#off,alps,@46.888_10.82,d8.6k,az0,t46,v2`,
    {
      viewport: { width: 820, height: 1180 },
    },
  );
  await answering(page);
  // With its code and files here, a page opens while the map still flies.
  const sheet = page.locator('#sheetTgPlace.open');
  await sheet.getByText('Amberger Hütte').first().waitFor();
  await sheet.locator('.x').click();
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill('wildspitze');
  await page.getByText('Tours from and to these places').waitFor();
  await page.keyboard.press('Enter');
  await sheet.getByText('Ways up').waitFor();
  await expect.poll(() => page.url(), { timeout: 30_000 }).toContain('@46.885_10.867'); // it has flown there
  const summitPx = await page.evaluate(() => {
    const { camera, controls } = brelkan;
    return ((controls.target.clone().project(camera).x + 1) / 2) * innerWidth;
  });
  const { width } = (await sheet.boundingBox())!;
  expect(summitPx).toBeGreaterThan(width);
});

test('a hut whose page of tours cannot be read shows its own card', async ({ site }) => {
  const page = await site('#off,alps,@47.02_11.07,d9k,az0,t46,v2', {
    viewport: { width: 1280, height: 800 },
  });
  await answering(page);
  await page.route('**/tourgraph/*/place/*', (route) => route.abort());
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill('amberger');
  await page.getByText('Tours from and to these places').waitFor();
  await page.keyboard.press('Enter');
  await page.locator('#sheetPlace.open').getByText('closed today').first().waitFor();
  expect(await page.locator('#sheetTgPlace.open').count()).toBe(0);
  expect(new URL(page.url()).searchParams.get('page')).toBeNull();
  await page.goBack();
  await page.locator('#sheetPlace.open').waitFor({ state: 'detached' });
  expect(await page.locator('.sheet.open').count()).toBe(0);
});

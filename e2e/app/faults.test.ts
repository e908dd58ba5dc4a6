// What goes wrong between the server and the map: the page never shows another day's snow, says what is
// missing, and goes on by itself.
import type { Page, Route } from 'playwright-core';
import type {} from '../../client/app/page-handle.ts';
import { answering, expect, test } from '../harness.ts';

const SMALL_MAP = '?overview=0&snow=0#snow,topo,v2';
const DRAWN = { timeout: 30_000 };

/**
 * An element that is gone counts as hidden too, so this holds whether the splash is removed or
 * only hidden.
 */
const started = (page: Page) =>
  page.locator('#splash').waitFor({ state: 'hidden', timeout: 60_000 });

/** The chosen day, and the days whose snow the cells hold; "none" for a cell that still waits. */
const snow = (page: Page) =>
  page.evaluate(() => {
    const { S } = brelkan;
    const drawn = new Set<string>();
    // Before there are any cells this yields an empty list, which `only` doesn't accept either.
    for (const { fieldA, fieldWish } of S.ts?.tiles.values() ?? []) {
      // The day is the third part from the end of the path: "a/2027-01-20/b/c" gives "2027-01-20".
      // Cells that wish for nothing are passed over.
      if (fieldWish) drawn.add(fieldA ? (fieldWish[0].split('/').at(-3) ?? '') : 'none');
    }
    return { chosen: S.rows[S.dateIdx]?.date, drawn: [...drawn] };
  });

/**
 * Compared as a whole, so a single waiting cell or one of another day makes the check go on
 * waiting.
 */
const only = (date: string) => ({ chosen: date, drawn: [date] });

/**
 * The browser itself was never offline in these tests, so the event is sent by hand.
 */
const connected = (page: Page) => page.evaluate(() => window.dispatchEvent(new Event('online')));

test('without storage, and with something else in place of the forecast and the ground, the page waits for them', async ({
  site,
}) => {
  const page = await site(SMALL_MAP);
  // Takes effect from the next load on, which is the reload below.
  await page.addInitScript(() => {
    for (const name of ['localStorage', 'sessionStorage', 'caches']) {
      Object.defineProperty(window, name, {
        get() {
          throw new DOMException('denied', 'SecurityError');
        },
      });
    }
  });
  const answers = ['{}', '<html>Sign in to the network of this hotel'];
  let given = 0;
  let isHotel = true;
  // The two wrong answers take turns, beginning with "{}". More than one given means that the page
  // has asked again by itself and has met both.
  await page.route('**/data/current.json', (route) =>
    isHotel ? route.fulfill({ body: answers[given++ % 2] }) : route.continue(),
  );
  await page.route('**/terrain/index.json', (route) => route.fulfill({ body: '{}' }), { times: 1 });
  let hasGround = false;
  await page
    .context()
    .route('**/terrain/merc/**/*.nq.gz', (route) =>
      hasGround ? route.continue() : route.fulfill({ status: 404 }),
    );
  await page.reload();
  await page.getByText('Could not load the forecast: ').waitFor();
  await expect.poll(() => given, DRAWN).toBeGreaterThan(1);
  await page.getByText('Could not load the forecast: ').waitFor();
  isHotel = false;
  await connected(page);
  await started(page);
  await expect.poll(() => snow(page), DRAWN).toEqual(only('2027-01-20'));
  const notice = page.locator('#dayNotice', { hasText: 'The map could not be loaded' });
  await notice.waitFor();
  // No event is sent this time: the page has to find the ground by its own repeated asking.
  hasGround = true;
  await notice.waitFor({ state: 'hidden' });
});

test('a day is drawn from its own snow alone, whatever fails or comes late', async ({ site }) => {
  const page = await site(SMALL_MAP);
  const notice = page.locator('#dayNotice');
  const dayBefore = () => page.locator('#prevDay').dispatchEvent('click');
  let isDown = true;
  const late: Route[] = [];
  // Covers the 15th to the 19th, so the 20th always loads. While `isDown` all of them fail; after
  // that only the 18th is held back in `late`.
  await page.context().route(/\/2027-01-1[5-9]\//, (route) => {
    if (isDown) return route.fulfill({ status: 503 });
    if (!route.request().url().includes('/2027-01-18/')) return route.continue();
    late.push(route);
  });
  await started(page);
  await expect.poll(() => snow(page), DRAWN).toEqual(only('2027-01-20'));

  await dayBefore();
  await notice.getByText('The service is not answering properly.').waitFor();
  // Cells may still wait here, but none may keep the snow of the day that was left.
  expect((await snow(page)).drawn).not.toContain('2027-01-20');
  isDown = false;
  await connected(page);
  await expect.poll(() => snow(page), DRAWN).toEqual(only('2027-01-19'));
  await notice.waitFor({ state: 'hidden' });

  await dayBefore();
  // Leaving the 18th before it has been asked for would leave nothing to come late.
  await expect.poll(() => late.length).toBeGreaterThan(0);
  await dayBefore();
  await expect.poll(() => snow(page), DRAWN).toEqual(only('2027-01-17'));
  // The answers for the 18th arrive when the 17th is already drawn, and must not show up in what
  // is drawn later.
  for (const route of late.splice(0)) await route.continue();

  // The range changes while the day is still on its way.
  await dayBefore();
  await page.locator('[data-region="pyrenees"]').dispatchEvent('click');
  await expect.poll(() => snow(page), DRAWN).toEqual(only('2027-01-16'));
  expect(await page.evaluate(() => brelkan.S.region?.id)).toBe('pyrenees');
});

test('parts of the page whose files were cut short open at the next try', async ({ site }) => {
  const page = await site();
  const cut = new Set<string>();
  let isWeak = false;
  await page.route('**/js/*.js', (route) => {
    const url = route.request().url();
    // Decided before `isWeak` is set, so the late-parts file that sets it gets through. From then
    // on each address fails once, and its second request is answered.
    const fails = isWeak && !cut.has(url);
    // Whatever comes after the first picture, but for the file that asks for the rest of it.
    isWeak ||= url.includes('/late-parts-');
    if (!fails) return route.continue();
    cut.add(url);
    return route.abort();
  });
  await page.reload();
  await answering(page);
  await page.locator('#mFind').dispatchEvent('click');
  await page.locator('#tgFinder .tg-row').first().waitFor();
  // Without this the test would also pass if no file had been cut at all.
  expect(cut.size).toBeGreaterThan(0);
});

test('what is pressed before the code that answers has come is answered then', async ({ site }) => {
  const page = await site(SMALL_MAP, { viewport: { width: 900, height: 600 } });
  const late: Route[] = [];
  // Held back until both the key and the right click, in the middle of the window, have been made.
  await page.route('**/js/late-parts-*', (route) => void late.push(route));
  await page.reload();
  await started(page);
  await page.keyboard.press('c');
  await page.mouse.click(450, 300, { button: 'right' });
  // Shows that the code was really still missing when the input came.
  await expect.poll(() => late.length).toBeGreaterThan(0);
  for (const route of late) await route.continue();
  await page.locator('#datePill', { hasText: 'Yesterday' }).waitFor({ timeout: 20_000 });
  await page.locator('#readout.open').waitFor({ timeout: 20_000 });
});

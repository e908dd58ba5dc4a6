/*
 * Taps through the report form in a page that holds only the sheet, with routes in place of the
 * server. The tests load the page module, open the sheet, and mix real taps with calls into the
 * module that move the cross, flush the outbox or list what waits. They cover sending once after a
 * lost link, detail added around the moment of sending, a cross off the forecast, the depth
 * slider, and the size of the buttons on several screens.
 */
import { join } from 'node:path';
import type { Page, Route } from 'playwright-core';
import { expect, labIn, labOn, test } from '../harness.ts';

type Sheet = typeof import('./sheet.page.ts');
const PATH = 'e2e/reports/sheet.page.ts';
const { PICTURES } = process.env;
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

const tapper =
  (page: Page) =>
  async (...names: string[]) => {
    // One after another, since a tap may bring the page with the next button. Names must match in
    // full.
    for (const name of names) await page.getByRole('button', { name, exact: true }).tap();
  };
const titleOf = (page: Page) => page.locator('#rpBody h2').textContent();

test('four taps on the sheet file a depth, which waits until a server has it, and goes there once', async ({
  open,
}) => {
  const page = await open(PHONE);
  const taken: unknown[] = [];
  let hasLink = false;
  await page.route('**/field-reports', (route) => {
    if (!hasLink) return route.abort();
    taken.push(route.request().postDataJSON().id);
    return route.fulfill({ status: 201 });
  });
  const sheet = (await labIn(page)).load<Sheet>(PATH);
  const endpoint = new URL('/field-reports', page.url()).href;
  await sheet.open(endpoint);
  await sheet.drag(20);
  await tapper(page)('Select spot', 'Snow depth', '1 cm more', 'Send');
  await expect.poll(() => titleOf(page)).toBe('Saved');
  // The forecast's 187.6 cm is rounded to 188 and raised by one; the cross at 1010 + 20 = 1030 m
  // stands in column 51.
  const report = { kind: 'snow', depthCm: 189, col: 51, errors: [] };
  expect(await sheet.waiting()).toEqual([report]);

  // The reload drops all that the page held in memory, the loaded module too, so the report has to
  // come out of storage.
  await page.reload();
  const later = labOn(page).load<Sheet>(PATH);
  hasLink = true;
  await later.open(endpoint);
  expect(await later.waiting()).toEqual([report]);
  // Two flushes at once must not post the report twice.
  await Promise.all([later.flush(), later.flush()]);
  expect([taken.length, await later.waiting()]).toEqual([1, []]);

  await tapper(page)('Select spot', 'Avalanche');
  await page.getByRole('button', { name: 'No signs of instability' }).tap();
  await tapper(page)("Didn't dig");
  await expect.poll(() => titleOf(page)).toBe('Sent');
  expect([taken.length, await later.notices()]).toEqual([2, []]);
});

test('detail goes with its report, or is not asked for any more', async ({ open }) => {
  const page = await open(PHONE);
  const taken: unknown[] = [];
  // The route looks this up at each request, so a step of the test can change the server's
  // behaviour by assigning it.
  let answer: (route: Route) => void | Promise<void> = (route) => route.abort();
  await page.route('**/field-reports', (route) => answer(route));
  const take = (route: Route) => {
    taken.push(route.request().postDataJSON().detail?.pow_quality);
    return route.fulfill({ status: 201 });
  };
  const sheet = (await labIn(page)).load<Sheet>(PATH);
  const tap = tapper(page);
  await sheet.open(new URL('/field-reports', page.url()).href);
  await tap('Select spot', 'Snow depth', '1 cm more', 'Send', 'Add detail', '4 Good');
  answer = take;
  // Not awaited yet: the detail is still being filled in while this runs, and the single post must
  // carry it.
  const sent = sheet.flush(); // the link is back
  await tap('Next', 'Save detail');
  await sent;
  expect([taken, await sheet.waiting()]).toEqual([[4], []]);

  // Holds the request unanswered and hands its route to the test, so the report is answered only
  // after the detail page is open.
  const asked = new Promise<Route>((isAsked) => {
    answer = isAsked;
  });
  await tap('Done');
  await sheet.open(new URL('/field-reports', page.url()).href);
  await tap('Select spot', 'Snow depth', '1 cm more', 'Send', 'Add detail');
  await take(await asked);
  await expect.poll(() => titleOf(page)).toBe('Sent');
  // The report is gone by then, so the foot offers nothing but the way out.
  expect(await page.locator('.rp-foot').innerText()).toBe('Done');
});

test('where the cross has left the forecast, the form says so and keeps its values', async ({
  open,
}) => {
  const page = await open(PHONE);
  const sheet = (await labIn(page)).load<Sheet>(PATH);
  await sheet.open(null);
  await tapper(page)('Select spot', 'Snow depth', '1 cm more');
  // 1010 - 5000 lies west of x = 0, where there is no square. The drag back restores the old spot,
  // and the depth must still be 189.
  await sheet.drag(-5000);
  await tapper(page)('Send');
  await page.getByRole('alert').getByText('Move the cross back onto the map').waitFor();
  expect(await sheet.waiting()).toEqual([]);
  await sheet.drag(5000);
  await tapper(page)('Send');
  await expect.poll(() => titleOf(page)).toBe('Saved');
  expect(await sheet.waiting()).toMatchObject([{ depthCm: 189 }]);
});

test('a drag leads on to the next depth that is missing, and keys change one step by step', async ({
  open,
}) => {
  const page = await open(PHONE);
  await (await labIn(page)).load<Sheet>(PATH).open(null, null);
  await tapper(page)('Select spot', 'Snow depth');
  const told = async () => (await page.locator('.rp-marks').innerText()).match(/\d+ cm|–/g);
  await page.getByRole('slider').focus();
  // With no forecast the slider starts at 50, and each key adds 1 cm.
  for (const key of ['ArrowRight', 'ArrowRight']) await page.keyboard.press(key);
  expect(await told()).toEqual(['52 cm', '–', '–', '–']);
  await page.getByRole('button', { name: /^Min/ }).tap();
  const { x, y, height } = (await page.getByRole('slider').boundingBox())!;
  // A click at the left end sets the least depth to 0 and moves on to the next empty one. The key
  // then takes that from 50 to 51, and the first depth drops from 52 to 51 with it.
  await page.mouse.click(x + 1, y + height / 2);
  await page.keyboard.press('ArrowRight');
  // The most is the newest word, and nowhere is there more.
  expect(await told()).toEqual(['51 cm', '0 cm', '51 cm', '–']);
});

test.for([
  { width: 390, height: 844 },
  { width: 844, height: 390 },
])(
  'who presses "Next" as the page has just turned by itself is not led back: %o',
  async (viewport, { open }) => {
    const page = await open({ ...PHONE, viewport, reducedMotion: 'reduce' });
    await (await labIn(page)).load<Sheet>(PATH).open(null);
    await tapper(page)('Select spot', 'Avalanche');
    await page.getByRole('button', { name: 'It already slid here' }).tap();
    // Measured before the page turns, so that the later tap falls where the finger was aiming,
    // whatever lies there by then.
    const { x, y, height } = (await page.getByRole('button', { name: 'Next' }).boundingBox())!;
    await page.getByRole('button', { name: 'Medium' }).tap();
    await tapper(page)('Today');
    await page.touchscreen.tap(x + 4, y + height / 2);
    await page.getByRole('alert').getByText('where').waitFor();
    expect(await page.locator('.sheet-head > small').innerText()).toBe('2 of 2');
  },
);

test.for(['390x844', '360x640', '844x390', '820x1180', '1280x800'])(
  'at %s cold fingers hit every button',
  async (size, { open }) => {
    const [width = 0, height = 0] = size.split('x').map(Number);
    const page = await open({ ...PHONE, viewport: { width, height }, reducedMotion: 'reduce' });
    const sheet = (await labIn(page)).load<Sheet>(PATH);
    await sheet.open(null);
    const tap = tapper(page);
    const found: string[] = [];
    // Gathers faults instead of throwing, so the expectation further down lists those of several
    // screens at once.
    const look = async (screen: string) => {
      if (PICTURES) await page.screenshot({ path: join(PICTURES, `report-${screen}-${size}.png`) });
      found.push(...(await sheet.faults()).map((fault) => `${screen}: ${fault}`));
    };
    await look('pick');
    await tap('Select spot');
    await look('card');
    await tap('Snow depth');
    await look('snow');
    await tap('1 cm more', 'Next');
    await look('snow-words');
    await tap('Send');
    await page.getByRole('status').waitFor();
    await look('receipt');
    await tap('Add detail');
    await look('detail');
    await tap('Back');
    await tap('Done');
    expect(found).toEqual([]);

    await sheet.open(null);
    await tap('Select spot', 'Avalanche');
    await look('avalanche');
    await page.getByRole('button', { name: 'It already slid here' }).tap();
    await look('slide');
    await tap('Back');
    await page.getByRole('button', { name: 'Test it' }).tap();
    await tap('Measure');
    await look('slope');
    await tap('Type it', '1 degree more', 'Next', 'ECT');
    await look('column');
    expect(found).toEqual([]);
  },
);

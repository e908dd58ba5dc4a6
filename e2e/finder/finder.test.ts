/*
 * Whole journeys through the finder are played on the full site, from the menu to a tour, its
 * page, the map and back. The first runs on a wide screen with a known position, and changes some
 * answers of the network on their way to see which source the shown danger comes from. The second
 * runs on a phone size and decides itself when the device's position arrives. Both go back through
 * the browser's history, so the number of back steps is part of what is tested.
 */
import { answering, expect, pressBack, test } from '../harness.ts';

test('a tour is found in the finder, read about, and shown on the map', async ({ site }) => {
  const page = await site('?lon=11.2&lat=47&d=9000&tilt=60', {
    viewport: { width: 1280, height: 800 },
    geolocation: { longitude: 11.1, latitude: 47.05 },
    permissions: ['geolocation'],
  });
  await answering(page);
  // A ranking that takes the danger at a lower place for that of the whole tour.
  await page.route('**/tour_rank_v3/*/all.json', async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    // The rows are plain arrays in the order of "fields", so the column has to be looked up. Each
    // row then claims level 1, while the test later expects "4+": a 1 on the screen would show
    // that this column was used.
    const level = json.fields.indexOf('avy_lvl');
    for (const row of Object.values<unknown[]>(json.tours)) row[level] = 1;
    await route.fulfill({ response, json });
  });
  // No list for a single day can be read, so the finder has to do without these files.
  await page.route('**/tourgraph/*/day/*.json', (route) => route.fulfill({ status: 404 }));
  const read = () =>
    page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
  const ofFinder = /finder|tour_rank|tourdetails/;
  // Must be checked before the finder is first opened: until then none of its code or data may
  // have been loaded.
  expect((await read()).filter((url) => ofFinder.test(url))).toEqual([]);

  const finder = page.locator('#tgFinder');
  // Used twice, because the finder must open again after it was closed by going back. It waits for
  // a row, since the list comes from the network.
  const open = async () => {
    await page.locator('#menuBtn').click();
    await page.locator('#mFind').click();
    await finder.locator('.tg-row').first().waitFor();
  };
  await open();
  await finder.locator('.dial').first().click();
  await pressBack(page, 2); // the filter, then the list
  await finder.waitFor({ state: 'hidden' });
  await open();

  await finder.getByRole('button', { name: 'Drive times' }).click();
  await finder
    .getByText(/km away · \d.* by car/)
    .first()
    .waitFor();
  await finder.getByRole('searchbox').fill('wildspitze breslauer');
  // The list narrows some time after the typing, so the count is polled. Only then is the first
  // row the one that was searched for.
  await expect.poll(() => finder.locator('.tg-row').count()).toBeLessThan(6);
  await finder.locator('.tg-row').first().click();
  const danger = finder.locator('.tg-row').first().locator('.avy b');
  await expect.poll(() => danger.innerText()).toBe('4+');
  for (const title of ['Conditions on', 'Way up', 'Way down', 'Description', 'Sources']) {
    await finder.getByRole('heading', { name: title }).first().waitFor();
  }
  // A press on plain text leaves the focus nowhere, and "C" would show the map behind as it was the day before.
  const day = await page.locator('#datePill').innerText();
  await finder.getByRole('heading', { level: 2 }).click();
  await page.keyboard.press('c');
  // The key must do nothing while the finder covers the map.
  expect(await page.locator('#datePill').innerText()).toBe(day);
  const name = await finder.getByRole('heading', { level: 2 }).innerText();
  await finder.getByRole('button', { name: 'Show on the map' }).click();
  await finder.waitFor({ state: 'hidden' });
  // The map's sheet has to carry the name that was read in the finder before it closed.
  await expect.poll(() => page.locator('#sheetMeasure.open').innerText()).toContain(name);

  // The list is as it was left, and a step from it leads to the map.
  await page.goBack();
  await finder.waitFor();
  expect(await finder.getByRole('searchbox').inputValue()).toBe('wildspitze breslauer');
  // One step back restores the search text and the open tour, and closes the sheet on the map. The
  // next step back closes the finder itself.
  expect(await finder.getByRole('heading', { level: 2 }).innerText()).toBe(name);
  expect(await page.locator('#sheetMeasure.open').count()).toBe(0);
  await page.goBack();
  await finder.waitFor({ state: 'hidden' });

  // The search has learned it too.
  await page.locator('#searchBtn').click();
  await page.locator('#searchInput').fill(name);
  // The result for this name carries the tour's danger level as well.
  await page.locator('#searchResults').getByText('avalanche 4').first().waitFor();
}, 240_000);

test('on a phone, the page of a tour stays when its reader is found at last; who has travelled on is found again', async ({
  site,
}) => {
  const page = await site('?lon=11.05&lat=46.95&d=9000&tilt=60', {
    viewport: { width: 390, height: 844 },
  });
  await answering(page);
  // Takes the place of the browser's own lookup before the finder asks for it. Requests are only
  // collected, and the returned function, which stays in the page behind a handle, answers them
  // when the test says so. The list is never emptied, so each call also answers the earlier
  // requests again.
  const arrive = await page.evaluateHandle(() => {
    const searches: PositionCallback[] = [];
    navigator.geolocation.getCurrentPosition = (heard) => void searches.push(heard);
    return (longitude: number, latitude: number) => {
      const coords = { longitude, latitude, accuracy: 10 } as GeolocationCoordinates;
      for (const heard of searches) heard({ coords, timestamp: Date.now() } as GeolocationPosition);
    };
  });
  const finder = page.locator('#tgFinder');
  const open = async () => {
    await page.locator('#menuBtn').click();
    await page.locator('#mFind').click();
  };
  await open();
  const driving = finder.locator('button', { hasText: 'Drive times' });
  await driving.click(); // which has to wait for the position
  const row = finder.locator('.tg-row').first();
  // Kept from before the position is known, to recognise this row when the list changes.
  const key = await row.getAttribute('data-key');
  await row.click();
  const title = finder.getByRole('heading', { level: 2 });
  const name = await title.innerText();
  await arrive.evaluate((tell) => tell(0.6, 42.7)); // in the other range
  // The row's disappearance shows that the list has moved to the other range. Only after that does
  // it mean something that the page beside it is unchanged.
  await finder.locator(`[data-key="${key}"]`).waitFor({ state: 'detached' });
  // Comparing the whole list of headings also makes sure that there is just one.
  expect(await title.allInnerTexts()).toEqual([name]);
  expect(await driving.getAttribute('aria-pressed')).toBe('true');

  // One step leaves the tour's page, the other the finder.
  await pressBack(page, 2);
  await finder.waitFor({ state: 'hidden' });
  await open();
  // The device is asked a moment later.
  const found = async () => {
    // Answering once could come before the finder has asked, and would then be lost on it. So
    // every poll answers again and then counts the rows.
    await arrive.evaluate((tell) => tell(11.05, 46.95));
    return finder.locator('.tg-row[data-key^="a"]').count();
  };
  await expect.poll(found).toBeGreaterThan(0);
}, 240_000);

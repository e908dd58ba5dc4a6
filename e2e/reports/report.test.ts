/*
 * Files a snow report from a place's card on an emulated phone, from the tap on the map to the
 * entry that waits in the outbox. The coordinates shown on the card are kept as text and compared
 * with the stored record, which is read straight from IndexedDB in the page. Along the way it
 * watches that the scripts for reports are not fetched before the report is opened.
 */
import type { FieldReport } from '../../client/reports/record/field-report.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';

/** What the device keeps. */
function keptReports(): Promise<FieldReport[]> {
  return new Promise((resolve, reject) => {
    // Runs in the page through evaluate, which sends only the function's source, so it can use
    // nothing from outside its body. No version is given, so the database opens as the app left
    // it.
    const opening = indexedDB.open('brelkan-reports');
    opening.onerror = () => reject(opening.error);
    opening.onsuccess = () => {
      const asking = opening.result.transaction('outbox').objectStore('outbox').getAll();
      asking.onerror = () => reject(asking.error);
      asking.onsuccess = () => resolve(asking.result);
    };
  });
}

test("six taps from a place's card report its snow, for the very square that the card tells of", async ({
  site,
}) => {
  const { origin } = new URL(await siteUrl());
  const localStorage = [{ name: 'brelkan.refLengthCm', value: '1' }];
  const page = await site('?lon=11.25&lat=47.05&d=3000', {
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
    storageState: { cookies: [], origins: [{ origin, localStorage }] },
  });
  const code: string[] = [];
  page.on('request', (request) => {
    if (/\/js\/[^/]*reports/.test(request.url())) code.push(request.url());
  });
  await answering(page);
  await page.touchscreen.tap(195, 330);
  await page.locator('#sheetSpot.peek.open').waitFor({ timeout: 60_000 });
  const textOf = (selector: string) => page.locator(selector).first().innerText();
  await expect.poll(() => textOf('#spotBody .nums b'), { timeout: 60_000 }).toMatch(/^\d+ cm$/);
  const place = await textOf('#spotTtl');
  expect(code).toEqual([]);

  const sheet = page.locator('#rpBody');
  const press = (name: string) => sheet.getByRole('button', { name, exact: true }).tap();
  await page.locator('#spotAct [data-spot=open]').tap();
  await page.locator('#spotReport').tap();
  await press('Select spot');
  await press('Snow depth');
  await press('Next');
  // Each page of the form is a step in the browser's history, so going back passes them in reverse
  // order.
  for (const title of ['Snow depth here', 'At your spot', 'Select the spot']) {
    await page.goBack();
    await expect.poll(() => textOf('#rpBody h2')).toBe(title);
  }
  await press('Select spot');
  await press('Snow depth');
  await press('1 cm more');
  await press('Send');
  await expect.poll(() => textOf('#rpBody h2')).toBe('Saved');
  expect(code).not.toEqual([]);

  const [report] = await page.evaluate(keptReports);
  const { gps, model } = report!;
  expect(`${gps.lat.toFixed(4)}, ${gps.lon.toFixed(4)}`).toBe(place);
  // The form starts from the model's depth, so one tap on "1 cm more" stores one centimetre above
  // it.
  expect(report).toMatchObject({ kind: 'snow', snow: { you_cm: (model.depth_cm ?? 0) + 1 } });

  await press('Done');
  expect(await page.evaluate(() => document.body.matches('.reporting'))).toBe(false);
  await page.locator('#menuBtn').tap();
  await expect.poll(() => textOf('#mOutbox')).toBe('1 report waiting to send');
}, 240_000);

/*
 * Checks what the page tells of a tapped place against the published files, which are fetched and
 * decoded here apart from the page. Two helpers turn those files into the very texts that the card
 * should show, one for snow and one for a mast. A third asks the page where a place falls on the
 * screen, so that the tests can tell whether a panel covers it. The page's clock and the dates
 * looked up here both have to rest on TEST_NOW_MS.
 */
import { gunzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { halfAt } from '../../client/core/raster/half-float.ts';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import type { ForecastManifest } from '../../client/forecast/records.ts';
import { cellEdges, cellOf } from '../../client/geo/frame.ts';
import type { StationFile } from '../../client/map/ports/stations.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';
import { TEST_NOW_MS } from '../test-world.ts';

/** Half the last decimal of the coordinates that the card tells. */
const ROUNDED_DEG = 0.00005;

/** Centimetres in the published file, for each square that rounded coordinates may mean. */
async function publishedCm(lon: number, lat: number): Promise<string[]> {
  const data = `${await siteUrl()}data`;
  const manifest = (await (await fetch(`${data}/current.json`)).json()) as ForecastManifest;
  const day = manifest.dates[new Date(TEST_NOW_MS).toISOString().slice(0, 10)];
  const cell = cellOf(lon, lat);
  const file = await fetch(`${data}/${day?.dezorozer_30m?.path}/cells/${cell}.nq.gz`);
  const { frames, w, h } = decodeNq1(gunzipSync(await file.arrayBuffer()), 'half');
  const edges = cellEdges(cell);
  // The place may be off by the rounding in each direction, so its four corners are looked up.
  // Corners in the same square give the same text twice, which does no harm, as the caller asks
  // only for one of them.
  const corners = [-ROUNDED_DEG, ROUNDED_DEG].flatMap((dx) =>
    [-ROUNDED_DEG, ROUNDED_DEG].map((dy) => [lon + dx, lat + dy] as const),
  );
  return corners.map(([x, y]) => {
    const col = Math.floor(((x - edges.w) / (edges.e - edges.w)) * w);
    // Rows count from the north edge and columns from the west edge. In a cell 100 squares high, a
    // place a quarter of the way down from the north falls in row 25.
    const row = Math.floor(((edges.n - y) / (edges.n - edges.s)) * h);
    // The values are metres, stored row after row, and are rounded to whole centimetres as on the
    // card.
    return `${Math.round(100 * halfAt(frames[0] as Uint16Array, row * w + col))} cm`;
  });
}

/** Centimetres that a mast measured on the last graded day. */
async function measuredCm(name: string): Promise<string> {
  const data = `${await siteUrl()}data`;
  const { dates } = (await (await fetch(`${data}/current.json`)).json()) as ForecastManifest;
  const today = new Date(TEST_NOW_MS).toISOString().slice(0, 10);
  // ISO dates sort as text in the order of time, so the last one left is the latest day, up to
  // today, that has a station file.
  const graded = Object.keys(dates)
    .filter((date) => date <= today && dates[date]?.stations)
    .sort()
    .at(-1);
  const file = await fetch(`${data}/${dates[graded ?? '']?.stations}`);
  const { stations } = (await file.json()) as StationFile;
  // A mast that is not found, or has no reading, gives "NaN cm" and not a zero that could pass for
  // a measurement.
  return `${Math.round(stations.find((mast) => mast.name === name)?.obs_cm ?? Number.NaN)} cm`;
}

/** The panel lies at the right. */
const isSeenBeside = (page: Page, panel: string, place: readonly [lon: number, lat: number]) =>
  page.evaluate(
    ([id, [x, y]]) => {
      const { ts, frame } = brelkan.S;
      // The point is projected at the height of the ground. With a height of zero it would land
      // elsewhere on a tilted map.
      const height = ts!.finestHeightAt(...frame!.toWorld(x, y));
      // If no screen position comes back, the fallback of -1 fails the test for being in sight.
      const [[left, top] = [-1, -1]] = brelkan.view.labelScreen([[x, y, height]]);
      const sheet = document.getElementById(id)!.getBoundingClientRect();
      return left > 0 && left < sheet.left && top > 0 && top < innerHeight;
    },
    [panel, place] as const,
  );

test('a tap tells what was published for that very square, the turned phone still shows it, and its mast opens', async ({
  site,
}) => {
  const { origin } = new URL(await siteUrl());
  const localStorage = [{ name: 'brelkan.refLengthCm', value: '1' }];
  // No station has corrected the snow here.
  const page = await site('?lon=11.25&lat=47.05&d=3000', {
    viewport: { width: 390, height: 640 },
    isMobile: true,
    hasTouch: true,
    storageState: { cookies: [], origins: [{ origin, localStorage }] },
  });
  await answering(page);
  await page.touchscreen.tap(195, 230);
  await page.locator('#sheetSpot.peek.open').waitFor({ timeout: 60_000 });
  const text = (selector: string) => page.locator(selector).first().innerText();
  // The title has latitude first, while the helpers here take longitude first.
  const [lat = 0, lon = 0] = (await text('#spotTtl')).split(', ').map(Number);
  // Until its finest snow has come, a cell shows and tells a coarser one.
  const published = await publishedCm(lon, lat);
  await expect.poll(() => text('#spotBody .nums b'), { timeout: 60_000 }).toBeOneOf(published);

  await page.setViewportSize({ width: 800, height: 390 });
  const isSeen = () => isSeenBeside(page, 'sheetSpot', [lon, lat]);
  await expect.poll(isSeen, { timeout: 60_000 }).toBe(true);

  // Read before the click, since this name is both the heading to expect and the key to the mast
  // in the file.
  const mast = await text('#sheetSpot [data-near=station]');
  await page.locator('#sheetSpot [data-near=station]').click();
  await expect.poll(() => text('#sheetStation h2'), { timeout: 60_000 }).toBe(mast);
  expect(await text('#stCard .sc-tiles b')).toBe(await measuredCm(mast));
}, 240_000);

test('a finger measures from a place that stays in sight, to the middle of the map beside the numbers', async ({
  site,
}) => {
  const page = await site('?lon=11.25&lat=47.05&d=3000', {
    viewport: { width: 844, height: 390 },
    isMobile: true,
    hasTouch: true,
  });
  await answering(page);
  // The tap is near the right edge, on the side of the panel, so the place stays in sight only if
  // the panel leaves it free.
  await page.touchscreen.tap(740, 200);
  await page.locator('#sheetSpot.peek.open').waitFor({ timeout: 60_000 });
  const [lat = 0, lon = 0] = (await page.innerText('#spotTtl')).split(', ').map(Number);
  await page.locator('#spotUp').tap();
  await page.locator('#spotMeasure').tap();
  await page.locator('#measureBody .mp-rows').waitFor({ timeout: 60_000 });
  const isSeen = () => isSeenBeside(page, 'sheetMeasure', [lon, lat]);
  await expect.poll(isSeen, { timeout: 60_000 }).toBe(true);
  const cross = (await page.locator('#measureCross').boundingBox())!;
  const panel = (await page.locator('#sheetMeasure').boundingBox())!;
  // The centre of the cross, as a share of the width left of the panel, must lie within 0.05 of
  // 0.55. With a panel that begins at 500 px, that is between 250 and 300 px.
  expect((cross.x + cross.width / 2) / panel.x).toBeCloseTo(0.55, 1);
}, 240_000);

test('a press on the bar closes an open drawer, and acts although the bar moves', async ({
  site,
}) => {
  const page = await site('#off,@46.985_11.11,d7k,v2', {
    viewport: { width: 1000, height: 700 },
  });
  await answering(page);
  await page.click('#fresh');
  await page.click('#prevDay');
  // Both results count: a press that only closed the drawer would leave the day as it was.
  expect(await page.textContent('#datePill .big')).toContain('Yesterday');
  expect(await page.locator('#sheetTrust.open').count()).toBe(0);
});

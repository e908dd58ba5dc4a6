import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { legs } from '../../client/route/document/read.ts';
import { answering, expect, test } from '../harness.ts';
import { TEST_SAMPLE } from '../test-world.ts';

const SHARED = 'zuckerhuetl-und-hinaus-nach-ranalt';

/** What lies over a line on the map. */
const faults = (page: Page, line: readonly LonLat[]) =>
  page.evaluate((points) => {
    const { S, view } = brelkan;
    const places = points.map(([lon, lat]) => {
      const height = S.frame && view.heightAt(...S.frame.toWorld(lon, lat));
      return [lon, lat, height ?? 0] as const;
    });
    const over = '#top > *, #bar, #mapctl, #ctlNorth, #ctlLayers, .layer-heading, #pill, #scale';
    const boxes = [...document.querySelectorAll(`${over}, #profileStrip, .sheet.open`)]
      .filter((each) => each.checkVisibility({ visibilityProperty: true }))
      .map((each) => ({ id: each.id, ...each.getBoundingClientRect().toJSON() }));
    const covered = boxes.filter((box) =>
      view
        .labelScreen(places)
        .some(([x, y]) => x > box.left && x < box.right && y > box.top && y < box.bottom),
    );
    const isOut = view.labelScreen(places).some(([, , isInWindow]) => !isInWindow);
    return [...covered.map(({ id }) => id), ...(isOut ? ['the edge'] : [])];
  }, line);

test('a tour on show lies whole on the free map, and its panel keeps its buttons', async ({
  site,
}) => {
  const page = await site(`tour/${SHARED}`, { viewport: { width: 1000, height: 700 } });
  const panel = page.locator('#sheetMeasure');
  await panel.locator('.tv-acts').waitFor();
  // Opened by its address: the panel is read out, and no ring stands around one of its controls.
  expect(await panel.evaluate((each) => each === document.activeElement)).toBe(true);

  const file = join(TEST_SAMPLE, 'world/tour', `${SHARED}.tour`);
  const line = legs(JSON.parse(readFileSync(file, 'utf8'))).flatMap(
    ({ geometry }) => geometry.coordinates,
  );
  await expect.poll(() => faults(page, line), { timeout: 60_000 }).toEqual([]);

  const cut = () =>
    panel.locator('.tv-acts .btn').evaluateAll((buttons) =>
      buttons
        .filter((each) => {
          const { bottom, left } = each.getBoundingClientRect();
          const seen = document.elementFromPoint(left + 12, bottom - 4);
          return bottom > innerHeight || !each.contains(seen);
        })
        .map((each) => each.textContent),
    );
  // The map may have found its place before the start screen has gone.
  await expect.poll(cut).toEqual([]);

  // Whoever prints the tour has the map on paper, though the browser keeps none of its frames.
  const printed = await page.evaluate(() => {
    dispatchEvent(new Event('beforeprint'));
    const ink = new OffscreenCanvas(1, 1).getContext('2d')!;
    ink.drawImage(document.querySelector<HTMLCanvasElement>('#view > canvas')!, 0, 0, 1, 1);
    return ink.getImageData(0, 0, 1, 1).data[3];
  });
  expect(printed).toBe(255);
  // Its snow and danger hold for one day.
  await page.emulateMedia({ media: 'print' });
  expect(await page.locator('#datePill').isVisible()).toBe(true);
});

test('a track from a file lies whole between the menu and its profile', async ({ site }) => {
  const page = await site('#off,alps,@46.97_11.1,d14k,az-108,t50,v2', {
    viewport: { width: 1000, height: 700 },
  });
  await answering(page);
  const line = Array.from(
    { length: 60 },
    (_, i): LonLat => [11.05 + 0.002 * i, 46.97 + 0.02 * Math.sin(i / 4)],
  );
  const points = line.map(([lon, lat]) => `<trkpt lon="${lon}" lat="${lat}"/>`).join('');
  const drop = (name: string) =>
    page.evaluate(
      ([text, file]) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File([text], file));
        dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true }));
      },
      [`<gpx><trk><trkseg>${points}</trkseg></trk></gpx>`, `${name}.gpx`] as const,
    );
  await drop('ridge');
  await page.locator('.pstrip-on #sheetMenu.open').waitFor();
  const pose = () => page.evaluate(() => JSON.stringify(brelkan.view.camera()));
  let last = '';
  await expect
    .poll(async () => last === (last = await pose()), { interval: 1000, timeout: 30_000 })
    .toBe(true);
  expect(await faults(page, line)).toEqual([]);

  // Nobody takes the track's profile for that of the tour that is yet to be drawn.
  await page.locator('#mTour').click();
  await page.locator('.te-bare #sheetTour.open').waitFor();
  const profile = page.locator('#profileStrip');
  expect(await profile.isVisible()).toBe(false);
  await page.keyboard.press('Escape');
  await profile.waitFor();

  // Nor for that of a tour which has come onto the map since.
  const openMenu = () => page.locator('#menuBtn').click();
  const title = () => page.locator('#teTitle').inputValue();
  await openMenu();
  await page.locator('#mTour').click();
  await drop('valley');
  await expect.poll(title).toBe('valley');
  await page.keyboard.press('Escape');
  await profile.waitFor({ state: 'hidden' });

  // What the editor has taken over is a track no longer.
  await openMenu();
  await page.locator('#mGpxEdit').click();
  await expect.poll(title).toBe('ridge');
  await page.locator('#mGpxClear[hidden]').waitFor({ state: 'attached' });
});

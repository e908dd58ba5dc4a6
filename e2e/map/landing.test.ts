/*
 * Sends the map on three flights to one place, from a near view and from two far ones, and checks
 * each landing. Every round sets the camera, waits for the relief factor to follow it, flies, and
 * compares the ground under the middle of the window and the camera's pose with the values asked
 * for.
 */
import { expect, test } from '../harness.ts';

const PLACE = { lon: 11.39, lat: 47.27 };
const AT = { dist: 6000, tilt: 57, az: 40 };

test('a flight from near and far ends with its place in the middle, and the view stays there', async ({
  site,
}) => {
  const page = await site('?lon=11.2&lat=47&d=9000&tilt=60');
  await page.waitForFunction(() => globalThis.brelkan?.S.frame, null, { timeout: 100_000 });
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 100_000 });

  const middle = () =>
    page.evaluate(() => {
      // A pick that finds no ground leaves lon and lat undefined, so the poll goes on instead of
      // throwing.
      const { lon, lat } = brelkan.view.pickScreen(innerWidth / 2, innerHeight / 2) ?? {};
      const { dist, tilt, az } = brelkan.view.camera();
      return { lon, lat, dist, tilt, az };
    });
  const landed = {
    lon: expect.closeTo(PLACE.lon, 3),
    lat: expect.closeTo(PLACE.lat, 3),
    dist: expect.closeTo(AT.dist, 0),
    tilt: expect.closeTo(AT.tilt, 1),
    az: expect.closeTo(AT.az, 1),
  };

  for (const [dist, tilt, relief] of [
    [9000, 60, 1],
    [60_000, 6, 0],
    [220_000, 6, 0],
  ] as const) {
    await page.evaluate((from) => brelkan.view.setCamera(from), { lon: 11, lat: 46.9, dist, tilt });
    await expect.poll(() => page.evaluate(() => brelkan.S.exag), { timeout: 60_000 }).toBe(relief);
    await page.evaluate(
      ([{ lon, lat }, { dist, tilt, az }]) =>
        brelkan.flyTo(lon, lat, { dist, phi: (tilt * Math.PI) / 180, az }),
      [PLACE, AT] as const,
    );
    await expect.poll(middle, { timeout: 60_000 }).toEqual(landed);
    // The poll stops at the first match, so a view that drifts on afterwards shows only in this
    // second reading.
    await page.waitForTimeout(1500);
    expect(await middle()).toEqual(landed);
  }
}, 240_000);

/*
 * Drops a recorded tour on the whole app at the size of a phone and follows it: the title, the
 * map's move to it, what a tap on its line says, and its return through the menu after a new load
 * in another range. The map starts in the Pyrenees, so reaching the tour can be told from the
 * distance alone.
 */
import type {} from '../../client/app/page-handle.ts';
import { answering, expect, test } from '../harness.ts';

/**
 * Eight points, 0.001 degrees apart both ways. The segments from 0 and from 12 leave out steps 8
 * to 11, the stretch reported as missing; together they run from 11.1 to 11.119, with the middle
 * near 11.11.
 */
const segment = (from: number) =>
  `<trkseg>${Array.from(
    { length: 8 },
    (_, i) => `<trkpt lon="${11.1 + 0.001 * (from + i)}" lat="${46.95 + 0.001 * (from + i)}"/>`,
  ).join('')}</trkseg>`;
/** The recording rested on the way. */
const GPX = `<gpx><trk><name>Firn</name>${segment(0)}${segment(12)}</trk></gpx>`;

test('a phone tells how far it is on the tour of a dropped file, and finds it again from another range', async ({
  site,
}) => {
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
  const page = await site('#off,pyrenees,@42.63_0.65,d12k,t40,v2', phone);
  await answering(page);
  const title = () => page.locator('#teTitle').inputValue();
  /** Degrees from the tour's middle to where the map looks. */
  const away = () =>
    page.evaluate(() => {
      const { x, z } = brelkan.controls.target;
      const [lon, lat] = brelkan.S.frame!.toGeo(x, z);
      return Math.hypot(lon - 11.11, lat - 46.96);
    });

  await page.evaluate((text) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([text], 'firn.gpx'));
    dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true }));
  }, GPX);
  await expect.poll(title).toBe('Firn');
  await expect.poll(away).toBeLessThan(0.05);
  await page.getByText('This route can’t be bent').waitFor({ state: 'attached' });
  expect(await page.locator('#tourSum').textContent()).toContain(
    'Stretches of this tour are missing',
  );

  /** What a tap on its line says. */
  const told = async () => {
    const [x, y] = await page.evaluate(() => {
      const { S, view } = brelkan;
      // Halfway between the fourth and fifth points of the first segment, 11.103 and 11.104, so it
      // lies on the line.
      const at = [11.1035, 46.9535] as const;
      return view.labelScreen([[...at, view.heightAt(...S.frame!.toWorld(...at)) ?? 0]])[0];
    });
    await page.touchscreen.tap(x, y);
    await page.waitForTimeout(1000); // a second tap might have come
    return (await page.locator('#bubble:not([hidden])').allTextContents()).join();
  };
  await expect.poll(told).toContain('to the end');
  await page.locator('#menuBtn').click();
  await page.locator('#sheetMenu.open .x').click();
  await expect.poll(told).toContain('to the end');

  // Starts listening before it navigates, so that a quick load is not missed.
  const isOpened = page.waitForEvent('load');
  await page.goto(new URL('/#off,pyrenees,@42.63_0.65,d12k,t40,v2', page.url()).href);
  await isOpened;
  await answering(page);
  // The start is about 11 degrees from the tour, so this shows that the map did not go there by
  // itself.
  expect(await away()).toBeGreaterThan(5);
  await page.locator('#menuBtn').click();
  await page.locator('#mTour').click();
  await expect.poll(title).toBe('Firn');
  await expect.poll(away).toBeLessThan(0.05);
});

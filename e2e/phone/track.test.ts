import type { Page } from 'playwright-core';
import type {} from '../../client/app/page-handle.ts';
import type { FakeShell } from '../../client/phone/fake/fake-shell.ts';
import { drawLittle } from '../draw-little.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';
import { startClockAt, TEST_NOW_MS } from '../test-world.ts';

const PHONE = '/?phone=android&snow=0#snow,topo,v2';
const POINTS = 10;

const START = 47;
const END = START + 3000 / 111_195;

/** Three kilometres to the north, a minute for each point. */
const walk = (page: Page) =>
  page.evaluate(
    ([points, start, end]) => {
      const shell = globalThis.phoneShell as FakeShell;
      for (let i = 0; i < points; i++) {
        shell.emit('Geolocation', 'watchPosition', {
          timestamp: Date.now() + 60_000 * i,
          coords: {
            latitude: start + ((end - start) * i) / (points - 1),
            longitude: 11,
            accuracy: 8,
          },
        });
      }
    },
    [POINTS, START, END] as const,
  );

/** Shares of the window's height from its top, in which the track's ends stand. */
const endsSeen = (page: Page) =>
  page.evaluate(
    (ends) =>
      ends.map((lat) => {
        const { S, camera } = brelkan;
        const [x, z] = S.frame!.toWorld(11, lat);
        const y = S.ts!.finestHeightAt(x, z) * S.exag;
        return (1 - camera.position.clone().set(x, y, z).project(camera).y) / 2;
      }),
    [START, END],
  );

const pointsOnDisk = (page: Page) =>
  page.evaluate(async () => {
    const { disk } = globalThis.phoneShell as FakeShell;
    const [file] = await disk.list('offline/tracks');
    const text = await disk.read(`offline/tracks/${file?.name}`, { text: true }).catch(() => '');
    return text.match(/"lat":/g)?.length;
  });

test('in the phone app, a recorded track outlives the page and is shown from the menu', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 390, height: 844 }, hasTouch: true });
  await page.addInitScript(startClockAt, TEST_NOW_MS);
  await page.addInitScript(drawLittle);
  // Under this name the page takes itself for the app's own copy, whose data comes from elsewhere.
  await page.goto(new URL(PHONE, (await siteUrl()).replace('127.0.0.1', 'localhost')).href);
  await answering(page);

  const go = page.locator('#trkGo');
  const pill = page.locator('#trkPill');
  await go.dispatchEvent('click');
  await expect.poll(() => pill.textContent()).toBe('waiting for GPS…Stop');
  await walk(page);
  await expect.poll(() => pointsOnDisk(page)).toBe(POINTS);

  await page.reload();
  await answering(page);
  await expect.poll(() => pill.textContent()).toMatch(/^3\.00 km · \d:\d\d min · ↑ \d+ m/);
  await pill.getByRole('button').dispatchEvent('click');
  await expect.poll(() => pill.count()).toBe(0);

  const list = page.locator('#trkList');
  await page.locator('#menuBtn').dispatchEvent('click');
  await list.evaluate((element) => element.scrollIntoView());
  await expect.poll(() => list.textContent()).toMatch(/3\.00 km · 9:00 min · ↑ \d+ m · 10 points/);
  expect(await go.getAttribute('aria-checked')).toBe('false');
  await list.getByText('Show').dispatchEvent('click');
  await expect
    .poll(async () => {
      const [upper, lower] = (await endsSeen(page)).sort((a, b) => a - b);
      return upper > 0.1 && lower < 0.85 && lower - upper > 0.3;
    })
    .toBe(true);

  page.on('dialog', (dialog) => void dialog.accept());
  await list.getByLabel('delete').dispatchEvent('click');
  await expect.poll(() => list.textContent()).toBe('');

  // The next one is in the menu at once, however busy the phone is.
  await go.dispatchEvent('click');
  await walk(page);
  await expect.poll(() => pointsOnDisk(page)).toBe(POINTS);
  await page.evaluate(() => {
    const { disk } = globalThis.phoneShell as FakeShell;
    const never = () => new Promise<never>(() => {});
    Object.assign(disk, { list: never, write: never });
  });
  await go.dispatchEvent('click');
  await expect.poll(() => list.textContent()).toContain('3.00 km');
});

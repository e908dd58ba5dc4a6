import { expect, test } from '../harness.ts';

test('a piste glows, has a card, and goes with its switch, which a link and the device remember', async ({
  site,
}) => {
  const viewport = { width: 800, height: 520 };
  // From farther away a tap means the whole ski area.
  const page = await site('#off,@46.9963_11.1195,d2k,t55,-stations,v2', { viewport });
  await page.waitForFunction(() => globalThis.brelkan?.S.frame, null, { timeout: 100_000 });
  // In its middle: at its edge, finer ground soon moves it away.
  const pointOf = (name: string) =>
    page.evaluate((wanted) => {
      const hits: [number, number][] = [];
      for (let y = 100; y < 400; y += 4) {
        for (let x = 420; x < 740; x += 4) {
          const isFree = document.elementFromPoint(x, y)?.tagName === 'CANVAS';
          const [words] = (isFree && brelkan.mapOv.hoverLine(x, y)) || [];
          if ((words as HTMLElement | undefined)?.textContent === wanted) hits.push([x, y]);
        }
      }
      return hits[hits.length >> 1] ?? null;
    }, name);
  let [x, y] = [0, 0];
  const isAtRest = async () => {
    const [oldX, oldY] = [x, y];
    [x, y] = (await pointOf('Eisgratabfahrt')) ?? [0, 0];
    return x > 0 && x === oldX && y === oldY;
  };
  await expect.poll(isAtRest, { timeout: 100_000, interval: 2000 }).toBe(true);
  await page.mouse.click(x, y);
  const card = page.locator('#sheetPlace.open');
  await expect
    .poll(() => card.textContent())
    .toMatch(/Easy run.*length1\.\d+ km.*statusopen · updated.*Stubaier/s);

  await page.evaluate(() => document.querySelector<HTMLElement>('[data-ov=pistes]')?.click());
  await expect.poll(() => card.count()).toBe(0);
  expect(await pointOf('Eisgratabfahrt')).toBeNull();
  expect(page.url()).toContain('-pistes');
  expect(await page.evaluate(() => localStorage['brelkan.overlays'])).toContain('"pistes":false');
});

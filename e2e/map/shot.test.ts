/*
 * Follows one view through rest, sharpening and a camera move, by its width in pixels and the
 * spacing of its heights. The width doubles from 320 to 640 and falls back with the move. Terrain
 * requests go to the site, so the route must stand before the page module loads.
 */
import { drawLittle } from '../draw-little.ts';
import { expect, labIn, siteUrl, test } from '../harness.ts';

test('a view at rest is drawn finer and in more pixels, until the camera moves', async ({
  open,
}) => {
  const empty = await open();
  await empty.addInitScript(drawLittle);
  const lab = await labIn(empty);
  const site = await siteUrl();
  await lab.page.route(/\/terrain\//, async (route) => {
    const { pathname } = new URL(route.request().url());
    // Without its leading slash, the path resolves below the site's own path.
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
  const page = lab.load<typeof import('./shot.page.ts')>('e2e/map/shot.page.ts');
  const normal = await page.rest();
  expect(normal).toMatchObject({ settled: true, pass: true, said: '', widthPx: 320 });

  const sharp = await page.sharpen();
  expect(sharp).toMatchObject({ said: 'loading loading ready', widthPx: 640 });
  expect(sharp.spacingM).toBeLessThan(normal.spacingM / 2);
  expect(await page.readout()).toMatch(/\d ms {2}worst .*\d calls .*the sample world/s);

  expect(await page.move()).toBe(320);
  expect((await page.rest()).nodes).toBeLessThan(2 * normal.nodes);
});

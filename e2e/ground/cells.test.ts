/*
 * Has the page read heights and land cover at four places, while its requests under /terrain/ are
 * answered from the site's address. The route must stand before `ground` starts to fetch.
 */
import { expect, siteUrl, test } from '../harness.ts';

test('cells read the published heights and land cover', async ({ lab }) => {
  const site = await siteUrl();
  await lab.page.route('**/terrain/**', async (route) => {
    const { pathname } = new URL(route.request().url());
    // Without its leading slash the path resolves below the site's address, not at the host's
    // root.
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
  const { ground } = lab.load<typeof import('./cells.page.ts')>('e2e/ground/cells.page.ts');
  const [lake, village, noPicture, nowhere] = await ground([
    [10.8247, 46.9575],
    [11.006, 46.965],
    [11.25, 46.85],
    [9, 47],
  ]);
  expect([lake[1], village[1], noPicture[1]]).toEqual([80, 50, -1]);
  expect(Math.abs(lake[0] - 2232)).toBeLessThan(10);
  expect(Math.abs(village[0] - 1368)).toBeLessThan(40);
  expect(nowhere).toEqual([Number.NaN, -1]);
});

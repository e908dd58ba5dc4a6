import { expect, siteUrl, test } from '../harness.ts';

test('the range stands without a crack, wherever one looks', async ({ lab }) => {
  const site = await siteUrl();
  await lab.page.context().route('**/terrain/**', async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
  const { look } = lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  for (const [lon, lat, heightM, azimuth, down] of [
    [11.0, 46.95, 9000, 180, 60],
    [11.05, 46.98, 5000, 200, 45],
    [11.12, 47.02, 4000, 250, 35],
    [11.15, 46.99, 3900, 20, 50],
    [11.3, 46.95, 20_000, 300, 70],
  ]) {
    const { nodes, sky } = await look(lon, lat, heightM, azimuth, down);
    expect(nodes).toBeGreaterThan(10);
    // Single pixels may show between vertices that lie on a line: skirts are there for them.
    expect(sky, `from ${lon} ${lat} at ${heightM} m`).toBeLessThanOrEqual(3);
  }
});

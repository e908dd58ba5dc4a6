import type { ForecastManifest } from '../../client/core/forecast-data.ts';
import { expect, type Lab, siteUrl, test } from '../harness.ts';

/** Gives the blank page the sample world's files. */
async function serveWorld({ page }: Lab): Promise<void> {
  const site = await siteUrl();
  await page.context().route(/\/(terrain|data)\//, async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
}

test('the range stands without a crack, wherever one looks', async ({ lab }) => {
  await serveWorld(lab);
  const { look } = lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  for (const [lon, lat, heightM, azimuth, down] of [
    [11.0, 46.95, 9000, 180, 60],
    [11.05, 46.98, 5000, 200, 45],
    [11.12, 47.02, 4000, 250, 35],
    [11.15, 46.99, 3900, 20, 50],
    [11.3, 46.95, 20_000, 300, 70],
  ]) {
    const { nodes, sky, skyRows } = await look(lon, lat, heightM, azimuth, down);
    expect(nodes).toBeGreaterThan(10);
    // Single pixels may show between vertices that lie on a line: skirts are there for them.
    const place = `from ${lon} ${lat} at ${heightM} m`;
    expect([skyRows, sky < 10], place).toEqual([0, true]);
  }
});

test("a day's snow lies on the ground", async ({ lab }) => {
  await serveWorld(lab);
  const { look, snow } = lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  const above = [11.0, 46.95, 9000, 180, 60] as const;
  const bare = (await look(...above)).ground;
  const manifest = await (await fetch(new URL('data/current.json', await siteUrl()))).json();
  const { dates, today } = manifest as ForecastManifest;
  expect(await snow(dates[today ?? ''].dezorozer_30m?.path ?? '')).toBeGreaterThan(9);
  const white = (await look(...above)).ground;
  expect(bare[2]).toBeLessThan(bare[0]);
  expect(white[2]).toBeGreaterThan(1.3 * white[0]);
});

test('a pick hits the ground that is drawn, and knows its slope', async ({ lab }) => {
  await serveWorld(lab);
  const { look, picks } = lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  await look(11.05, 46.98, 5000, 200, 45);
  const found = await picks();
  expect(found).toHaveLength(81);
  expect(Math.max(...found.map(({ offM }) => offM))).toBeLessThan(0.01);
  const slopes = found.map(({ slopeDeg }) => slopeDeg);
  expect([Math.min(...slopes) >= 0, Math.max(...slopes) > 20]).toEqual([true, true]);
});

test('the ground wears its pictures, and lets go of them when they are off', async ({ lab }) => {
  await serveWorld(lab);
  const { look, pictures, useServices } =
    lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  const page = await (await fetch(await siteUrl())).text();
  const [, services = ''] = /<script [^>]*id="services">(.*?)<\/script>/.exec(page) ?? [];
  await useServices(JSON.parse(services));
  const intoTheValley = [11.0, 46.95, 9000, 180, 60] as const;
  const bare = await look(...intoTheValley);
  expect((await pictures()).own).toBe(0);
  const worn = await look(...intoTheValley, [320, 220], true);
  expect(await pictures()).toEqual({ none: 0, coarser: 0, own: expect.any(Number) });
  expect(Math.abs(worn.ground[0] - bare.ground[0])).toBeGreaterThan(5);
  await look(...intoTheValley);
  expect((await pictures()).own).toBe(0);
});

import type { ForecastManifest } from '../../client/forecast/records.ts';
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
  const { look, slideOverFlatMap } =
    lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  for (const [lon, lat, heightM, azimuth, down] of [
    [11.0, 46.95, 9000, 180, 60],
    [11.05, 46.98, 5000, 200, 45],
    [11.12, 47.02, 4000, 250, 35],
    [11.15, 46.99, 3900, 20, 50],
    [11.3, 46.95, 20_000, 300, 70],
  ]) {
    const { nodes, sky } = await look(lon, lat, heightM, azimuth, down);
    expect(nodes).toBeGreaterThan(10);
    expect(sky, `from ${lon} ${lat} at ${heightM} m`).toBe(0);
  }
  await look(11.1, 47, 60_000, 0, 84);
  expect(await slideOverFlatMap(60, 170)).toBe(0);
});

test('a long flight meets no hole, though tiles come late, broken or not at all', async ({
  lab,
}) => {
  await serveWorld(lab);
  const { look, fly } = lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  await look(11.0, 47.05, 7000, 200, 55, [240, 160]);
  let asked = 0;
  await lab.page.context().route(/\/terrain\/merc\/.*\/\d+\.nq/, async (route) => {
    asked++;
    if (asked % 7 === 0) return route.abort();
    if (asked % 11 === 0) return route.fulfill({ status: 404 });
    if (asked % 13 === 0) return route.fulfill({ status: 200, body: 'not a tile' });
    if (asked % 3 === 0) await new Promise((done) => setTimeout(done, 700));
    return route.fallback();
  });
  expect(await fly(60, 1200)).toBe(0);
  expect(asked).toBeGreaterThan(20);
});

test('the picture comes back after a lost graphics context', async ({ lab }) => {
  await serveWorld(lab);
  const { look, snow, loseContext } =
    lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  const above = [11.0, 46.95, 9000, 180, 60] as const;
  await look(...above);
  const manifest = await (await fetch(new URL('data/current.json', await siteUrl()))).json();
  const { dates, today } = manifest as ForecastManifest;
  await snow(dates[today ?? ''].dezorozer_30m?.path ?? '');
  const before = await look(...above);
  const refused: string[] = [];
  lab.page.on('console', (message) => {
    if (message.text().includes('INVALID_OPERATION')) refused.push(message.text());
  });
  await loseContext();
  expect(await look(...above)).toEqual(before);
  expect(refused).toEqual([]);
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

test('a pick finds what the pixel shows, with all triangles or few, and in the middle of a merge', async ({
  lab,
}) => {
  await serveWorld(lab);
  const { look, pickErrors, startMerge } =
    lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  const fadeMs = 100_000;
  await look(11.05, 46.98, 5000, 200, 45, [320, 220], false, fadeMs);
  /** Beside a crest, a pixel's ray may pass it by a hair. */
  const share = (errors: readonly number[], mostPx: number) =>
    errors.filter((each) => each < mostPx).length / errors.length;
  expect(share(await pickErrors(true), 0.2)).toBeGreaterThan(0.98);
  expect(share(await pickErrors(), 1)).toBeGreaterThan(0.98);
  expect(await startMerge(9000)).toBeGreaterThan(3);
  expect(share(await pickErrors(true), 0.2)).toBeGreaterThan(0.98);
});

test('the forecast ends at the same place with all triangles or few, also at its corners', async ({
  lab,
}) => {
  await serveWorld(lab);
  const { look, borderError } =
    lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  await look(11.05, 46.95, 30_000, 0, 84, [640, 440]);
  expect(await borderError('E0110_N0469', 0)).toBeLessThan(2);
  expect(await borderError('E0110_N0469', 1)).toBeLessThan(2);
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

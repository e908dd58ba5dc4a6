import { expect, siteUrl, test } from '../harness.ts';

test('the first pass reads the snow in view and tells how much, and the next one all around', async ({
  lab,
}) => {
  const site = await siteUrl();
  await lab.page.route(/\/(terrain|data)\//, async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
  const { firstPasses } = lab.load<typeof import('./field-plan.page.ts')>(
    'e2e/map/field-plan.page.ts',
  );
  const { told, read, failed, cells } = await firstPasses(11.05, 46.95);
  expect({ read, failed }).toEqual({ read: told, failed: 0 });
  expect(told).toBeGreaterThan(100_000);
  expect(told).toBeLessThan(600_000);
  expect(cells[0]).toEqual(['E0110_N0469', 'coarse', 'dezorozer_30m']);
  // A cell that only the 30 m snow has, and ground outside the forecast.
  expect(cells).toContainEqual(['E0113_N0470', 'coarse', 'dezorozer_30m']);
  const north = await firstPasses(10.8, 47.45);
  expect(north.cells).toContainEqual(['E0104_N0476', 'farfill', undefined]);
});

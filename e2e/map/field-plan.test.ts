import { expect, siteUrl, test } from '../harness.ts';

test('the first pass reads heights and snow of the cells around, and tells how much', async ({
  lab,
}) => {
  const site = await siteUrl();
  await lab.page.route(/\/(terrain|data)\//, async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
  const { firstPass } = lab.load<typeof import('./field-plan.page.ts')>(
    'e2e/map/field-plan.page.ts',
  );
  const { told, read, failed, cells } = await firstPass(11.05, 46.95);
  expect({ read, failed }).toEqual({ read: told, failed: 0 });
  expect(told).toBeGreaterThan(300_000);
  expect(told).toBeLessThan(1_000_000);
  expect(cells[0]).toEqual(['E0110_N0469', 'coarse', 'dezorozer_30m']);
  expect(cells.filter(([, , product]) => product === 'coarse_120m')).toHaveLength(29);
  // A cell that only the 30 m snow has, and ground outside the forecast.
  expect(cells).toContainEqual(['E0113_N0470', 'coarse', 'dezorozer_30m']);
  const north = await firstPass(10.8, 47.45);
  expect(north.cells).toContainEqual(['E0104_N0476', 'farfill', undefined]);
});

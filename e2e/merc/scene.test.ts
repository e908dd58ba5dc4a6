import { expect, siteUrl, test } from '../harness.ts';

test('the range stands without a hole, wherever one looks', async ({ lab }) => {
  const site = await siteUrl();
  await lab.page.context().route('**/terrain/**', async (route) => {
    const { pathname } = new URL(route.request().url());
    const answer = await fetch(new URL(pathname.slice(1), site));
    await route.fulfill({ status: answer.status, body: Buffer.from(await answer.arrayBuffer()) });
  });
  const { look } = lab.load<typeof import('./scene.page.ts')>('e2e/merc/scene.page.ts');
  const down = await look(11.0, 46.95, 6000, 180, 60);
  expect(down.nodes).toBeGreaterThan(20);
  expect(down.sky).toBe(0);
  const ahead = await look(11.12, 47.05, 4500, 200, 8);
  expect(ahead.sky).toBeLessThan(0.6);
});

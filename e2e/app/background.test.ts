import type {} from '../../client/app/page-handle.ts';
import { expect, test } from '../harness.ts';

test('background, season and sources are chosen for the map, its address and the next visit', async ({
  site,
}) => {
  const page = await site('#off,@47_11.12,d12k,t40,v2', { viewport: { width: 1280, height: 520 } });
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 60_000 });
  const look = () =>
    page.evaluate(() => {
      const { S } = brelkan;
      const { winterOn, covOn, topoMix } = S.ts?.shared ?? {};
      return { winter: winterOn?.value, covered: covOn?.value, topo: topoMix?.value };
    });
  await expect.poll(look).toEqual({ winter: 1, covered: 1, topo: 0 });

  await page.locator('#barBg [data-bg="topo"]').click();
  await page.locator('#goodiesBtn').click();
  const countOn = async () =>
    Number.parseInt((await page.locator('#goodiesN').textContent()) ?? '', 10);
  const before = await countOn();
  await page.locator('[data-ov="winter"]').click();
  await expect.poll(look).toEqual({ winter: 0, covered: 1, topo: 1 });
  expect(page.url()).toMatch(/,topo,.*-winter/);
  expect(await countOn()).toBe(before - 1);

  await page.locator('#menuBtn').click();
  await page.getByRole('switch', { name: 'Austria' }).dispatchEvent('click');
  await page.reload();
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 60_000 });
  await expect.poll(look).toEqual({ winter: 0, covered: 1, topo: 1 });
  const isAustria = () =>
    page.evaluate(() => brelkan.S.imagery.baseFor({ w: 11, e: 11, s: 47, n: 47 }));
  await expect.poll(isAustria).toBe('austria');
});

import { answering, expect, test } from '../harness.ts';

test('from where no cells are loaded, the ranking says to zoom in, and there it ranks them', async ({
  site,
}) => {
  const page = await site('', { viewport: { width: 1000, height: 600 } });
  await answering(page);
  await page.evaluate(() => document.getElementById('mDumps')?.click());
  const list = page.locator('#dumpsList');
  await expect.poll(() => list.innerText()).toBe('Zoom in to see where the most snow lies.');
  await page.evaluate(() => {
    const { camera, controls } = brelkan;
    camera.position.lerp(controls.target, 0.45);
  });
  await list.locator('.dump').first().waitFor();
});

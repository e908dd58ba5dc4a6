import { expect, test } from '../harness.ts';

test('the place that an address names glows among the names around it', async ({ site }) => {
  const page = await site('zuckerhuetl#off,v2', { viewport: { width: 480, height: 360 } });
  await expect
    .poll(() => page.locator('.lbl.hl').allTextContents(), { timeout: 90_000 })
    .toEqual(['Zuckerhütl3507']);
  await expect
    .poll(() => page.locator('.lbl:visible').allTextContents(), { timeout: 30_000 })
    .toContain('Botzer3251');
});

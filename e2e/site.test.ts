import { expect, siteUrl, test } from './harness.ts';

test('a place’s address opens the page, on the day of its data', async ({ site }) => {
  const page = await site('serles?date=2027-01-19');
  expect(new URL(page.url()).pathname).toBe('/serles');
  const days = await page.evaluate(async () => {
    const { today } = await (await fetch('/data/current.json')).json();
    return [today, new Date().toISOString().slice(0, 10)];
  });
  expect(days).toEqual(['2027-01-20', '2027-01-20']);
  expect(await page.locator('#services').textContent()).toContain('127.0.0.1');
});

test('a page on ground that only its address names says whose it is, also without a layer', async ({
  site,
}) => {
  // The same server by another name.
  const other = new URL('terrain', (await siteUrl()).replace('127.0.0.1', 'localhost'));
  const page = await site(`?terrain=${other}#off`);
  await page.getByText(`Unofficial data from ${other.host}`).first().waitFor();
});

import { expect, labIn, test } from '../harness.ts';

const place = (longitude: number, latitude = 46.95) => ({ longitude, latitude, accuracy: 20 });

test('the map goes to its user and follows them with one dot, but not to another range', async ({
  open,
}) => {
  const page = await open({
    geolocation: place(11.15),
    permissions: ['geolocation'],
    viewport: { width: 300, height: 200 },
  });
  const { start, stateAt } = (await labIn(page)).load<typeof import('./position.page.ts')>(
    'e2e/app/position.page.ts',
  );
  expect(await start()).toBe('off');
  await page.click('#ctlLocate');
  const found = { others: 0, at: [150, 100], follow: 'follow', told: [] };
  expect(await stateAt(11.15)).toEqual({ ...found, isNew: true, looksAt: [11.15, 46.95] });

  await page.context().setGeolocation(place(11.16));
  expect(await stateAt(11.16)).toEqual({ ...found, isNew: false, looksAt: [11.16, 46.95] });

  await page.context().setGeolocation(place(0.65, 42.65));
  expect(await stateAt(0.65)).toEqual({ ...found, isNew: false, looksAt: [11.16, 46.95] });
});

import { expect, labIn, test } from '../harness.ts';

const place = (longitude: number, latitude = 46.95) => ({ longitude, latitude, accuracy: 20 });

test('the map goes to its user and follows them with one dot, until they leave its range', async ({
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
  const gone = { ...found, at: undefined, isNew: true };
  expect(await stateAt(0.65)).toEqual({ ...gone, looksAt: [11.16, 46.95] });
});

test('whoever looks again is where they are now, or nowhere', async ({ open }) => {
  const page = await open({ geolocation: place(11.12, 46.92), permissions: ['geolocation'] });
  const map = (await labIn(page)).load<typeof import('./position.page.ts')>(
    'e2e/app/position.page.ts',
  );
  await map.findQuietly();
  const now = { lon: 11.12, isOld: false, radiusM: 20, isPresent: true };
  expect(await map.dot()).toEqual(now);

  // The screen stays on.
  await map.sleep(61_000);
  expect(await map.dot()).toEqual({ ...now, isOld: true, radiusM: 0, isPresent: false });

  await page.context().setGeolocation(place(11.121, 46.92));
  /** The browser itself takes a position for a new one for some seconds. */
  const lookAgain = async () => {
    await map.setHidden(true);
    await map.setHidden(false);
    return map.dot();
  };
  await expect.poll(lookAgain, { interval: 1000 }).toEqual({ ...now, lon: 11.121 });

  // It was allowed for this once.
  await page.context().clearPermissions();
  await map.sleep(3_600_000);
  expect(await lookAgain()).toBeNull();
});

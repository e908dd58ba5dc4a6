/*
 * Runs the saves on a made-up clock and site to see that they recover and renew themselves without
 * anyone asking. Each test first keeps a tour, then changes the site or the surroundings, lets
 * time pass and reads the manifest or the paths asked for.
 */
import { expect, test } from 'vitest';
import { type FakeSaves, fakeForecast, fakeSaves, fakeSite, tour } from './fake-saves.ts';

const HEIGHTS = '/terrain/fine/E0110_N0470.nq.gz';

/** In small steps, since an answer that takes seconds tells of a poor link. */
async function minutes(phone: FakeSaves, count: number): Promise<void> {
  for (let step = 0; step < 6 * count; step++) await phone.pass(10_000);
}

test('a save that ended in part, or that a dead link held back, is taken up again by itself', async () => {
  const site = fakeSite().set(HEIGHTS, 503);
  const first = await fakeSaves(site);
  first.saves.keepTour(tour('ridge', 'Ridge'), '', 'ridge.tour', { pin: true, manual: true });
  await first.pass();
  expect(first.toasts.at(-1)).toMatch(/^Not complete yet: Ridge/);

  // The phone takes the link for a good one all the time.
  const phone = await fakeSaves(site, first.disk.content);
  phone.around.isSilent = true;
  // Not awaited: a silent link gives no answer, and the clock moves only while the test passes
  // time.
  void phone.saves.catchUp();
  await minutes(phone, 1);
  phone.around.isSilent = false;
  await minutes(phone, 2);
  expect(phone.asked).toContain(HEIGHTS);
  site.set(HEIGHTS, 'heights');
  await minutes(phone, 3);
  expect(phone.manifest('ridge')?.complete).toBe(true);

  // Emptied in place, since the fake network goes on pushing to this same array. A complete save
  // must leave no retry behind.
  phone.asked.length = 0;
  await minutes(phone, 5);
  expect(phone.asked).toEqual([]);
});

// Mobile data keeps the old day although it isn't metered, because the fake phone allows Wi-Fi
// only; nor is the person asked.
test.each([
  { type: 'wifi', today: '2027-01-21' },
  { type: 'cellular', today: '2027-01-20' },
] as const)(
  'after a night, an open app that is looked at on $type has snow of $today',
  async ({ type, today }) => {
    const site = fakeSite();
    const { around, ...phone } = await fakeSaves(site);
    phone.saves.keepTour(tour('ridge', 'Ridge'), '', 'ridge.tour', { pin: true, manual: true });
    await phone.pass();
    for (const [path, body] of fakeForecast('2027-01-21', '2027012100', 'new'))
      site.set(path, body);
    await phone.pass(12 * 3_600_000);
    around.connection = { type, metered: false };
    around.page.hidden = false;
    // The fake page fires nothing when `hidden` changes, so the event is sent by hand.
    around.page.dispatchEvent(new Event('visibilitychange'));
    await phone.pass(5000);
    expect(phone.manifest('ridge')?.today).toBe(today);
    expect(phone.questions).toEqual([]);
  },
);

/*
 * Checks that the app keeps up with the clock and the network, both when it is reloaded and when
 * it stays open. Both tests intercept the requests for data/current.json and use setVisible to
 * fake a page that is hidden or shown again. What the interceptors read or count lives in the test
 * process, so a test sets it before the step that makes the page ask.
 */
import type { Page } from 'playwright-core';
import type {} from '../../client/app/page-handle.ts';
import { answering, expect, test } from '../harness.ts';
import { startClockAt, TEST_NOW_MS } from '../test-world.ts';

/** The browser itself never hides a page under test. */
const setVisible = (page: Page, isVisible: boolean) =>
  page.evaluate(
    (state) => {
      // The property on the document itself shadows the inherited one. It has to be configurable,
      // or the second call on the same document would throw.
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    },
    isVisible ? 'visible' : 'hidden',
  );

test('a page that loads anew in the morning, and once more before it stands, opens on today', async ({
  site,
}) => {
  const page = await site('?overview=0#off,v2');
  await answering(page);
  const link = { isSlow: true };
  await page.route('**/data/current.json', async (route) => {
    // A request that is neither fulfilled nor continued stays pending, so the first load waits for
    // its answer while isSlow holds.
    if (!link.isSlow) await route.fulfill({ json: await (await route.fetch()).json() });
  });
  // Init scripts run again at each navigation, so both reloads start a day after the test's own
  // time.
  await page.addInitScript(startClockAt, TEST_NOW_MS + 86_400_000);
  await setVisible(page, false);
  // Waiting for more than the commit could hang on the answer held back above.
  await page.reload({ waitUntil: 'commit' });
  await page.waitForFunction(() => 'brelkan' in window);
  // The reload made a new document, which knows nothing of the property set on the old one.
  await setVisible(page, false);
  link.isSlow = false;
  await page.reload();
  await answering(page);
  expect(await page.locator('#datePill .big').textContent()).toMatch(/^Today .*21 Jan/);
});

test('an open page follows the network, and reads the forecast again when its reader is back', async ({
  site,
}) => {
  const page = await site('?overview=0#off,v2');
  await answering(page);
  const pill = page.locator('#fresh');
  let answers = 0;
  /** Of the answers to come, the first first. */
  const stamps: string[] = [];
  await page.route('**/data/current.json', async (route) => {
    const stamp = stamps.shift();
    const manifest = await (await route.fetch()).json();
    // An empty list gives undefined, and then the manifest keeps its own time.
    await route.fulfill({ json: { ...manifest, generated: stamp ?? manifest.generated } });
    answers++;
  });
  const generated = () => page.evaluate(() => brelkan.S.current?.generated);

  await page.context().setOffline(true);
  await expect.poll(() => pill.textContent()).toContain('offline');
  await page.context().setOffline(false);
  await expect.poll(() => pill.textContent()).not.toContain('offline');
  // Being online again is enough to make the page ask once, without any change of visibility.
  await expect.poll(() => answers).toBe(1);

  // The first stamp is to be taken over. The second is older than the first, so the page reads it
  // and must keep what it has.
  stamps.push('2027-01-20T10:00:00Z', '2026-12-31T00:00:00Z');
  await setVisible(page, false);
  await setVisible(page, true);
  await expect.poll(generated).toBe('2027-01-20T10:00:00Z');
  await setVisible(page, false);
  await setVisible(page, true);
  await expect.poll(() => answers).toBe(3);
  expect(await generated()).toBe('2027-01-20T10:00:00Z');

  // Nothing new was published over night, but whoever saw today sees the new one.
  const day = page.locator('#datePill .big');
  expect(await day.textContent()).toMatch(/^Today .*20 Jan/);
  await page.evaluate(() => {
    // Taken out before Date is replaced; looked up later, it would be the shifted one and call
    // itself for ever.
    const { now } = Date;
    const tomorrow = () => now() + 86_400_000;
    window.Date = new Proxy(Date, {
      get: (real, name) => (name === 'now' ? tomorrow : Reflect.get(real, name, real)),
    });
  });
  await setVisible(page, true);
  await expect.poll(() => day.textContent()).toMatch(/^Today .*21 Jan/);
  expect(await page.locator('#accChip').textContent()).toContain('19 Jan');
});
